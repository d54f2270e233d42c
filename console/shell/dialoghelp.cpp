/*
 * Opens the help page that belongs to a window when F1 is pressed in it. A filter on the whole
 * application sees each key press before its receiver, looks up the window's object name in a
 * table, and consumes the key if a page is found.
 */
#include "dialoghelp.h"

#include "shared/windows/help.h"

#include <map>
#include <QApplication>
#include <QKeyEvent>

namespace console {

static const std::map<QString, const char *> Pages = {
    {"frmAddRemoveReports", "reporter"},
    {"frmArchive", "archive"},
    {"frmExport", "export"},
    {"frmFuelProvider", "equipment"},
    {"frmGauge", "equipment"},
    {"frmMiscConfig", "options"},
    {"frmMPGCalc", "export"},
    {"frmOptions", "options"},
    {"frmPmptMsg", "options"},
    {"frmPumpConfiguration", "equipment"},
    {"frmReprice", "archive"},
    {"frmSiteGaugeData", "equipment"},
};

DialogHelp::DialogHelp() {
    qApp->installEventFilter(this);
}

bool DialogHelp::eventFilter(QObject *watched, QEvent *event) {
    // The combination includes modifiers, so Shift+F1 goes on to the widget.
    if (event->type() != QEvent::KeyPress || !watched->isWidgetType() ||
        static_cast<QKeyEvent *>(event)->keyCombination() != QKeyCombination(Qt::Key_F1))
        return false;
    // The receiver may be a child such as a text field, but pages are listed by window.
    QWidget *dialog = static_cast<QWidget *>(watched)->window();
    const auto page = Pages.find(dialog->objectName());
    if (page == Pages.end()) return false;
    dialog->isModal() ? readHelp(page->second) : showHelp(page->second, dialog);
    return true;
}

}  // namespace console
