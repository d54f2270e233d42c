/*
 * Goes through a fixed list of information programs in order and starts the first that is
 * installed and launches, detached so that it can outlive this process.
 */
#include "systeminfo.h"

#include <QProcess>
#include <QStandardPaths>

bool StartSysInfo() {
    const std::pair<QString, QStringList> programs[] = {
        {"kinfocenter", {}},
        {"gnome-control-center", {"info-overview"}},
        {"cinnamon-settings", {"info"}},
        {"mate-system-monitor", {"--show-system-tab"}},
        {"hardinfo2", {}},
        {"hardinfo", {}},
        {"lshw-gtk", {}},
    };
    for (const auto &[name, arguments] : programs) {
        const QString program = QStandardPaths::findExecutable(name);
        // A program that is found but does not start leaves the search going.
        if (!program.isEmpty() && QProcess::startDetached(program, arguments)) return true;
    }
    return false;
}
