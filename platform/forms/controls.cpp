#include "controls.h"

#include "texts/shared/entries.h"

#include <QAbstractButton>
#include <QApplication>
#include <QListView>
#include <QLocale>
#include <QMetaProperty>
#include <QPlainTextEdit>
#include <QProxyStyle>
#include <QRegularExpression>
#include <QToolTip>

TextField::TextField(int limit, QWidget *parent) : QLineEdit(parent), m_limit(limit) {
    setAcceptDrops(false);
    setLimit(limit);
    // The text that it holds already moves the cursor too, but gives no textChanged().
    connect(this, &QLineEdit::cursorPositionChanged, this, [this] {
        if (!hasFocus() && !isModified() && !hasSelectedText()) setCursorPosition(0);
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

void TextField::setNumber(Number kind) {
    m_isNumber = true;
    // Signs and separators go in and are refused later: dropping them would leave another number.
    setKeys([this](QChar c) {
        const bool isSign = c == '-' && (cursorPosition() == 0 || selectionStart() == 0);
        return (c >= '0' && c <= '9') || c == '.' || c == ',' || isSign;
    });
    setRule([this, kind](const QString &name) {
        static const QRegularExpression whole(R"(^\d*$)"), decimal(R"(^(\d*|\d+\.\d*|\.\d+)$)");
        if (m_limit > 0 && text().size() > m_limit)
            return ::text(shared::Text::TakesShorterNumber).arg(name).arg(m_limit);
        if (text().trimmed().contains(kind == Whole ? whole : decimal)) return QString();
        return ::text(kind == Whole ? shared::Text::TakesWholeNumber : shared::Text::TakesNumber).arg(name);
    });
}

void TextField::setRule(Rule rule) {
    m_rule = std::move(rule);
}

QString TextField::complaint(const QString &name) const {
    return m_rule && isModified() ? m_rule(name) : QString();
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

QString TextField::withPoint(QString entry, bool fromKeypad) const {
    if (!m_isNumber) return entry;
    if (fromKeypad) entry.replace(',', '.');
    return entry.trimmed().replace(QLocale().decimalPoint(), ".");
}

QString TextField::fitting(const QString &entry) const {
    if (m_isNumber) return entry;  // cut off it would be another number; its rule refuses it
    const qsizetype room = m_limit - (text().size() - selectedText().size());
    return m_limit > 0 ? entry.left(std::max<qsizetype>(room, 0)) : entry;
}

void TextField::paste() {
    paste(QClipboard::Clipboard);
}

void TextField::paste(QClipboard::Mode mode) {
    if (isReadOnly()) return;
    static const QRegularExpression breaks("\\p{Cc}+");
    const QString line =
        withPoint(QApplication::clipboard()->text(mode).split(breaks, Qt::SkipEmptyParts).join(' '));
    const QString text = fitting(line);
    if (text.size() < line.size()) QApplication::beep();
    if (!text.isEmpty()) insert(text);
}

void TextField::keyPressEvent(QKeyEvent *event) {
    if (event->matches(QKeySequence::Paste)) return paste();
    if (isMenuShortcut(*event)) return event->ignore();

    const QString typed = event->text();
    const bool isCommand =
        event->modifiers().testFlag(Qt::ControlModifier) && !event->modifiers().testFlag(Qt::AltModifier);
    if (isReadOnly() || isCommand || typed.isEmpty() || !typed.front().isPrint())
        return QLineEdit::keyPressEvent(event);

    const QString text = accepted(withPoint(typed, event->modifiers().testFlag(Qt::KeypadModifier)));
    if (text == typed)
        QLineEdit::keyPressEvent(event);
    else if (!text.isEmpty())
        insert(text);
    else
        QApplication::beep();
}

void TextField::inputMethodEvent(QInputMethodEvent *event) {
    QInputMethodEvent checked(event->preeditString(), event->attributes());
    checked.setCommitString(accepted(withPoint(event->commitString())), event->replacementStart(),
                            event->replacementLength());
    QLineEdit::inputMethodEvent(&checked);
}

void TextField::childEvent(QChildEvent *event) {
    QLineEdit::childEvent(event);
    // Qt 6.8 connects the menu's Paste, also that of a spin box, to the base's paste().
    auto *paste = event->polished() ? event->child()->findChild<QAction *>("edit-paste") : nullptr;
    if (!paste) return;
    paste->disconnect(this);
    connect(paste, &QAction::triggered, this, [this] { this->paste(); });
}

void TextField::focusInEvent(QFocusEvent *event) {
    if (m_secret) setEchoMode(Normal);
    QLineEdit::focusInEvent(event);
    m_clickedInto = event->reason() == Qt::MouseFocusReason;
    // Tab and access keys select by themselves. A focus that is set behind a message box comes with the
    // window.
    const bool wasSetMeanwhile = event->reason() == Qt::ActiveWindowFocusReason && !m_leftWithWindow;
    if (event->reason() == Qt::OtherFocusReason || wasSetMeanwhile) selectAll();
}

void TextField::focusOutEvent(QFocusEvent *event) {
    QLineEdit::focusOutEvent(event);
    m_leftWithWindow =
        event->reason() == Qt::ActiveWindowFocusReason || event->reason() == Qt::PopupFocusReason;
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

namespace {
/// Drops a list of a few lines down. The kind that covers the control has no scroll bar and measures every
/// entry.
class ShortListStyle : public QProxyStyle {
public:
    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                  QStyleHintReturn *data) const override {
        return hint == SH_ComboBox_Popup ? 0 : QProxyStyle::styleHint(hint, option, widget, data);
    }
};
}  // namespace

DropDown::DropDown(QWidget *parent) : QComboBox(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(12);
    setMaxVisibleItems(20);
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
    fill();
    m_before = currentIndex();
    m_typed.clear();
    view()->installEventFilter(this);
    if (count() > maxVisibleItems() && !std::exchange(m_scrollsWithBar, true)) scrollWithBar();
    QComboBox::showPopup();
}

void DropDown::scrollWithBar() {
    auto *style = new ShortListStyle;
    style->setParent(this);
    setStyle(style);
    if (auto *entries = qobject_cast<QListView *>(view())) entries->setUniformItemSizes(true);
    view()->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
}

bool DropDown::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() == QEvent::KeyPress && seek(*static_cast<QKeyEvent *>(event))) return true;
    return QComboBox::eventFilter(watched, event);
}

void DropDown::keyPressEvent(QKeyEvent *event) {
    const bool isModifier = event->key() >= Qt::Key_Shift && event->key() <= Qt::Key_Alt;
    if (!isModifier) fill();
    if (currentIndex() != m_before) m_typed.clear();  // the program has chosen meanwhile
    m_before = currentIndex();
    if (!seek(*event)) QComboBox::keyPressEvent(event);
}

/// Whether the key belongs to a search. Qt's own forgets the keys within half a second, and takes "1111" for
/// the fourth entry with a 1.
bool DropDown::seek(const QKeyEvent &key) {
    constexpr int patience = 2000;  // milliseconds
    const QString typed = key.text();
    const bool isCommand = key.modifiers() & (Qt::ControlModifier | Qt::AltModifier);
    if (key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown) m_typed.clear();  // among them the arrows
    if (key.key() == Qt::Key_Backspace) {
        m_typed.chop(1);
        m_lastKey.start();  // who has read the tip first goes on from there
    }
    if (isEditable() || isCommand || typed.isEmpty() || !typed.front().isPrint()) return false;

    const bool isNew = m_typed.isEmpty() || m_lastKey.hasExpired(patience);
    const bool opensList = typed == " " && (isNew || findText(m_typed + typed, Qt::MatchStartsWith) < 0);
    if (opensList) return false;
    if (isNew) {
        m_beforeTyping = currentIndex();
        m_typed.clear();
    }
    m_typed += typed;
    m_lastKey.start();

    const bool isOpen = view()->isVisible();
    const int here = isOpen ? view()->currentIndex().row() : currentIndex();
    int found = entryAsTyped(here);
    if (found < 0) {
        found = m_beforeTyping;
        QApplication::beep();
        // Beside its area: there Qt shows it again, even while the same tip is being hidden.
        QToolTip::showText(mapToGlobal(QPoint(width(), 0)), text(shared::Text::NotInList).arg(m_typed), this,
                           rect());
    } else {
        QToolTip::hideText();
    }

    if (isOpen) {
        view()->setCurrentIndex(model()->index(found, modelColumn()));
    } else if (found != here) {
        setCurrentIndex(found);
        emit activated(currentIndex());
    }
    return true;
}

/// A letter steps to the next entry that begins with it, and goes on stepping while it is repeated, unless an
/// entry begins with all that was typed. -1: none does.
int DropDown::entryAsTyped(int here) const {
    const int first = findText(m_typed, Qt::MatchStartsWith);
    const QString letter = m_typed.right(1);
    const bool isRepeated =
        letter.front().isLetter() && m_typed.count(letter, Qt::CaseInsensitive) == m_typed.size();
    if (!isRepeated || (first >= 0 && m_typed.size() > 1)) return first;
    for (int step = 1; step <= count(); ++step) {
        const int next = (here + step) % count();
        if (itemText(next).startsWith(letter, Qt::CaseInsensitive)) return next;
    }
    return -1;
}

void DropDown::focusInEvent(QFocusEvent *event) {
    m_typed.clear();
    QComboBox::focusInEvent(event);
}

void DropDown::wheelEvent(QWheelEvent *event) {
    if (!hasFocus()) return event->ignore();
    fill();
    m_before = currentIndex();
    QComboBox::wheelEvent(event);
}

TextField *textFieldOf(QWidget *control) {
    if (qobject_cast<QComboBox *>(control) || qobject_cast<SpinField *>(control))
        return control->findChild<TextField *>(QString(), Qt::FindDirectChildrenOnly);
    return qobject_cast<TextField *>(control);
}

bool isMenuShortcut(const QKeyEvent &key) {
    return key.keyCombination() == (Qt::CTRL | Qt::Key_E);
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
    const auto *text = qobject_cast<TextField *>(control);
    if (text && !text->isModified() && text->text() == value.toString()) return;  // keeps what is selected
    const auto *notes = qobject_cast<QPlainTextEdit *>(control);
    if (notes && notes->toPlainText() == value.toString().remove('\r'))
        return notes->document()->clearUndoRedoStacks();  // like setPlainText(), but the cursor stays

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
    else if (auto *spinner = qobject_cast<SpinField *>(control))
        QObject::connect(spinner, &SpinField::edited, control, then);
    else if (auto *box = qobject_cast<QAbstractButton *>(control); box && box->isCheckable())
        QObject::connect(box, &QAbstractButton::clicked, control, then);
}

QString dateFormat() {
    static const QRegularExpression shortYear("(?<!y)yy(?!y)");
    QString format = QLocale().dateFormat(QLocale::ShortFormat);
    if (format.contains("MMM")) return "yyyy-MM-dd";  // dates are typed in digits
    return format.replace(shortYear, "yyyy");
}

QString timeFormat() {
    return QLocale().timeFormat(QLocale::ShortFormat);
}
