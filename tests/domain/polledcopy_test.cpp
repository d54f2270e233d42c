/*
 * Checks that polled files have copies in the backup folder that stay with them through renaming,
 * later polls and removal. The method poll() plays one poll, and copies() joins the contents of
 * the copies into one text, each followed by a space. The fixture gives each test a fresh root and
 * sets the backup folder in the settings, which the destructor takes out again.
 */
#include "domain/polledcopy.h"
#include "domain/settingskeys.h"
#include "platform/system/error.h"
#include "platform/system/settings.h"
#include "platform/system/wholefile.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

namespace {
struct PolledCopies : testing::Test {
    PolledCopies() {
        for (const char *folder : {"data", "other/data", "backup"}) QDir(root.path()).mkpath(folder);
        settings.set(SettingName::BackupFolder, at("backup"));
    }
    ~PolledCopies() override { settings.remove(SettingName::BackupFolder); }

    QString at(const QString &name) const { return root.filePath(name); }
    void poll(const QString &file, const QByteArray &content) const {
        // Made before the content is replaced and renewed after it, so the copy belongs to the
        // file as it was found and gets the new content.
        const PolledCopy copy(at(file));
        replaceWholeFile(at(file), content);
        copy.renew();
    }
    /// The contents of all copies, the oldest first.
    QByteArray copies(const QString &kind = "*") const {
        QByteArray contents;
        const QDir backup(at("backup"));
        // Both listings are sorted by name, so the order by age rests on the names of the copies.
        for (const QString &folder : backup.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
            for (const QFileInfo &file : QDir(backup.filePath(folder)).entryInfoList({kind}, QDir::Files))
                contents += readWholeFile(file.filePath()) + ' ';
        return contents;
    }

    const QTemporaryDir root;
    Settings settings{SettingsKey::Database};
};
}  // namespace

TEST_F(PolledCopies, GoWithTheirFileWhateverItsNameIs) {
    poll("data/r410.trn", "1");
    // A further poll into the same file replaces its copy: "12 " and not "1 12 ".
    poll("data/r410.trn", "12");
    EXPECT_EQ(copies(), "12 ");
    // The renamed file keeps its copy "12", and the new file under the old name gets one of its
    // own.
    QFile::rename(at("data/r410.trn"), at("data/r410.001"));
    poll("data/r410.trn", "3");
    poll("data/Gauge.dat", "g");
    // The same file name in another folder must not share the copy.
    poll("other/data/r410.trn", "other");
    EXPECT_EQ(copies("Gauge*"), "g ");
    EXPECT_EQ(copies("r410*"), "12 3 other ");

    QFile::rename(at("data/r410.001"), at("data/r410.002"));
    // Made while the file still exists, because remove() has to find the copy after the file is
    // gone.
    const PolledCopy copy(at("data/r410.002"));
    QFile::remove(at("data/r410.002"));
    copy.remove();
    EXPECT_EQ(copies("r410*"), "3 other ");
}

TEST_F(PolledCopies, AreCompletedOnceThereIsABackupFolder) {
    // Without a backup folder the two polls leave no copies. The later call has to find both
    // files, the renamed one included, but not r410.txt, which no poll wrote.
    settings.remove(SettingName::BackupFolder);
    poll("data/r410.trn", "1");
    QFile::rename(at("data/r410.trn"), at("data/r410.012"));
    poll("data/r410.trn", "2");
    replaceWholeFile(at("data/r410.txt"), "not polled");
    settings.set(SettingName::BackupFolder, at("backup"));
    copyPolledFiles(at("data"));
    QFile putBack(at("data/r410.trn"));
    ASSERT_TRUE(putBack.open(QFile::ReadWrite));
    // A file time of tomorrow must not lead to another copy when the folder is gone through again.
    putBack.setFileTime(QDateTime::currentDateTime().addDays(1), QFile::FileModificationTime);
    copyPolledFiles(at("data"));
    EXPECT_EQ(copies(), "1 2 ");
}

TEST_F(PolledCopies, WaitForTheNextBackupWhereTheirFolderHangs) {
    // This script stands first in PATH and hangs for a minute. With exec the sleep takes over the
    // shell's process, so ending that process leaves nothing behind.
    replaceWholeFile(at("test"), "#!/bin/sh\nexec sleep 60\n");  // in place of the program that touches it
    QFile::setPermissions(at("test"), QFile::ReadOwner | QFile::ExeOwner);
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", QFile::encodeName(root.path()) + ':' + path);
    EXPECT_THROW(poll("data/r410.trn", "1"), Error);
    // Restored before copyPolledFiles, which would otherwise meet the hanging program too. The
    // polled file itself is in place by now, as its copy "1 " then shows.
    qputenv("PATH", path);
    EXPECT_EQ(copies(), "");
    copyPolledFiles(at("data"));
    EXPECT_EQ(copies(), "1 ");
}
