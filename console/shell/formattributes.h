#pragma once

#include <QPointer>
#include <QWidget>

namespace console {

/// What each working window of the console owns in its member `My`: its entry in the Window menu, and the
/// window that it keeps disabled.
class FrmAttributes {
public:
    QPointer<QWidget> Parent;  // enabled again when this window goes
    bool InWindowList = true;
    bool HasUnsavedChanges = false;

    void GetMorePower(QWidget *window);  // when the window opens
    void DistroyThePower();              // when it closes for good

    void CentreForm(const QWidget *over = nullptr) const;  // else on the screen
    /// Shows another window, which keeps this one disabled until it goes.
    void SetTheRelationShip(QWidget *window, FrmAttributes &its);
    /// Whether the window may drop what the operator has typed.
    bool ConfirmDiscardEdits() const;

private:
    QPointer<QWidget> m_window;
};

}  // namespace console
