#pragma once

#include "page.h"
#include "scheduler/core/schedule.h"

class QCheckBox;
class QRadioButton;

namespace scheduler {

/// When an event runs: once, at intervals, or after another one.
class FrequencyPage : public Page {
    Q_OBJECT
public:
    explicit FrequencyPage(const Schedule &schedule);

    void load(const KELTEvent &event) override;
    void store(KELTEvent &event) const override;

    void leadToStart();

    bool isLinked() const;
    void allowLink(bool allowed);  // where there is an event to follow

    /// Checks the link and the times, and moves a repeating event's past start forward. The operator may
    /// choose to save an event disabled that would never run.
    enum Verdict { Good, SaveDisabled, Refused };
    Verdict check(bool enabled);

signals:
    void needsAttention();  // a message about this page follows

private:
    LayoutItem mode(const char *name, TextEntry caption, TextEntry help, QRadioButton *&option);
    void listPredecessors(const KELTEvent &event);
    void enableControls();
    void applyPredecessorRule();
    bool checkLink();
    Verdict neverExecutes(QWidget *control);
    QDateTime start() const;
    QDateTime until() const;

    const Schedule &m_schedule;
    int m_id = 0;
    std::optional<bool> m_freeChoice;  // of the success box, while a predecessor forces it

    QRadioButton *m_once, *m_regular, *m_link;
    QWidget *m_onceFrame, *m_regularFrame, *m_linkFrame;
    DateField *m_onceDate, *m_onceTime, *m_startDate, *m_startTime, *m_untilDate;
    NumberField *m_every;
    DropDown *m_interval, *m_predecessor;
    QCheckBox *m_until, *m_afterSuccess;
};

}  // namespace scheduler
