#pragma once

#include <QPointer>
#include <QWidget>

namespace console {

/// What each working window of the console owns in its member `My`: its entry in the Window menu and
/// its place on the screen.
class FrmAttributes {
public:
    void GetMorePower(QWidget *window);  // when the window opens
    void DistroyThePower();              // when it closes for good

    void CentreForm(const QWidget *over = nullptr) const;  // else on the screen

private:
    QPointer<QWidget> m_window;
};

}  // namespace console
