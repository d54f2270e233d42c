// The controls whose text is a number, a date or a time that the arrow keys step through.

#include "controls.h"

#include "texts/shared/entries.h"
#include "typeddates.h"

#include <QCalendarWidget>
#include <QCheckBox>
#include <QKeyEvent>
#include <QRegularExpression>
#include <QScreen>
#include <QToolButton>

namespace Text = shared::Text;

SpinField::SpinField(QWidget *parent) : QAbstractSpinBox(parent), m_entry(new TextField) {
    setLineEdit(m_entry);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setInputMethodHints(Qt::ImhNone);
}

QSize SpinField::sizeHint() const {
    const QMargins margins = m_entry->textMargins();
    // The margins count because DateField puts its calendar button and its box into them. The '0'
    // leaves one digit to spare.
    const int width = fontMetrics().horizontalAdvance(widestText() + '0') + margins.left() + margins.right();
    return QAbstractSpinBox::sizeHint() + QSize(width, 0);
}

QAbstractSpinBox::StepEnabled SpinField::stepEnabled() const {
    // Both directions stay open at the ends of the range, too. NumberField::stepBy() clamps there,
    // finds the text unchanged and emits nothing.
    return isReadOnly() ? StepNone : StepUpEnabled | StepDownEnabled;
}

// ---- NumberField ----

NumberField::NumberField(int lowest, int highest, QWidget *parent)
    : SpinField(parent), m_lowest(lowest), m_highest(highest) {
    setValue(lowest);
    entry().setRule([this](const QString &name) {
        bool isNumber = false;
        // value() is clamped, so the two agree only within the range: with 1 to 10, a typed 12 is
        // compared with 10 and refused. An empty text would pass as 0 where the range includes 0,
        // hence isNumber.
        if (text().toInt(&isNumber) == value() && isNumber) return QString();
        return ::text(Text::TakesNumberBetween).arg(name).arg(m_lowest).arg(m_highest);
    });
    // textEdited comes from the operator's input and not from setText(), so setValue() emits no
    // edited().
    connect(&entry(), &QLineEdit::textEdited, this, &SpinField::edited);
}

int NumberField::value() const {
    // What is no number counts as 0 before it is clamped: with 1 to 10, an empty field has the
    // value 1.
    return std::clamp(text().toInt(), m_lowest, m_highest);
}

void NumberField::setValue(int value) {
    entry().setText(QString::number(std::clamp(value, m_lowest, m_highest)));
}

void NumberField::stepBy(int steps) {
    const QString before = text();
    setValue(value() + steps);
    selectAll();
    if (text() != before) emit edited();
}

// ---- DateField: its value ----

DateField::DateField(Kind kind, QWidget *parent)
    : SpinField(parent), m_kind(kind), m_format(kind == Date ? dateFormat() : timeFormat()) {
    if (kind == Date) addCalendarButton();
    setValue({});
    entry().setRule([this](const QString &name) { return complaint(name); });
    connect(&entry(), &QLineEdit::textEdited, this, [this] {
        // While the text can't be read, the field holds the moment last given to it, not the last
        // one that was typed. The text stays for the rule to refuse.
        hold(typed().value_or(m_given));
        emit edited();
    });
}

void DateField::setDisplayFormat(const QString &format) {
    m_format = format;
    showHeld();
    // sizeHint() measures a text in this format, so the layout has to ask for it again.
    updateGeometry();
}

void DateField::setDateRange(QDate first, QDate last) {
    m_first = first;
    m_last = last;
    // An entry of the operator's is left alone, and complaint() refuses it if it is out of range.
    if (entry().isModified() || !m_given.date.isValid()) return;
    // Only the held date moves into the range, while m_given keeps what was given. std::clamp()
    // needs a first date that isn't after the last.
    hold({std::clamp(m_given.date, first, last), m_given.time});
    showHeld();
}

void DateField::setValue(const Value &value) {
    // Null empties the field only once setOptional() has made the box. Before that, it stands for
    // today at 0:00, or for the present time in a time field.
    if (value.isNull() && m_chosen) return clear();
    if (m_kind == Time) return give({{}, value.isNull() ? QTime::currentTime() : value.toTime()});
    give(value.isNull() ? Moment{QDate::currentDate(), QTime(0, 0)} : Moment{value.toDate(), value.toTime()});
}

void DateField::setDate(QDate date) {
    // An invalid date changes nothing; clear() is what empties the field.
    if (date.isValid()) give({date, time()});
}

void DateField::setTime(QTime time) {
    if (time.isValid()) give({date(), time});
}

void DateField::clear() {
    give({});
}

void DateField::give(const Moment &moment) {
    // m_given stays as it is while the operator types, picks or steps, which change m_held alone.
    // It supplies what the text doesn't show. The text is set before hold(), which ticks the box
    // by whether there is any.
    m_given = moment;
    entry().setText(textOf(moment));
    if (hasFocus()) selectAll();
    hold(moment);
}

