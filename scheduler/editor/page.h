#pragma once

#include "platform/forms/layout.h"
#include "scheduler/core/event.h"

class QTreeWidget;

namespace scheduler {

/// A part of the event editor, which shows some fields of an event and stores them.
class Page : public QWidget {
    Q_OBJECT
public:
    virtual void load(const KELTEvent &event) = 0;
    virtual void store(KELTEvent &event) const = 0;
    virtual bool IsSelectionComplete() const { return true; }
    virtual bool confirm() { return IsSelectionComplete(); }  // before saving; it may ask the operator

signals:
    void changed();

protected:
    void setContent(const LayoutItem &content);
    static QTreeWidget *newList(const QString &name, const QStringList &columns);  // of several choices
};

}  // namespace scheduler
