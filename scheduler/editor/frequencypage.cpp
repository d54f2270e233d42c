/*
 * Edits when an event runs. The modes for a single and a repeated run mirror one start between
 * their fields, while the linked mode offers the events that can be followed. load() fills the
 * fields, check() must pass before the editor calls store(), and the signal needsAttention() goes
 * out before a message so that the editor can bring this page to the front. The toggles of the
 * mode buttons decide which frame is enabled and whether the predecessor forces the success box.
 */
#include "frequencypage.h"

#include "platform/forms/messages.h"
#include "texts/scheduler/editor.h"

#include <QCheckBox>
#include <QLayout>
#include <QMenu>
#include <QRadioButton>
#include <QWhatsThis>

namespace scheduler {

namespace {
// addItem() puts the AutoID under Qt::UserRole, so the kind takes the next role.
constexpr int KindRole = Qt::UserRole + 1;  // of an entry among the predecessors
}

FrequencyPage::FrequencyPage(const Schedule &schedule) : m_schedule(schedule) {
    setContent(column({
        mode("optOnce", Text::Once, Text::AboutOnce, m_once),
        group("fraOnce", {},
              {row({dateField("dtpExecuteAtDate", text(Text::ExecuteAt)).to(m_onceDate),
                    dateField("dtpExecuteAtTime", {}, DateField::Time).to(m_onceTime)})})
            .to(m_onceFrame),
        mode("optRegular", Text::Regular, Text::AboutRegular, m_regular),
        group("fraRegular", {},
              {
                  row({numberField("txtEvery", text(Text::EveryLabel), 1, 99).to(m_every),
                       dropDown("cboFreq", {}).to(m_interval)}),
                  row({dateField("dtpStartingAtDate", text(Text::StartingAt)).to(m_startDate),
                       dateField("dtpStartingAtTime", {}, DateField::Time).to(m_startTime)}),
                  row({checkBox("chkUntil", text(Text::Until)).to(m_until),
                       dateField("dtpUntilDate", {}).to(m_untilDate)}),
              })
            .to(m_regularFrame),
        mode("optLink", Text::Linked, Text::AboutLinked, m_link),
        group("fraAfter", {},
              {dropDown("cboNames", text(Text::LinkToEvent)).width(34).to(m_predecessor),
               checkBox("chkOnlyAfterSuccess", text(Text::OnlyAfterSuccess)).to(m_afterSuccess)})
            .to(m_linkFrame),
    }));
    layout()->unsetContentsMargins();
    m_interval->addItems(intervalWords());
    for (DateField *date : {m_onceDate, m_startDate, m_untilDate}) date->setDisplayFormat("MM/dd/yyyy");
    for (DateField *time : {m_onceTime, m_startTime}) time->setDisplayFormat("hh:mm AP");

    // Both modes show the same start. The field that is being typed into is never written to.
    for (const auto &[from, to] : {std::pair(m_onceDate, m_startDate), {m_startDate, m_onceDate}})
        connect(from, &DateField::dateChanged, this, [this, to = to](QDate date) {
            // The comparison ends the exchange between the two fields after one step. While no end
            // is wanted, its date follows the start, so ticking the box begins from a sensible
            // day.
            if (to->date() != date) to->setDate(date);
            if (!m_until->isChecked()) m_untilDate->setDate(date);
        });
    for (const auto &[from, to] : {std::pair(m_onceTime, m_startTime), {m_startTime, m_onceTime}})
        connect(from, &DateField::timeChanged, this, [to = to](QTime time) {
            if (to->time() != time) to->setTime(time);
        });
    for (QAbstractButton *choice :
         std::initializer_list<QAbstractButton *>{m_once, m_regular, m_link, m_until})
        connect(choice, &QAbstractButton::toggled, this, &FrequencyPage::enableControls);
    connect(m_predecessor, &DropDown::currentIndexChanged, this, &FrequencyPage::applyPredecessorRule);
}

LayoutItem FrequencyPage::mode(const char *name, TextEntry caption, TextEntry help, QRadioButton *&option) {
    const LayoutItem item = radioButton(name, text(caption)).to(option);
    option->setWhatsThis(text(help));
    option->setContextMenuPolicy(Qt::ActionsContextMenu);
    option->addAction(text(Text::WhatsThis), option,
                      [help] { QWhatsThis::showText(QCursor::pos(), text(help)); });
    return item;
}

void FrequencyPage::load(const KELTEvent &event) {
    // listPredecessors() compares against m_id, so this comes first. It only appends entries,
    // which makes load() a call for a fresh page.
    m_id = event.AutoID;
    listPredecessors(event);
    const QDateTime start = event.hasOwnStart() ? event.StartTime : m_schedule.now();
    m_onceDate->setDate(start.date());
    m_onceTime->setTime(start.time());
    m_untilDate->setDate(start.date());

    const bool repeats = !event.isLinked() && event.Every > 0;
    m_every->setValue(repeats ? event.Every : 1);
    // An interval that the list doesn't know gives -1 and falls back to the first entry.
    m_interval->setCurrentIndex(repeats ? std::max(0, m_interval->findText(event.Interval)) : 0);
    m_until->setChecked(repeats && !event.Forever);
    if (repeats && event.EndTime.isValid()) m_untilDate->setDate(event.EndTime.date());
    // Needs its stored value before the link mode is chosen below: a command file as predecessor
    // then forces the box and remembers the value found here.
    m_afterSuccess->setChecked(event.isLinked() && event.OnlyAfterSuccess);
    if (event.isLinked())
        m_link->setChecked(true);
    else if (repeats)
        m_regular->setChecked(true);
    else
        m_once->setChecked(true);
}

void FrequencyPage::listPredecessors(const KELTEvent &event) {
    for (const KELTEvent &other : m_schedule.all()) {
        const bool isOwn = other.AutoID == event.LinkToPrevious;  // whatever has become of it
        const bool isFree = other.LinkToNext == 0 || other.LinkToNext == m_id;
        if (!isOwn && (!isFree || other.AutoID == m_id || other.kind() == Kind::Gauge)) continue;
        m_predecessor->addItem(other.Name, other.AutoID);
        m_predecessor->setItemData(m_predecessor->count() - 1, int(other.kind()), KindRole);
    }
    // A predecessor that is gone from the table gives index -1. Its data then reads as 0, and
    // checkLink() refuses the link.
    m_predecessor->setCurrentIndex(event.isLinked() ? m_predecessor->findData(event.LinkToPrevious) : 0);
    allowLink(true);
}

void FrequencyPage::store(KELTEvent &event) const {
    event.LinkToPrevious = isLinked() ? m_predecessor->currentData().toInt() : 0;
    // A linked event leaves here with its times untouched; Schedule::save() sets its start.
    if (isLinked()) {
        event.OnlyAfterSuccess = m_afterSuccess->isChecked();
        return;
    }
    event.StartTime = start();
    event.Interval = m_interval->currentText();
    event.Every = m_regular->isChecked() ? m_every->value() : 0;
    if (!m_regular->isChecked()) return;
    event.EndTime = until();
    event.Forever = !m_until->isChecked();
}

void FrequencyPage::leadToStart() {
    emit needsAttention();
    returnTo(m_regular->isChecked() ? m_startDate : m_onceDate);
}

QDateTime FrequencyPage::start() const {
    // Drops the seconds, which the field doesn't show: 08:15:42 from the clock becomes 08:15:00.
    // The fields of the single run serve both modes, as they mirror each other.
    return wallTime(m_onceDate->date(), {m_onceTime->time().hour(), m_onceTime->time().minute()});
}

QDateTime FrequencyPage::until() const {
    // The end takes the start's time of day. With a start at 06:00, a repetition at 06:00 on the
    // last day still runs, but one at 08:00 doesn't.
    return wallTime(m_untilDate->date(), start().time());
}

bool FrequencyPage::isLinked() const {
    return m_link->isChecked();
}

void FrequencyPage::allowLink(bool allowed) {
    m_link->setEnabled(allowed && m_predecessor->count() > 0);
}

void FrequencyPage::enableControls() {
    m_onceFrame->setEnabled(m_once->isChecked());
    m_regularFrame->setEnabled(m_regular->isChecked());
    m_untilDate->setEnabled(m_until->isChecked());
    m_linkFrame->setEnabled(isLinked());
    applyPredecessorRule();
}

/// Nothing follows a command file that has failed.
void FrequencyPage::applyPredecessorRule() {
    const bool isForced = isLinked() && m_predecessor->currentData(KindRole) == int(Kind::CmdFile);
    // m_freeChoice has a value exactly while the box is forced, so equal states mean nothing to
    // do. An unticked box is ticked and locked when a command file is chosen, with false kept;
    // another predecessor brings false back and unlocks it.
    if (isForced == m_freeChoice.has_value()) return;
    const bool wasChecked = m_afterSuccess->isChecked();
    m_afterSuccess->setChecked(m_freeChoice.value_or(true));
    m_afterSuccess->setEnabled(!isForced);
    m_freeChoice = isForced ? std::optional(wasChecked) : std::nullopt;
}

FrequencyPage::Verdict FrequencyPage::check(bool enabled) {
    if (isLinked()) return checkLink() ? Good : Refused;

    const QDateTime now = m_schedule.now();
    // A disabled event may keep a past start. For an enabled one the fields are tried out on a
    // temporary event, and only the date of its next repetition goes back into the page.
    if (enabled && start() <= now) {
        KELTEvent event;
        store(event);
        const auto next = event.repetitionAfter(now);
        if (!next) return neverExecutes(m_onceDate);
        m_startDate->setDate(next->date());
    }
    // Comes after the start has moved, since the new start can lie beyond the end. Equal times
    // pass, as one run remains.
    if (m_regular->isChecked() && m_until->isChecked() && start() > until())
        return neverExecutes(m_untilDate);
    return Good;
}

bool FrequencyPage::checkLink() {
    const auto refuse = [this](const QString &why, TextEntry title) {
        emit needsAttention();
        m_predecessor->setFocus();
        showMessage(this, why, QMessageBox::Critical, text(title));
        return false;
    };
    // Read afresh, because the predecessor may have been deleted or given another follower since
    // the page was filled.
    const Events events = m_schedule.all();
    const int predecessor = m_predecessor->currentData().toInt();
    if (!findEvent(events, predecessor)) return refuse(text(Text::NoPredecessor), Text::ErrorTitle);
    for (const KELTEvent &other : events)
        if (other.LinkToPrevious == predecessor && other.AutoID != m_id)
            return refuse(text(Text::AlreadyFollowed) + other.Name, Text::DuplicateLink);
    // refuse() returns false, so a circle shows its message and fails the check in one expression.
    return !closesCircle(events, m_id, predecessor) || refuse(text(Text::LinkCircle), Text::ErrorTitle);
}

FrequencyPage::Verdict FrequencyPage::neverExecutes(QWidget *control) {
    emit needsAttention();
    returnTo(control);
    // Cancel is the default, so pressing Enter goes back to the editor instead of saving the event
    // disabled.
    const auto answer = ask(this, text(Text::NeverExecutes), QMessageBox::Ok | QMessageBox::Cancel,
                            QMessageBox::NoIcon, text(Text::NeverExecutesTitle), QMessageBox::Cancel);
    return answer == QMessageBox::Ok ? SaveDisabled : Refused;
}

}  // namespace scheduler
