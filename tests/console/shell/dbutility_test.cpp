#include "console/shell/dbutility.h"
#include "console/shell/systemsettings.h"
#include "fakes.h"
#include "texts/console/shell.h"
#include "workplace.h"

#include <QFileInfo>

using namespace console;

namespace {
class Maintenance : public Workplace {
protected:
    Maintenance() {
        database().execute("INSERT INTO Site (SiteID, Name) VALUES ('001', 'North Yard')");
        registry.AssignBackupPath = backup;
        registry.AssignLastTimeBackup = yesterday;
    }

    /// The name of the site in a database, or nothing where there is none.
    static QString siteIn(const QString &path) {
        return fileExists(path)
                   ? Workspace().open(path).value("SELECT Name FROM Site WHERE SiteID = '001'").toString()
                   : QString();
    }
    void addSchedulerDatabase() { compactDatabase(programFolder() + "ppstmplt.dat", gDBFolder + "KELT.MDB"); }

    const QDate yesterday = QDate::currentDate().addDays(-1);
    const QString backup = folder.path() + "/backup/new/";
    RegistryInfo registry;
};
}  // namespace

TEST_F(Maintenance, BacksUpAllDatabases) {
    addSchedulerDatabase();
    copyDatabase(gDBPath, gDBFolder + "Arch Of HFW.mdb");
    answers = {QMessageBox::Yes};
    HFWBackupDB(registry);
    EXPECT_EQ(told, QStringList(text(Text::CreateBackupDirectory))) << "the folder had to be made";
    EXPECT_EQ(siteIn(backup + "HFW.mdb"), "North Yard");
    EXPECT_EQ(siteIn(backup + "Arch Of HFW.mdb"), "North Yard");
    EXPECT_TRUE(fileExists(backup + "KELT.mdb"));
    EXPECT_EQ(registry.AssignLastTimeBackup, QDate::currentDate());
}

TEST_F(Maintenance, BacksUpNothingWithoutTheOperatorsWill) {
    const struct {
        QString folder;
        QStringList told;
    } cases[] = {
        {"", {text(Text::NoBackupDirectory) + "\n\n" + text(Text::NotBackedUp)}},
        {"\\", {text(Text::NoBackupDirectory) + "\n\n" + text(Text::NotBackedUp)}},
        {backup, {text(Text::CreateBackupDirectory), text(Text::NotBackedUp)}},
    };
    for (const auto &[folder, expected] : cases) {
        registry.AssignBackupPath = folder;
        answers = {QMessageBox::No};
        told.clear();
        HFWBackupDB(registry);
        EXPECT_EQ(told, expected);
    }
    EXPECT_FALSE(QFileInfo::exists(backup));

    QDir().mkpath(backup);
    registry.AssignBackupPath = backup;
    compactDatabase(programFolder() + "hfwtmplt.dat", backup + "HFW.mdb");
    registry.AssignReqPrompt = true;
    answers = {QMessageBox::Cancel};
    told.clear();
    HFWBackupDB(registry);
    EXPECT_EQ(told, QStringList(text(Text::BackupQuestion)));
    EXPECT_EQ(siteIn(backup + "HFW.mdb"), "");
    EXPECT_EQ(registry.AssignLastTimeBackup, yesterday);
}

TEST_F(Maintenance, AFailedBackupKeepsTheLastGoodOne) {
    QDir().mkpath(backup);
    HFWBackupDB(registry);
    EXPECT_TRUE(told.value(0).contains(text(Text::NoSchedulerDatabase))) << "there is no scheduler database";
    EXPECT_EQ(logged, QStringList("HFWBackupDB"));
    EXPECT_FALSE(fileExists(backup + "KELT.mdb"));

    gWorkspace.reset();
    QFile database(gDBPath);
    ASSERT_TRUE(database.open(QFile::WriteOnly));
    database.write(QByteArray(5000, 'x'));
    database.close();
    logged.clear();
    registry.AssignLastTimeBackup = yesterday;
    HFWBackupDB(registry);
    EXPECT_EQ(logged.size(), 2);
    EXPECT_EQ(registry.AssignLastTimeBackup, yesterday) << "the backup stays due";
    EXPECT_EQ(siteIn(backup + "HFW.mdb"), "North Yard");
}

TEST_F(Maintenance, BacksUpAtTheEndOfTheConsoleWhenItIsDue) {
    QDir().mkpath(backup);
    registry.AssignBkpFrequency = 1;
    frmMain(fakeModules(), registry).close();
    EXPECT_EQ(siteIn(backup + "HFW.mdb"), "North Yard");
    EXPECT_EQ(RegistryInfo::load().AssignLastTimeBackup, QDate::currentDate());
}

TEST_F(Maintenance, CompactsAndRepairsUnlessAnotherProgramHasTheDatabaseOpen) {
    QStringList asked;
    Modules modules = fakeModules();
    modules.recordEditor = [&](frmMain &) {
        auto editor = std::make_unique<FakeEditor>(asked);
        editor->rows.open(database().edit("Site"));
        return editor;
    };
    frmMain main(modules, registry);
    auto *window = new Form("frmSiteGaugeData", "Tank Gauge Data");  // goes some time after it has closed
    window->setAttribute(Qt::WA_DeleteOnClose);
    (new DataSource(window))->open(database().edit("Site"));
    window->show();
    database().execute("UPDATE Site SET Memo = ?", QString(1000000, 'x'));
    database().execute("UPDATE Site SET Memo = NULL");
    const auto unused = [] { return Workspace().open(gDBPath).value("PRAGMA freelist_count").toInt(); };
    EXPECT_GT(unused(), 100);

    {
        Workspace other;
        const Database open = other.open(gDBPath);
        HFWCompactDB(main);
        HFWRepairDB(main);
        EXPECT_EQ(logged, QStringList({"DBUtility/HFWCompactDB", "DBUtility/HFWRepairDB"}));
        EXPECT_TRUE(told.value(0).contains("is open in another program")) << told.value(0).toStdString();
    }
    logged.clear();
    HFWRepairDB(main);
    HFWCompactDB(main);
    EXPECT_EQ(logged, QStringList());
    EXPECT_EQ(unused(), 0);
    EXPECT_EQ(siteIn(gDBPath), "North Yard");
}
