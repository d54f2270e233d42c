#include "controls.h"

#include <QApplication>
#include <QCheckBox>
#include <QLocale>
#include <QMetaProperty>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QStyle>

TextField::TextField(int limit, QWidget *parent) : QLineEdit(parent), m_limit(limit) {
    setAcceptDrops(false);
    setLimit(limit);
    connect(this, &QLineEdit::textChanged, this, [this] {
        if (!hasFocus() && !isModified()) setCursorPosition(0);
    });
}

void TextField::setLimit(int characters) {
    m_limit = characters;
    const bool isShort = characters > 0 && characters <= 12;
    setSizePolicy(isShort ? QSizePolicy::Fixed : QSizePolicy::Expanding, QSizePolicy::Fixed);
    updateGeometry();
}

void TextField::setKeys(const QString &characterClass) {
    const QRegularExpression characters(characterClass);
    setKeys([characters](QChar c) { return characters.match(c).hasMatch(); });
}

void TextField::setKeys(std::function<bool(QChar)> accepts) {
    m_accepts = std::move(accepts);
}

void TextField::setSecret() {
    m_secret = true;
    setEchoMode(Password);
}

QSize TextField::sizeHint() const {
    return sizeFor(m_limit > 0 ? std::clamp(m_limit, 3, 28) : 20);
}

QSize TextField::minimumSizeHint() const {
    return sizeFor(m_limit > 0 ? std::clamp(m_limit, 3, 12) : 12);
}

QSize TextField::sizeFor(int characters) const {
    QSize size = QLineEdit::sizeHint();  // for 17 times "x"
    size.rwidth() +=
        fontMetrics().horizontalAdvance('0') * characters - fontMetrics().horizontalAdvance('x') * 17;
    return size;
}

/// What of the typed keys may go in at the cursor.
QString TextField::accepted(const QString &entry) const {
    QString text;
    for (const QChar c : entry)
        if ((c.isPrint() || c.isSurrogate()) && (!m_accepts || m_accepts(c))) text += c;
    return fitting(text);
}

QString TextField::fitting(const QString &entry) const {
    const qsizetype room = m_limit - (text().size() - selectedText().size());
    return m_limit > 0 ? entry.left(std::max<qsizetype>(room, 0)) : entry;
}

void TextField::paste() {
    paste(QClipboard::Clipboard);
}

void TextField::paste(QClipboard::Mode mode) {
    if (isReadOnly()) return;
    static const QRegularExpression breaks("\\p{Cc}+");
    const QString line = QApplication::clipboard()->text(mode).split(breaks, Qt::SkipEmptyParts).join(' ');
    const QString text = fitting(line);
    if (text.size() < line.size()) QApplication::beep();
    if (!text.isEmpty()) insert(text);
}

void TextField::keyPressEvent(QKeyEvent *event) {
    if (event->matches(QKeySequence::Paste)) return paste();

    const QString typed = event->text();
    const bool isCommand =
        event->modifiers().testFlag(Qt::ControlModifier) && !event->modifiers().testFlag(Qt::AltModifier);
    if (isReadOnly() || isCommand || typed.isEmpty() || !typed.front().isPrint())
        return QLineEdit::keyPressEvent(event);

    const QString text = accepted(typed);
    if (text == typed)
        QLineEdit::keyPressEvent(event);
    else if (!text.isEmpty())
        insert(text);
}

void TextField::inputMethodEvent(QInputMethodEvent *event) {
    QInputMethodEvent checked(event->preeditString(), event->attributes());
    checked.setCommitString(accepted(event->commitString()), event->replacementStart(),
                            event->replacementLength());
    QLineEdit::inputMethodEvent(&checked);
}

void TextField::focusInEvent(QFocusEvent *event) {
    if (m_secret) setEchoMode(Normal);
    QLineEdit::focusInEvent(event);
    m_clickedInto = event->reason() == Qt::MouseFocusReason;
    if (event->reason() == Qt::OtherFocusReason) selectAll();  // Tab and access keys select by themselves
}

void TextField::focusOutEvent(QFocusEvent *event) {
    QLineEdit::focusOutEvent(event);
    if (event->reason() == Qt::PopupFocusReason) return;
    if (m_secret) setEchoMode(Password);
    if (event->reason() != Qt::ActiveWindowFocusReason) setCursorPosition(0);
}

