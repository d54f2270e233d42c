#include <gtest/gtest.h>

#include <QApplication>
#include <QTemporaryDir>

/// Every test program runs with settings of its own, never with the operator's.
int main(int argc, char **argv) {
    testing::InitGoogleTest(&argc, argv);
    QTemporaryDir folder;
    if (!qEnvironmentVariableIsSet("HALCYON_SETTINGS"))
        qputenv("HALCYON_SETTINGS", folder.filePath("settings.ini").toLocal8Bit());
    QApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
