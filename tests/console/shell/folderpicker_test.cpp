/*
 * Tries out the dialog for choosing a backup folder, and the function that finds the drive of a
 * path. The fixture makes a real folder tree, names its top as the folder of the database, and
 * collects each path the dialog signals in returned. Tests select or type a path, confirm it, and
 * then check the signal, the messages and whether the dialog is still open.
 */
#include "console/shell/folderpicker.h"
#include "console/shell/drives.h"
#include "console/shell/registry.h"
#include "platform/system/settings.h"
#include "texts/console/databases.h"
#include "texts/console/shell.h"
#include "workplace.h"

#include <QPushButton>
#include <QTest>
#include <QTreeWidget>

using namespace console;

namespace {
class FolderPicker : public Workplace {
protected:
    FolderPicker() {
        QDir(folder.path()).mkpath("backup/May");
        registry.AssignTheDBPath = folder.path();
    }

    // Replaces and destroys the previous dialog, while returned keeps growing, so one test can
    // open several and compare all results at the end.
    frmDirectory &open(const QString &start) {
        picker = std::make_unique<frmDirectory>(start, registry, nullptr);
        QObject::connect(picker.get(), &frmDirectory::ReturnTheSelectedPath,
                         [this](const QString &folder) { returned += folder; });
        picker->show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(picker.get()));
        return *picker;
    }
    void type(const QString &path) { control<QLineEdit>(*picker, "txtSelected")->setText(path); }
    QString shown() { return control<QLineEdit>(*picker, "txtSelected")->text(); }
    void confirm() { control<QPushButton>(*picker, "cmdOK")->click(); }

    RegistryInfo registry;
    std::unique_ptr<frmDirectory> picker;
    QStringList returned;
};
}  // namespace

TEST_F(FolderPicker, ReturnsAFolderOfTheList) {
    auto *folders = control<QTreeWidget>(open(folder.path() + "/backup/"), "dirList");
    // The slash at the end of the start path is dropped in the field, but the returned path has
    // one again.
    EXPECT_EQ(shown(), folder.path() + "/backup");
    folders->setCurrentItem(folders->currentItem()->child(0));
    EXPECT_EQ(shown(), folder.path() + "/backup/May");
    // Sent by hand, as a double click would do; May has to stay the current item.
    emit folders->itemActivated(folders->currentItem(), 0);
    EXPECT_EQ(folders->currentItem()->text(0), "May");
    confirm();
    EXPECT_EQ(returned, QStringList(folder.path() + "/backup/May/"));
    EXPECT_FALSE(picker->isVisible());
}

TEST_F(FolderPicker, MakesATypedFolderWhenAsked) {
    open(folder.path() + "/backup");
    const QString typed = folder.path() + "/backup/June/first";
    type(typed);
    // No leaves the dialog open and creates nothing. The Yes below makes both missing levels, June
    // and first.
    answers = {QMessageBox::No};
    confirm();
    EXPECT_TRUE(picker->isVisible());
    EXPECT_FALSE(QDir(typed).exists());
    answers = {QMessageBox::Yes};
    confirm();
    EXPECT_TRUE(QDir(typed).exists());
    EXPECT_EQ(returned, QStringList(typed + '/'));
}

TEST_F(FolderPicker, TakesWhatIsTypedFromTheHomeFolderAndRefusesTheRoot) {
    // Reads HOME before the next line changes it and puts it back on leaving the test, since the
    // variable belongs to the whole process.
    const QScopeGuard restore([home = qgetenv("HOME")] { qputenv("HOME", home); });
    qputenv("HOME", folder.path().toUtf8());
    for (const char *typed : {"~/backup", "backup", "/"}) {
        open("");
        type(typed);
        confirm();
    }
    // The first two spellings lead to the same folder, hence two equal entries; the root adds only
    // a message.
    EXPECT_EQ(returned, QStringList(2, folder.path() + "/backup/"));
    EXPECT_EQ(told, QStringList(text(Text::NoPlaceForBackups)));
}

TEST_F(FolderPicker, RefusesTheFolderOfTheDatabase) {
    open(folder.path());
    confirm();
    EXPECT_EQ(told, QStringList(text(Text::SameDirectoryAsDatabase)));
    EXPECT_TRUE(picker->isVisible());
    QTest::keyClick(picker.get(), Qt::Key_Escape);
    EXPECT_FALSE(picker->isVisible());
    EXPECT_EQ(returned, QStringList());
}

TEST_F(FolderPicker, FallsBackWhenAFolderCantBeOpened) {
    open("/media/ann/BACKUP/halcyon");
    // The folder can't be opened, so the message names its drive and the dialog shows the settings
    // folder instead.
    EXPECT_TRUE(told.value(0).endsWith("Please insert disk in drive /media/ann/BACKUP"));
    EXPECT_EQ(shown() + '/', Settings::folder());
    open("");
    EXPECT_EQ(shown(), Settings::folder() + "backup");
}

TEST(Drives, AreFoundByTheirLongestPath) {
    const QStringList drives = {"/", "/media/ann/BACKUP", "/media"};
    EXPECT_EQ(driveOf("/media/ann/BACKUP/halcyon", drives), "/media/ann/BACKUP");
    // BACKUP2 begins with the same letters as BACKUP but doesn't lie below it, so only whole
    // folder names may count. That leaves /media, which is longer than the root.
    EXPECT_EQ(driveOf("/media/ann/BACKUP2", drives), "/media");
    EXPECT_EQ(driveOf("/srv", drives), "/");
}
