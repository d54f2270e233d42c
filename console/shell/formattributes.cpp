/*
 * Keeps a window's entry in the main window's list and the tie to the window disabled behind it;
 * GetMorePower must come first, since the other methods work on the window that it stores.
 */
#include "formattributes.h"

#include "globals.h"
#include "mainwindow.h"
#include "platform/forms/messages.h"

#include <QScreen>

namespace console {

void FrmAttributes::GetMorePower(QWidget *window) {
    m_window = window;
    if (gMainForm && InWindowList) gMainForm->UpdateWindowList(true, window);
}

void FrmAttributes::DistroyThePower() {
    if (!m_window) return;
    m_window->hide();
    if (gMainForm) gMainForm->UpdateWindowList(false, m_window);
    m_window.clear();
    if (!InWindowList && Parent) Parent->setEnabled(true);
}

void FrmAttributes::CentreForm(const QWidget *over) const {
    const QRect place = over ? over->frameGeometry() : m_window->screen()->geometry();
    // Half the spare room goes on either side: a 400 by 300 window over one of 1000 by 700 lands
    // 300 right of and 200 below its top left corner.
    const QSize room = (place.size() - m_window->frameSize()) / 2;
    m_window->move(place.topLeft() + QPoint(room.width(), room.height()));
}

void FrmAttributes::SetTheRelationShip(QWidget *window, FrmAttributes &its) {
    window->show();
    its.Parent = m_window;
    m_window->setEnabled(false);
}

bool FrmAttributes::ConfirmDiscardEdits() const {
    return !HasUnsavedChanges ||
           confirm(m_window, "There are unsaved changes. Do you want to discard them?", QMessageBox::Warning);
}

}  // namespace console
