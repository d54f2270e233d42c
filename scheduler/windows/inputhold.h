#pragma once

#include "platform/forms/waits.h"

#include <QObject>

namespace scheduler {

/// Keeps the operator from opening anything from a window or its dialogs, for as long as the object lives;
/// typing goes on. A dialog opened while the converter runs the event loop would keep the event from going
/// on until somebody closes it.
class InputHold : public QObject {
public:
    explicit InputHold(const QObject &window);

private:
    bool eventFilter(QObject *receiver, QEvent *event) override;

    const QObject &m_window;
    const BusyPointer m_pointer;
};

}  // namespace scheduler
