#include "impatience.h"
#include "platform/system/component.h"
#include "platform/system/error.h"
#include "schema/dbupdater.h"

#include <sys/resource.h>
#include <csignal>
#include <cstdio>
#include <QLabel>

namespace {
void limitFiles(rlim_t size) {
    const rlimit limits{size, size};
    setrlimit(RLIMIT_FSIZE, &limits);
}

bool safetyCopyIsMade() {
    for (const QWidget *window : QApplication::topLevelWidgets())
        for (const QLabel *label : window->findChildren<QLabel *>())
            if (label->text().startsWith("Updating")) return true;
    return false;
}
}  // namespace

/// Updates a database as a program does at its start: FOLDER NAME [LIMIT [later]]. No file can grow beyond
/// LIMIT bytes, from the start or once the safety copy is made. Prints the failure.
int main(int argc, char **argv) {
    QApplication application(argc, argv);
    const Impatience impatience;
    signal(SIGXFSZ, SIG_IGN);
    const rlim_t limit = argc > 3 ? std::strtoull(argv[3], nullptr, 10) : RLIM_INFINITY;
    QTimer later;
    later.callOnTimeout([&] {
        if (safetyCopyIsMade()) limitFiles(limit);
    });
    if (argc > 4)
        later.start(0);
    else
        limitFiles(limit);

    const auto updater = createComponent<DBUpdater>();
    updater->HFWDBPath = argv[1];
    updater->HFWDBName = argv[2];
    updater->HFWVersion = 4;
    const int result = updater->Go();
    std::puts(qPrintable(updater->ErrorText));
    return result != 0;
}
