#pragma once

#include "scheduler/core/files.h"
#include "scheduler/core/schedule.h"

#include <QTreeWidget>

namespace scheduler {

/// The events in the order of their next runs, and the commands that add, change, delete and switch them.
class EventList : public QTreeWidget {
    Q_OBJECT
public:
    EventList(Schedule &schedule, const Files &files);

    void LoadEventList();  // the selection stays with its event
    const KELTEvent *selectedEvent() const;

    void add();
    void editSelected();
    void removeSelected();
    void toggleSelected();

signals:
    void selected();  // another event, or none
    void scheduleChanged();
    void escaped();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void showEditor(const std::optional<KELTEvent> &event, bool needsTime = false);
    void UpdateEventRow(const KELTEvent &event);
    void askForTime(KELTEvent event);
    void changed();
    void sizeColumns();

    Schedule &m_schedule;
    const Files &m_files;
    Events m_events;  // one for each row
    int m_selectedId = 0;
};

}  // namespace scheduler
