/*
 * Watches the key presses of the whole application and, on F1, looks up the help page by the
 * object name of the window that holds the focus. Dialogs need no code of their own for this, only
 * an entry in the table.
 */
#include "dialoghelp.h"

#include "help.h"

#include <QApplication>
#include <QKeyEvent>

namespace {
struct Page {
    const char *name;     // or a place in it
    QStringList dialogs;  // by the beginning of their names
};
// The first match wins, so a longer beginning must stand before a shorter one: frmGUILink08 is
// found under equipment#reconciliation before frmGUILink could send it to reporter.
const Page pages[] = {
    {"accounts", {"frmAdvanced"}},
    {"archive", {"frmArchive"}},
    {"archive#repricing", {"frmReprice"}},
    {"backup", {"frmDirectory"}},
    {"cardimport", {"frmMigration", "frmR410"}},
    {"cards", {"ChngCard", "frmCardPrompts", "frmReassign"}},
    {"equipment",
     {"frmFuelProvider", "frmGauge", "frmModifyDelivery", "frmPumpConfiguration", "frmSiteGaugeData"}},
    {"equipment#reconciliation", {"frmGUILink08"}},
    {"export", {"frmExport"}},
    {"export#economy", {"frmMPGCalc"}},
    {"logs", {"frmErrLog", "frmPollStatus", "frmTextViewer"}},
    {"options", {"frmMiscConfig", "frmOptions", "frmPmptMsg"}},
    {"polling", {"frmSummary", "frmTerminal", "frmUtil"}},
    {"records", {"frmFind"}},
    {"reporter", {"frmAddRemoveReports", "frmGUILink"}},
    {"sites", {"frmEmployees", "frmSiteCom", "frmTanks"}},
    {"transactions", {"frmUserPrompts"}},
};

const char *pageOf(const QWidget &dialog) {
    for (const Page &page : pages)
        for (const QString &name : page.dialogs)
            if (dialog.objectName().startsWith(name)) return page.name;
    return nullptr;
}
}  // namespace

DialogHelp::DialogHelp() {
    // Needs the application object to exist already. Qt drops the filter when this object is
    // destroyed.
    qApp->installEventFilter(this);
}

bool DialogHelp::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() != QEvent::KeyPress || !watched->isWidgetType() ||
        static_cast<QKeyEvent *>(event)->keyCombination() != QKeyCombination(Qt::Key_F1))
        return false;
    QWidget *dialog = static_cast<QWidget *>(watched)->window();
    const char *page = pageOf(*dialog);
    // Without a page the key goes on to the control as usual.
    if (!page) return false;
    // A modal dialog blocks input to other windows, so help must then open as a modal window
    // itself.
    if (QApplication::activeModalWidget())
        readHelp(page);
    else
        showHelp(page, dialog);
    return true;
}
