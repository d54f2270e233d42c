#include "shell/modules.h"

#include "shell/configuration.h"
#include "shell/equipment.h"
#include "shell/recordeditor.h"
#include "shell/reports.h"
#include "shell/sitecommands.h"

Modules consoleModules() {
    return {};
}
