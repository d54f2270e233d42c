#include "shell/modules.h"

#include "accounts/accountstab.h"
#include "cards/cardstab.h"
#include "editor/frmtabs.h"
#include "platform/system/component.h"
#include "shell/configuration.h"
#include "shell/equipment.h"
#include "shell/globals.h"
#include "shell/reports.h"
#include "sitecmd/siteclient.h"
#include "sites/sitestab.h"
#include "transactions/transactionstab.h"

namespace console {

static EditorTabs editorTabs(const TabContext &context) {
    auto *cards = new CardsTab(context);
    auto *transactions = new TransactionsTab(context);
    return {{new SitesTab(context), new AccountsTab(context), cards, transactions}, *cards, *transactions};
}

static std::unique_ptr<RecordEditor> recordEditor(frmMain &main) {
    return std::make_unique<frmtabs>(main, *gWorkspace, gWorkspace->open(gDBPath), editorTabs);
}

static std::unique_ptr<SiteCommands> siteCommands(frmMain &main) {
    return std::make_unique<SiteClient>(main, createComponent<TWComDLL>(), createComponent<Transmute>);
}

Modules consoleModules() {
    Modules modules;
    modules.recordEditor = recordEditor;
    modules.siteCommands = siteCommands;
    return modules;
}

}  // namespace console
