/*
 * Runs the settings dialogs modally and hands each what it needs: a database newly opened from
 * gDBPath, or, in chooseDatabase(), the registry settings alone. Each call blocks until its dialog
 * closes, and the boolean results say whether something was stored or run. A failure to open the
 * database is logged, shown or left to the caller, depending on the call.
 */
#include "configuration.h"

#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/recordeditor.h"
#include "console/shell/systemsettings.h"
#include "frmarchive.h"
#include "frmmiscconfig.h"
#include "frmoptions.h"
#include "frmpmptmsg.h"
#include "frmreprice.h"

namespace console {

namespace {
class Dialogs : public Configuration {
public:
    void editOptions(QWidget *owner) override {
        Database db;  // where it can't be opened, the file locations are shown all the same
        logErrors("frmOptions/Form_Load", [&] { db = gWorkspace->open(gDBPath); });
        frmOptions form(db, SystemSettingsFlags, gMainForm->registry(), owner);
        QObject::connect(&form, &frmOptions::saved, [] {
            if (RecordEditor *editor = gMainForm->recordEditor())
                showErrors(
                    "frmOptions/SaveTheForm", [&] { editor->UpdateCaptions(); },
                    [&] { editor->ToggleControls(); });
        });
        form.exec();
    }

    void chooseDatabase(RegistryInfo &registry) override {
        // Copies the settings, so the checks after the dialog judge what was registered before it.
        const FileLocations registered(registry);
        if (frmOptions(registry).exec() == QDialog::Accepted) return;
        // databaseExists() needs the folder too, so a missing folder clears both settings and a
        // missing file only the name.
        if (!registered.databaseExists()) registry.AssignDefaltDBName.clear();
        if (!registered.folderExists()) registry.AssignTheDBPath.clear();
    }

    bool editCodeTable(int table, QWidget *owner) override {
        // The form indexes codeTables() with this number unchecked.
        if (table < 0 || table >= int(codeTables().size())) return false;
        frmMiscConfig form(gWorkspace->open(gDBPath), SystemSettingsFlags.Any6100s, table, owner);
        form.exec();
        return form.hasSaved();
    }

    void editPrompts(const std::function<void()> &stored, QWidget *owner) override {
        frmPmptMsg form(gWorkspace->open(gDBPath), SystemSettingsFlags, owner);
        // Capturing by reference works because exec() keeps both `stored` and the form alive until
        // the dialog closes.
        QObject::connect(&form, &frmPmptMsg::stored,
                         [&] { showErrors("frmPmptMsg/CmdApply_Click", stored); });
        form.exec();
    }

    void archive(QWidget *owner) override {
        showErrors("frmArchive/Form_Load",
                   [&] { frmArchive(gWorkspace->open(gDBPath), gDBPath, owner).exec(); });
    }

    bool reprice(QWidget *owner) override {
        bool hasRun = false;
        showErrors("frmReprice.Load", [&] {
            frmReprice form(gWorkspace->open(gDBPath), owner);
            form.exec();
            hasRun = form.hasRun();
        });
        return hasRun;
    }
};
}  // namespace

std::unique_ptr<Configuration> makeConfiguration() {
    return std::make_unique<Dialogs>();
}

}  // namespace console