void TextField::mouseReleaseEvent(QMouseEvent *event) {
    if (event->button() == Qt::MiddleButton && QApplication::clipboard()->supportsSelection())
        return paste(QClipboard::Selection);
    QLineEdit::mouseReleaseEvent(event);
    if (std::exchange(m_clickedInto, false) && !hasSelectedText()) selectAll();
}

DropDown::DropDown(QWidget *parent) : QComboBox(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(12);
    setInsertPolicy(NoInsert);
    connect(this, &QComboBox::activated, this, [this](int index) {
        if (std::exchange(m_before, index) != index) emit edited();
    });
}

void DropDown::setTyping(TextField *text) {
    setEditable(true);
    setLineEdit(text);
    setCompleter(nullptr);
    connect(text, &QLineEdit::textEdited, this, &DropDown::edited);
}

bool DropDown::select(const Value &data) {
    const auto isIt = [&](const QVariant &entry) {
        if (entry.typeId() == QMetaType::QString) return Value(entry) == data;
        bool isNumber = false;
        return data.toString().toDouble(&isNumber) == entry.toDouble() && isNumber;
    };
    for (int i = 0; i < count(); ++i) {
        if (!(itemData(i).isValid() ? isIt(itemData(i)) : itemText(i) == data.toString())) continue;
        setCurrentIndex(i);
        return true;
    }
    setCurrentIndex(-1);
    return false;
}

void DropDown::showPopup() {
    m_before = currentIndex();
    QComboBox::showPopup();
}

void DropDown::keyPressEvent(QKeyEvent *event) {
    m_before = currentIndex();
    QComboBox::keyPressEvent(event);
}

void DropDown::wheelEvent(QWheelEvent *event) {
    m_before = currentIndex();
    hasFocus() ? QComboBox::wheelEvent(event) : event->ignore();
}

NumberField::NumberField(int lowest, int highest, QWidget *parent) : QSpinBox(parent) {
    setRange(lowest, highest);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(lineEdit(), &QLineEdit::textEdited, this, [this] { m_byOperator = true; });
    connect(this, &QSpinBox::valueChanged, this, [this] {
        if (std::exchange(m_byOperator, false)) emit edited();
    });
}

void NumberField::stepBy(int steps) {
    m_byOperator = true;
    QSpinBox::stepBy(steps);
    m_byOperator = false;
}

DateField::DateField(Kind kind, QWidget *parent) : QDateTimeEdit(parent), m_kind(kind) {
    setTimeSpec(Qt::UTC);  // has every time of the wall clock, also those that summer time skips
    // The range that the field was made with is in local time.
    setDateTimeRange({QDate(1752, 9, 14), QTime(0, 0), Qt::UTC}, QDate(9999, 12, 31).endOfDay(Qt::UTC));
    setDisplayFormat(kind == Date   ? dateFormat()
                     : kind == Time ? timeFormat()
                                    : dateFormat() + ' ' + timeFormat());
    setCalendarPopup(kind != Time);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setValue({});
    connect(lineEdit(), &QLineEdit::textEdited, this, [this] { m_byOperator = true; });
    connect(this, &QDateTimeEdit::dateTimeChanged, this, [this] {
        const QWidget *popup = QApplication::activePopupWidget();
        const bool fromCalendar = popup && popup->parentWidget() == this;
        if (std::exchange(m_byOperator, false) || fromCalendar) emit edited();
    });
}

void DateField::setOptional() {
    m_chosen = new QCheckBox(this);
    m_chosen->setFocusPolicy(Qt::NoFocus);
    m_chosen->setCursor(Qt::ArrowCursor);
    lineEdit()->setTextMargins(m_chosen->sizeHint().width() + 4, 0, 0, 0);
    connect(m_chosen, &QCheckBox::clicked, this, [this](bool chosen) {
        setChosen(chosen);
        emit edited();
    });
    setChosen(false);
}

void DateField::setChosen(bool chosen) {
    m_chosen->setChecked(chosen);
    lineEdit()->setEnabled(chosen);
    setReadOnly(!chosen);
    QPalette blank;  // no date is in sight while there is none
    blank.setColor(QPalette::Disabled, QPalette::Text, Qt::transparent);
    lineEdit()->setPalette(chosen ? QPalette() : blank);
}

