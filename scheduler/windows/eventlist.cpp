/*
 * Shows the schedule as rows and carries out the commands on the selected event. LoadEventList
 * reads the events into m_events and builds one row for each in the same order, so a row's index
 * is also its event's index. The commands find their event through the current row and change the
 * schedule directly or through the editor; then changed() rebuilds the rows and tells the
 * listeners. m_selectedId carries the selection over a rebuild.
 */
#include "eventlist.h"

#include "databases.h"
#include "platform/forms/emphasis.h"
#include "platform/system/files.h"
#include "scheduler/editor/frmevent.h"
#include "texts/scheduler/window.h"

#include <QKeyEvent>
#include <QRegularExpression>

namespace scheduler {

namespace {
// The order has to match Column and the values that LoadEventList puts into each row.
constexpr TextEntry headers[] = {Text::ColumnEnabled,    Text::ColumnName, Text::ColumnNextDue,
                                 Text::ColumnLastResult, Text::ColumnType, Text::ColumnFrequency,
                                 Text::ColumnDescription};
enum Column { Enabled, Name, NextDue, LastResult };

/// The event, however far before, that is switched off and so keeps this one from running.
const KELTEvent *findStopper(const KELTEvent &event, const Events &events) {
    const KELTEvent *earlier = &event;
    // Where C follows B and B follows a disabled A, the walk goes from C over B to A and gives A,
    // provided that neither C nor B is released. The step count ends it where links form a circle.
    for (size_t steps = 0; steps < events.size() && !earlier->isReleased(); ++steps) {
        earlier = findEvent(events, earlier->LinkToPrevious);
        // A link to a deleted event gives null too, so it counts as no stopper.
        if (!earlier || !earlier->Enabled) return earlier;
    }
    return nullptr;
}

QString nextDue(const KELTEvent &event, const Events &events) {
    // A start time of its own comes before any link.
    if (event.hasOwnStart()) return event.StartTime.toString(text(Text::DueDateFormat));
    if (!event.isLinked()) return {};
    const KELTEvent *predecessor = findEvent(events, event.LinkToPrevious);
    const QString after = text(Text::LinkAfter) +
                          (event.OnlyAfterSuccess ? text(Text::LinkSuccessful) : QString()) +
                          text(Text::LinkFinishOf) + (predecessor ? predecessor->Name : "Deleted*Event");
    const KELTEvent *stopper = findStopper(event, events);
    // A stopped event still shows which one it follows, wrapped in the words that name the
    // stopper.
    return stopper ? text(Text::NeverDue).arg(stopper->Name, after) : after;
}

QString frequency(const KELTEvent &event) {
    // A linked event runs when its predecessor has finished, so it has no interval of its own.
    if (event.isLinked()) return {};
    return event.Every == 0 ? "Once" : QString::number(event.Every) + ' ' + event.Interval;
}

// A carriage return and its line feed become one blank together, so that a description stays on
// one line of its row.
QString FlattenLines(QString text) {
    return text.replace(QRegularExpression("\r?\n"), " ");
}
}  // namespace

EventList::EventList(Schedule &schedule, const Files &files) : m_schedule(schedule), m_files(files) {
    setObjectName("lvwEvents");
    setRootIsDecorated(false);
    setAllColumnsShowFocus(true);
    QStringList labels;
    for (const TextEntry header : headers) labels += text(header);
    setHeaderLabels(labels);
    setItemDelegateForColumn(LastResult,
                             new Emphasis({text(Text::ResultFailed), text(Text::ResultMissed)}, this));

    connect(this, &QTreeWidget::currentItemChanged, this, [this] {
        if (const KELTEvent *event = selectedEvent()) m_selectedId = event->AutoID;
        emit selected();
    });
    // A click on the row that is already current doesn't change the current item, but the
    // listeners may be showing something else by now.
    connect(this, &QTreeWidget::itemClicked, this, &EventList::selected);
    // Both rebuild the rows, which has to wait until the list is done with the click.
    connect(
        this, &QTreeWidget::doubleClicked, this, [this] { editSelected(); }, Qt::QueuedConnection);
    // The check mark may be in another row than the current one, and toggleSelected works on the
    // current row. LoadEventList's own check marks don't arrive here, since it blocks the list's
    // signals.
    connect(this, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem *item) {
        setCurrentItem(item);
        QMetaObject::invokeMethod(this, &EventList::toggleSelected, Qt::QueuedConnection);
    });
}

void EventList::LoadEventList() {
    logErrors("frmMain/LoadEventList", [this] {
        // Reading comes before clear(): if it throws, the old rows and the old m_events stay
        // together.
        Events events = m_schedule.all();
        // Until the loop ends, rows and m_events don't match, and a handler calling
        // selectedEvent() could use a wrong index. m_selectedId also has to survive clear().
        const QSignalBlocker unheard(this);
        clear();
        m_events = std::move(events);
        for (const KELTEvent &event : m_events) {
            auto *item = new QTreeWidgetItem(
                this, {" ", event.Name, nextDue(event, m_events), event.LastResult,
                       EventWordsLookup(event.EventType), frequency(event), FlattenLines(event.Description)});
            item->setCheckState(0, event.Enabled && event.isAvailable() ? Qt::Checked : Qt::Unchecked);
            // The first row becomes current until the remembered event turns up. With events 5, 8
            // and 9 and m_selectedId 8, row 5 is current first, then 8, and 9 changes nothing.
            if (event.AutoID == m_selectedId || !currentItem()) setCurrentItem(item);
        }
    });
    sizeColumns();
    // The blocked signals told nobody about the new current row, so it is announced once here.
    emit selected();
}

