#include <gtest/gtest.h>

#include <ctime>
#include <QApplication>
#include <QTemporaryDir>

namespace {
/// The tests, and the programs that they start, live where the users do, wherever they are run.
void moveToAmerica() {
    qputenv("TZ", "America/Los_Angeles");
    qputenv("LC_ALL", "en_US.UTF-8");
    qunsetenv("LANGUAGE");
    tzset();
}
}  // namespace

/// Every test program has settings and message sockets of its own, never the operator's.
int main(int argc, char **argv) {
    moveToAmerica();
    testing::InitGoogleTest(&argc, argv);
    QTemporaryDir folder;
    if (!qEnvironmentVariableIsSet("HALCYON_SETTINGS"))
        qputenv("HALCYON_SETTINGS", folder.filePath("settings.ini").toLocal8Bit());
    qputenv("XDG_RUNTIME_DIR", folder.path().toLocal8Bit());
    QApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
