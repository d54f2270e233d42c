#include "shell/modules.h"

#include "editor/frmtabs.h"
#include "shell/configuration.h"
#include "shell/equipment.h"
#include "shell/reports.h"
#include "shell/sitecommands.h"

namespace console {

Modules consoleModules() {
    Modules modules;
    modules.recordEditor = [](frmMain &main) { return std::make_unique<frmtabs>(main); };
    return modules;
}

}  // namespace console