/// The last result has to be in sight, so the name and the next run give way.
void EventList::sizeColumns() {
    // The last column is left out because the header stretches it over the remaining width.
    for (int column = 0; column < columnCount() - 1; ++column) {
        resizeColumnToContents(column);
        setColumnWidth(column, std::min(columnWidth(column) + 12, 360));
    }
    // With a room of 460, a Name of 300 and a NextDue of 250, Name gets max(153, 210) = 210 and
    // NextDue keeps its 250. A NextDue of 360 would leave Name its third, 153, and shrink to 307
    // itself.
    const int room = viewport()->width() - columnWidth(Enabled) - columnWidth(LastResult);
    setColumnWidth(Name, std::min(columnWidth(Name), std::max(room / 3, room - columnWidth(NextDue))));
    setColumnWidth(NextDue, std::min(columnWidth(NextDue), room - columnWidth(Name)));
}

void EventList::resizeEvent(QResizeEvent *event) {
    QTreeWidget::resizeEvent(event);
    if (event->size().width() != event->oldSize().width()) sizeColumns();
}

const KELTEvent *EventList::selectedEvent() const {
    // The pointer leads into m_events and holds only until the next LoadEventList.
    return currentItem() ? &m_events[size_t(indexOfTopLevelItem(currentItem()))] : nullptr;
}

void EventList::keyPressEvent(QKeyEvent *event) {
    switch (event->key()) {
        case Qt::Key_Insert:
            return add();
        case Qt::Key_Return:
        case Qt::Key_Enter:
            return editSelected();
        case Qt::Key_Delete:
            return removeSelected();
        case Qt::Key_Escape:
            return emit escaped();
        default:
            QTreeWidget::keyPressEvent(event);
    }
}

void EventList::add() {
    showEditor({});
}

void EventList::editSelected() {
    const KELTEvent *event = selectedEvent();
    if (!event) return;
    // An event that isn't available can't be edited, so the operator is offered its deletion
    // instead.
    if (event->isAvailable())
        showEditor(*event);
    else
        removeSelected();
}

// Without an event the editor starts a new one. The optional holds a copy, which outlasts a
// rebuild of m_events while the dialog is open.
void EventList::showEditor(const std::optional<KELTEvent> &event, bool needsTime) {
    showErrors("frmEvent/Form_Load", [&] {
        frmEvent editor(m_schedule, m_files, this);
        if (!(event ? editor.LoadEvent(*event) : editor.LoadNewEventDefaults())) return;
        if (needsTime) editor.leadToStart();
        if (!editor.exec()) return;
        // Set before the rebuild, so that the saved event, even a new one, is selected afterwards.
        m_selectedId = editor.EditEventID();
        changed();
    });
}

void EventList::removeSelected() {
    if (!selectedEvent()) return;
    // The id is taken before the question, because an event that ends meanwhile reloads the list
    // and makes the pointer invalid.
    const int id = selectedEvent()->AutoID;
    if (!confirm(this, text(Text::DeleteQuestion), QMessageBox::Warning, text(Text::WarningTitle))) return;
    showErrors("frmMain/mnuEditDelete_Click", [&] { m_schedule.remove(id); });
    changed();
}

void EventList::toggleSelected() {
    if (!selectedEvent()) return;
    // A copy, since the dialogs that may follow let the list reload.
    const KELTEvent event = *selectedEvent();
    if (event.isAvailable()) logErrors("frmMain/UpdateEventRow", [&] { UpdateEventRow(event); });
    changed();  // which also puts a refused check mark back
}

void EventList::UpdateEventRow(const KELTEvent &event) {
    // Enabled is still the state before the click, so it tells which way to switch. Switching off
    // needs no conditions; switching on needs a start or a link, and a main database that exists
    // or the default one in its place.
    if (event.Enabled)
        m_schedule.disable(event.AutoID);
    else if (!event.isLinked() && !event.hasOwnStart())
        askForTime(event);
    else if (fileExists(event.MainDBPath))
        m_schedule.enable(event.AutoID);
    else if (askForDefaultDatabase(this, event.MainDBPath))
        m_schedule.enable(event.AutoID, m_files.DefaultDBPath);
}

/// The event has followed another one, which was deleted.
void EventList::askForTime(KELTEvent event) {
    showMessage(this, text(Text::TimeNeeded).arg(event.Name));
    // Only this copy is switched on. If the operator cancels the editor, the stored event stays
    // off.
    event.Enabled = true;
    showEditor(event, true);
}

void EventList::changed() {
    LoadEventList();
    emit scheduleChanged();
}

}  // namespace scheduler
