/*
 * Turns activation of the window, and input after more than a minute of silence, into one delayed
 * signal through a shared single-shot timer.
 */
#include "returnwatch.h"

#include <QApplication>
#include <QEvent>

namespace console {

ReturnWatch::ReturnWatch(QWidget *window) : QObject(window), m_window(window) {
    m_lastInput.start();
    m_return.setSingleShot(true);
    m_return.setInterval(300);  // the click that he comes with still hits the row that he sees
    connect(&m_return, &QTimer::timeout, this, [this] {
        const bool isChoosing = QApplication::activePopupWidget() || QApplication::mouseButtons();
        // An open popup or a held mouse button puts the signal off by another 300 milliseconds.
        if (isChoosing)
            m_return.start();
        else
            emit returned();
    });
    qApp->installEventFilter(this);
}

bool ReturnWatch::eventFilter(QObject *watched, QEvent *event) {
    constexpr int pause = 60'000;  // milliseconds
    switch (event->type()) {
        case QEvent::WindowActivate:
            if (watched == m_window) m_return.start();
            break;
        case QEvent::KeyPress:
        case QEvent::MouseButtonPress:
        case QEvent::MouseMove:
        case QEvent::Wheel:
            // restart() is evaluated first, so input to the application's other windows resets the
            // clock too. A silence of 61 seconds counts, one of 59 does not.
            if (m_lastInput.restart() > pause && m_window->isActiveWindow()) m_return.start();
            break;
        default:
            break;
    }
    return false;
}

}  // namespace console
