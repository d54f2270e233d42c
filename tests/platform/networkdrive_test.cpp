#include "platform/database/maintenance.h"
#include "platform/system/wholefile.h"
#include "scratch.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/vfs.h>
#include <QDir>

/// What the disk of the tests is. The functions stand in for the system's, also where Qt calls them.
static enum { Disk, Share, BrokenShare } drive;

extern "C" int statfs(const char *path, struct statfs *info) noexcept {
    info->f_type = drive == Disk ? TMPFS_MAGIC : SMB2_SUPER_MAGIC;
    return access(path, F_OK);
}

/// The server refuses to replace a file that is open, as all are here, and deletes it all the same.
extern "C" int rename(const char *from, const char *to) noexcept {
    if (drive == Disk || (unlink(to) != 0 && drive == Share)) return renameat(AT_FDCWD, from, AT_FDCWD, to);
    errno = EACCES;
    return -1;
}

TEST(NetworkDrive, KeepsAFileUntilTheNewOneHasTakenItsPlace) {
    const Scratch scratch;
    const QString database = scratch.database("HFW.mdb", "CREATE TABLE Tank (Name)");
    const QString file = scratch.file("fuel.csv", "old");
    scratch.file("HFW.mdb.old", "somebody's own copy");
    const auto unplug = qScopeGuard([] { drive = Disk; });

    drive = Share;
    EXPECT_EQ(errorOf([&] { compactDatabase(database); }), 0);
    EXPECT_EQ(errorOf([&] { replaceWholeFile(file, "new"); }), 0);
    drive = BrokenShare;
    EXPECT_NE(errorOf([&] { compactDatabase(database); }), 0);
    EXPECT_EQ(errorOf([&] { checkDatabase(database); }), 0);
    EXPECT_EQ(readWholeFile(file), "new");
    EXPECT_EQ(QDir(scratch.path("")).entryList(QDir::Files),
              QStringList({"fuel.csv", "HFW.mdb", "HFW.mdb.old"}));
}
