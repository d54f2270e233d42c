#include <gtest/gtest.h>

#include <QApplication>
#include <QTemporaryDir>

/// Every test program has settings and message sockets of its own, never the operator's.
int main(int argc, char **argv) {
    testing::InitGoogleTest(&argc, argv);
    QTemporaryDir folder;
    if (!qEnvironmentVariableIsSet("HALCYON_SETTINGS"))
        qputenv("HALCYON_SETTINGS", folder.filePath("settings.ini").toLocal8Bit());
    qputenv("XDG_RUNTIME_DIR", folder.path().toLocal8Bit());
    QApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