Value DateField::value() const {
    if (m_chosen && !m_chosen->isChecked()) return {};
    return m_kind == Time ? Value(time()) : Value(Moment{date(), time()});  // a date keeps its time of day
}

void DateField::setValue(const Value &value) {
    m_byOperator = false;
    if (m_chosen) setChosen(!value.isNull());
    const Value shown = !value.isNull()  ? value
                        : m_kind == Date ? Value(QDate::currentDate())
                                         : Value(QDateTime::currentDateTime());
    if (m_kind == Time)
        setTime(shown.toTime());
    else
        setDateTime(QDateTime(shown.toDate(), shown.toTime(), Qt::UTC));
}

void DateField::stepBy(int steps) {
    m_byOperator = true;
    QDateTimeEdit::stepBy(steps);
    m_byOperator = false;
}

QSize DateField::sizeHint() const {
    QSize size = QDateTimeEdit::sizeHint();
    if (m_chosen) size.rwidth() += m_chosen->sizeHint().width() + 4;
    return size;
}

void DateField::resizeEvent(QResizeEvent *event) {
    QDateTimeEdit::resizeEvent(event);
    if (!m_chosen) return;
    const QSize box = m_chosen->sizeHint();
    m_chosen->setGeometry(lineEdit()->x() + 2, (height() - box.height()) / 2, box.width(), box.height());
}

void DateField::keyPressEvent(QKeyEvent *event) {
    if (m_chosen && event->key() == Qt::Key_Space) return m_chosen->click();
    QDateTimeEdit::keyPressEvent(event);
}

Value controlValue(const QWidget *control) {
    if (const auto *list = qobject_cast<const QComboBox *>(control)) {
        const QVariant data = list->currentData();
        const bool isEntry =
            list->currentIndex() >= 0 && list->currentText() == list->itemText(list->currentIndex());
        if (isEntry && data.isValid()) return Value(data);
        return list->isEditable() || isEntry ? Value(list->currentText()) : Value();
    }
    if (const auto *date = qobject_cast<const DateField *>(control)) return date->value();
    return Value(control->metaObject()->userProperty().read(control));
}

void setControlValue(QWidget *control, const Value &value) {
    if (auto *list = qobject_cast<DropDown *>(control)) {
        if (!list->select(value) && list->isEditable()) list->setEditText(value.toString());
        return;
    }
    if (auto *date = qobject_cast<DateField *>(control)) return date->setValue(value);

    const QMetaProperty property = control->metaObject()->userProperty();
    switch (property.typeId()) {
        case QMetaType::Bool:
            property.write(control, value.toBool());
            break;
        case QMetaType::Int:
            property.write(control, value.toInt());
            break;
        default:
            property.write(control, value.toString());
    }
}

void whenEdited(QWidget *control, std::function<void()> then) {
    if (auto *text = qobject_cast<QLineEdit *>(control))
        QObject::connect(text, &QLineEdit::textEdited, control, then);
    else if (auto *notes = qobject_cast<QPlainTextEdit *>(control))
        QObject::connect(notes, &QPlainTextEdit::textChanged, control, [notes, then] {
            // setPlainText() leaves nothing to undo.
            if (notes->document()->isUndoAvailable() || notes->document()->isRedoAvailable()) then();
        });
    else if (auto *list = qobject_cast<DropDown *>(control))
        QObject::connect(list, &DropDown::edited, control, then);
    else if (auto *number = qobject_cast<NumberField *>(control))
        QObject::connect(number, &NumberField::edited, control, then);
    else if (auto *date = qobject_cast<DateField *>(control))
        QObject::connect(date, &DateField::edited, control, then);
    else if (auto *box = qobject_cast<QAbstractButton *>(control); box && box->isCheckable())
        QObject::connect(box, &QAbstractButton::clicked, control, then);
}

QString dateFormat() {
    static const QRegularExpression shortYear("(?<!y)yy(?!y)");
    return QLocale().dateFormat(QLocale::ShortFormat).replace(shortYear, "yyyy");
}

QString timeFormat() {
    return QLocale().timeFormat(QLocale::ShortFormat);
}
