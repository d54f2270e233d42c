#pragma once

#include <QApplication>
#include <QTimer>
#include <QWidget>

/// Closes the window that tells for two seconds of a successful update.
class Impatience : public QTimer {
public:
    Impatience() {
        callOnTimeout([] {
            QWidget *window = QApplication::activeModalWidget();
            if (window && window->objectName() == "frmPleaseWait") window->hide();
        });
        start(5);
    }
};