void DateField::hold(const Moment &moment) {
    const Moment before = std::exchange(m_held, moment);
    // setChecked() emits no clicked(), so this doesn't set off the handler in setOptional().
    if (m_chosen) m_chosen->setChecked(!text().isEmpty());
    if (moment.date != before.date) emit dateChanged(moment.date);
    if (moment.time != before.time) emit timeChanged(moment.time);
}

/// The operator has picked or stepped to it.
void DateField::choose(const Moment &moment) {
    entry().setText(textOf(moment));
    // setText() has reset this flag, but a choice counts as an edit like typing does.
    entry().setModified(true);
    hold(moment);
    emit edited();
}

// ---- DateField: its text ----

QString DateField::textOf(const Moment &moment) const {
    return m_kind == Date ? QLocale().toString(moment.date, m_format)
                          : QLocale().toString(moment.time, m_format);
}

QString DateField::widestText() const {
    // Day, month, hour, minute and second all have two digits here, so a format without leading
    // zeros is measured at full length, too.
    return textOf({QDate(2000, 12, 28), QTime(10, 48, 48)});
}

void DateField::showHeld() {
    // Writing the same moment anew is neither an edit nor the end of one, so the flag that
    // setText() resets is put back.
    const bool isModified = entry().isModified();
    entry().setText(textOf(m_held));
    entry().setModified(isModified);
}

/// What the text stands for; none where it is refused whatever the range.
std::optional<Moment> DateField::typed() const {
    // An empty text is a valid entry only in an optional field or in one that was given nothing.
    // Elsewhere it is read like any other text.
    if (text().trimmed().isEmpty() && (m_chosen || Value(m_given).isNull())) return Moment();
    const Moment moment = m_kind == Date ? Moment{typedDate(text(), m_format), m_given.time}
                                         : Moment{{}, typedTime(text(), m_format)};
    if (textOf(moment).isEmpty()) return std::nullopt;
    // If 21:45:30 was given and the format shows hours and minutes, typing 21:45 again yields
    // 21:45:30.
    return textOf(moment) == textOf(m_given) ? m_given : moment;  // with the seconds that are not in sight
}

QString DateField::complaint(const QString &name) const {
    // 31 can only be the day, so the example also shows the order in which day and month are
    // expected.
    const Moment example = {QDate(QDate::currentDate().year(), 12, 31), QTime(21, 45)};
    if (!typed())
        return ::text(m_kind == Date ? Text::TakesDate : Text::TakesTime).arg(name, textOf(example));
    // An empty field has no valid date and passes.
    if (date().isValid() && (date() < m_first || date() > m_last))
        return ::text(Text::TakesDateBetween).arg(name, textOf({m_first, {}}), textOf({m_last, {}}));
    return {};
}

/// Shows how the entry was understood, unless the operator is only away for a moment.
void DateField::focusOutEvent(QFocusEvent *event) {
    const bool comesBack =
        event->reason() == Qt::ActiveWindowFocusReason || event->reason() == Qt::PopupFocusReason;
    // A refused text is left standing. showHeld() would put the given moment in its place and hide
    // the mistake.
    if (!comesBack && entry().isModified() && typed()) showHeld();
    SpinField::focusOutEvent(event);
}

// ---- DateField: keys and buttons ----

static QList<QRegularExpressionMatch> numbersIn(const QString &text) {
    // Matches the digits of any script, as a locale may have its own.
    static const QRegularExpression number(R"(\p{Nd}+)");
    QList<QRegularExpressionMatch> numbers;
    for (const auto &match : number.globalMatch(text)) numbers << match;
    return numbers;
}

static Moment stepped(Moment moment, QChar section, int steps) {
    // addYears() and addMonths() fall back to the last day of a shorter month: 31 January and one
    // month give 28 or 29 February. addSecs() wraps at midnight and leaves the date alone: 23:30
    // and one hour give 0:30.
    if (section == 'y') moment.date = moment.date.addYears(steps);
    if (section == 'M') moment.date = moment.date.addMonths(steps);
    if (section == 'd') moment.date = moment.date.addDays(steps);
    if (section == 'h') moment.time = moment.time.addSecs(steps * 3600);
    if (section == 'm') moment.time = moment.time.addSecs(steps * 60);
    if (section == 's') moment.time = moment.time.addSecs(steps);
    return moment;
}

