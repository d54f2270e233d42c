/*
 * Joins the shell to the modules that fill it in. The functions here are factories: consoleModules
 * only hands them over, and each builds its module when it is called with the main window.
 */
#include "shell/modules.h"

#include "accounts/accountstab.h"
#include "cards/cardstab.h"
#include "config/configuration.h"
#include "editor/frmtabs.h"
#include "equipment/equipment.h"
#include "platform/system/component.h"
#include "reports/reportmenus.h"
#include "shell/globals.h"
#include "sitecmd/siteclient.h"
#include "sites/sitestab.h"
#include "transactions/transactionstab.h"

namespace console {

static EditorTabs editorTabs(const TabContext &context) {
    auto *cards = new CardsTab(context);
    auto *transactions = new TransactionsTab(context);
    // The last two tabs are passed twice, in the list and by reference under their own types; both
    // ways lead to the same objects.
    return {{new SitesTab(context), new AccountsTab(context), cards, transactions}, *cards, *transactions};
}

static std::unique_ptr<RecordEditor> recordEditor(frmMain &main) {
    return std::make_unique<frmtabs>(main, *gWorkspace, gWorkspace->open(gDBPath), editorTabs);
}

static std::unique_ptr<SiteCommands> siteCommands(frmMain &main) {
    // The component is loaded now, whereas createComponent<Transmute> is passed on uncalled, so
    // that SiteClient can create the object itself.
    loadComponent(Transmute::Component);
    return std::make_unique<SiteClient>(main, createComponent<TWComDLL>(), createComponent<Transmute>);
}

static std::unique_ptr<Reports> reports(frmMain &main) {
    return std::make_unique<ReportMenus>(main, createComponent<CanTallixInfo>());
}

Modules consoleModules() {
    return {recordEditor, siteCommands, reports, makeEquipment, makeConfiguration};
}

}  // namespace console
