#pragma once

#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>

namespace console {

/// Notices that the operator comes back to a window: from another one, or to his desk, where the window in
/// front has kept the focus all night.
class ReturnWatch : public QObject {
    Q_OBJECT
public:
    explicit ReturnWatch(QWidget *window);

signals:
    void returned();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QWidget *m_window;
    QElapsedTimer m_lastInput;
    QTimer m_return;
};

}  // namespace console
