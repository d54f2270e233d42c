/*
 * Checks the list of program files with their versions, the window that shows the console's
 * version, and the window that stays up during long work. Real files in a temporary folder and a
 * changed PATH stand for different installations.
 */
#include "console/shell/about.h"
#include "console/shell/programfiles.h"
#include "console/shell/splash.h"
#include "version.h"
#include "workplace.h"

#include <QCoreApplication>
#include <QLabel>
#include <QPushButton>

using namespace console;

TEST(ProgramFiles, TellVersionAndKindOfWhatIsThere) {
    const QTemporaryDir folder;
    const QString program = QCoreApplication::applicationFilePath();
    // The running test carries the version, so copies of it serve as program and library. Files
    // that are absent, or empty like Gantry, are listed without a version.
    QFile::copy(program, folder.filePath("Hfw"));
    QFile::copy(program, folder.filePath("libRatchet.so"));
    QFile(folder.filePath("Gantry")).open(QFile::WriteOnly);  // none of the system's programs

    QStringList found;
    for (const ProgramFile &file : programFiles(folder.path()))
        found += file.fileName + ' ' + file.version + ' ' + (file.version.isEmpty() ? "" : file.type);
    EXPECT_EQ(found, QStringList({"HFW.EXE " HALCYON_VERSION " Executable", "KELT.EXE  ", "TALLIX.EXE  ",
                                  "CONDUIT.DLL  ", "RUBRIC.DLL  ", "TRANSMUTE.DLL  ", "Gantry.EXE  ",
                                  "Ratchet.DLL " HALCYON_VERSION " DLL"}));
}

TEST_F(Workplace, AboutShowsTheVersion) {
    QCoreApplication::setApplicationVersion("3.1.53");
    frmAbout about("HFW ", nullptr);
    EXPECT_EQ(control<QLabel>(about, "lblVersion")->text(), "Version: HFW 3.1 (build: 53)");

    const QByteArray path = qgetenv("PATH");
    // With only the test's folder to search, no system information program is found. PATH belongs
    // to the whole process and has to be put back.
    qputenv("PATH", folder.path().toLocal8Bit());
    control<QPushButton>(about, "cmdSysInfo")->click();
    EXPECT_EQ(told, QStringList("System Information Is Unavailable At This Time"));
    qputenv("PATH", path);
}

TEST(WaitWindow, HandsOnTheFailureOfItsWork) {
    MsgSplash message("Compacting database");
    int done = 0;
    message.run([&] { ++done; });
    EXPECT_EQ(done, 1);
    // The exception must come out of run, or the caller would take the failed work for done.
    EXPECT_THROW(message.run([] { throw Error(ErrorNumber::DiskFull, "full"); }), Error);
    message.close();
    EXPECT_TRUE(message.isVisible()) << "it goes when the work is done";
}