/// Steps the number at the cursor; the day or the hour while the whole text is selected.
void DateField::stepBy(int steps) {
    // A refused text must not be stepped: m_held is then the given moment, not what the operator
    // sees.
    if (value().isNull() || (entry().isModified() && !typed())) return;
    const QString sections = sectionsOf(m_format);
    // Counts the numbers that end before the cursor, which is the index of the one at it. In
    // 28.12.2000 with the cursor at 4, only 28 has ended, so it is 1, the month. A cursor right
    // behind a number still belongs to that number.
    qsizetype section = std::ranges::count_if(numbersIn(text()), [this](const auto &number) {
        return number.capturedEnd() < entry().cursorPosition();
    });
    if (section >= sections.size() || entry().selectedText() == text())
        section = sections.indexOf(m_kind == Date ? 'd' : 'h');

    Moment next = stepped(m_held, sections[section], steps);
    if (m_kind == Date) next.date = std::clamp(next.date, m_first, m_last);
    choose(next);
    // The numbers are looked up again, since a step from 9 to 10 moves those behind it. Selecting
    // the number leaves the cursor at its end, so the next step finds the same section.
    const QRegularExpressionMatch number = numbersIn(text()).value(section);
    if (number.hasMatch()) entry().setSelection(int(number.capturedStart()), int(number.capturedLength()));
}

void DateField::keyPressEvent(QKeyEvent *event) {
    const QKeyCombination key = event->keyCombination();
    if (m_calendarButton && (key == QKeyCombination(Qt::Key_F4) || key == (Qt::ALT | Qt::Key_Down)))
        return showCalendar();
    // A space ticks the box only before typing has begun or while the whole text is selected.
    // Within an entry it is a character like others.
    const bool isTyping = entry().isModified() && entry().selectedText() != text();
    if (m_chosen && key.key() == Qt::Key_Space && !isTyping) return m_chosen->click();
    SpinField::keyPressEvent(event);
}

void DateField::setOptional() {
    m_chosen = new QCheckBox(this);
    m_chosen->setFocusPolicy(Qt::NoFocus);
    // Adds to the margins that addCalendarButton() has set, so it must come after that, and only
    // once.
    entry().setTextMargins(entry().textMargins() + QMargins(m_chosen->sizeHint().width() + 4, 0, 0, 0));
    connect(m_chosen, &QCheckBox::clicked, this, [this](bool chosen) {
        const Moment today = {QDate::currentDate(), QTime(0, 0)};
        // Ticking the box again brings back the date that was given, if there was one, rather than
        // today.
        const Moment offered = m_given.date.isValid() ? m_given : today;
        choose(chosen ? offered : Moment());
        selectAll();
    });
    // Drops the present date or time that the constructor has put in.
    clear();
}

void DateField::addCalendarButton() {
    setButtonSymbols(NoButtons);
    m_calendarButton = new QToolButton(this);
    m_calendarButton->setArrowType(Qt::DownArrow);
    m_calendarButton->setAutoRaise(true);
    m_calendarButton->setFocusPolicy(Qt::NoFocus);
    m_calendarButton->setToolTip(::text(Text::Calendar));
    // As wide as resizeEvent() makes the button, so that the text doesn't run beneath it.
    entry().setTextMargins(0, 0, fontMetrics().height(), 0);
    connect(m_calendarButton, &QToolButton::clicked, this, &DateField::showCalendar);
}

void DateField::showCalendar() {
    auto *calendar = new QCalendarWidget(this);
    calendar->setWindowFlags(Qt::Popup);
    calendar->setAttribute(Qt::WA_DeleteOnClose);
    calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    calendar->setDateRange(m_first, m_last);
    calendar->setSelectedDate(date());
    for (const auto picked : {&QCalendarWidget::clicked, &QCalendarWidget::activated})
        connect(calendar, picked, this, [this, calendar](QDate day) {
            // The calendar is deleted later, from the event loop, so this function can still
            // finish.
            calendar->close();
            // A calendar yields only a day, so the time of the given moment is kept with it.
            choose({day, m_given.time});
            selectAll();
        });

    QRect place(mapToGlobal(rect().bottomLeft()), calendar->sizeHint());
    const QRect room = screen()->availableGeometry();
    // Without room below, the calendar stands on the field's top edge instead.
    if (place.bottom() > room.bottom()) place.moveBottom(mapToGlobal(rect().topLeft()).y());
    if (place.right() > room.right()) place.moveRight(room.right());
    calendar->setGeometry(place);
    calendar->show();
    // focusOutEvent() takes this reason for a short absence and leaves the typed text as it is.
    calendar->setFocus(Qt::PopupFocusReason);
}

void DateField::resizeEvent(QResizeEvent *event) {
    SpinField::resizeEvent(event);
    const int side = fontMetrics().height();
    if (m_calendarButton) m_calendarButton->setGeometry(width() - side - 2, 2, side, height() - 4);
    if (!m_chosen) return;
    const QSize box = m_chosen->sizeHint();
    // Within the left margin that setOptional() has made for it.
    m_chosen->setGeometry(entry().x() + 2, (height() - box.height()) / 2, box.width(), box.height());
}
