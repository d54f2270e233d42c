#include "domain/archive.h"
#include "operator.h"
#include "platform/forms/controls.h"
#include "platform/system/files.h"
#include "platform/system/wholefile.h"
#include "printqueue.h"
#include "reports/parameters/parameters.h"
#include "scheduler/core/files.h"
#include "scheduler/core/schedule.h"
#include "tests/startedprograms.h"
#include "tools/sample/records.h"

#include <gtest/gtest.h>
#include <QCheckBox>
#include <QLineEdit>
#include <QRegularExpression>
#include <QTreeWidget>

namespace {
/// What the sites have dispensed, in the forms in which the system has to tell it.
struct Dispensed {
    QStringList fuellings;  // "001 0017 23.456": site, number and quantity
    QString total;          // as a report has it: count, quantity and amount
};

/// A new data folder, the sample fleet's sites, a printer, and the programs as they ship. The console runs in
/// this process; scheduler, server and report runner run in their own.
class Day : public testing::Test {
protected:
    void backUpAndImportTheCards();
    void pollFromTheConsole();
    void letTheSchedulerWork();
    void archive();
    void exportFromTheConsole(const char *file);

    Dispensed dispensed(QDate first, QDate last, const QString &siteId = {}) const;
    QStringList column(const QString &database, const QString &sql) const;
    QStringList stored(const QString &database) const;
    QStringList exported(const char *file) const;
    QString printedTotal();
    QString printFromTheConsole(bool archived, QDate first, QDate last);
    QString inFolder(const QString &file) const { return folder.filePath(file); }

    const quint32 seed = qEnvironmentVariable("SEED", QString::number(time(nullptr))).toUInt();
    const testing::ScopedTrace trace{__FILE__, __LINE__, "SEED=" + std::to_string(seed)};
    const QDate lastDay = QDate::currentDate().addDays(-1), firstDay = lastDay.addDays(-30);
    const QDate lastPolled = lastDay.addDays(-5), lastArchived = lastDay.addDays(-10);
    const QTemporaryDir folder;
    const QString main = sample::makeDataFolder(folder.path());
    sample::Fleet fleet{seed};
    PrintQueue printer;
    const StartedProgram kelt{"Kelt"}, gantry{"Gantry"}, tallix{"Tallix"};
    std::optional<Operator> clerk;
};

void chooseNorthYard(QWidget &window) {
    control<DropDown>(window, "cboSite").select("001");
}

void Day::backUpAndImportTheCards() {
    clerk->choose("mnuUtilCBackup", {{"frmUtil", {"cmdStart"}, chooseNorthYard}, {"frmR410", {"cmdOK"}}});
    clerk->choose(
        "mnuFileImpR410Banks",
        {{"frmR410", {"cmdNext", "cmdFinish"}, [](QWidget &window) {
              control<QTreeWidget>(window, "lvwSites").topLevelItem(0)->setCheckState(0, Qt::Checked);
              control<QCheckBox>(window, "chkBanks").setChecked(true);
          }}});
    QStringList cards;
    for (const simsite::Card &card : fleet.stations[0].site.cards())
        cards += card.number + ' ' + "SDV"[card.type];
    ASSERT_EQ(column(main, "SELECT CardNumber || ' ' || CardType FROM Card"), cards);
}

void Day::pollFromTheConsole() {
    clerk->choose("mnuUtilPoll", {{"frmUtil", {"cmdStart"}, chooseNorthYard}, {"frmSummary", {"cmdClose"}}});
    EXPECT_EQ(stored(main), dispensed(firstDay, lastPolled, "001").fuellings);
}

/// A poll of all sites and their gauges, and after its success an export and a report.
void Day::letTheSchedulerWork() {
    using namespace scheduler;
    const Files files{withSeparator(folder.path()), "HFW.mdb"};
    QFile::copy(programFolder() + "ppstmplt.dat", files.SchedDBPath);
    Clock clock;
    Schedule schedule(files.SchedDBPath, clock);
    int previous = 0;
    const auto add = [&](TextEntry type, const QString &parameters, const QString &options) {
        KELTEvent event;
        event.Name = event.EventType = text(type);
        event.Parameters = parameters;
        event.Options = options;
        event.PollATG = !previous;
        event.MainDBPath = main;
        event.StartTime = clock.now().addSecs(50);
        event.LinkToPrevious = previous;
        event.OnlyAfterSuccess = true;
        previous = schedule.save(event);
    };
    const ReportParameters month{.print = true,
                                 .criteria = {"0*", "9*", parameterDate(firstDay), parameterDate(lastDay)}};
    add(Text::TypePollSite, text(Text::AllSites), "3");
    add(Text::TypeExport, "True;;;False;False;False;False;1;" + inFolder("night.csv"), {});
    add(Text::TypePrintReport, "Site Totals" + month.text(), "C,MPG");

    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    program.start(programFolder() + "Kelt", {"-hidden"});
    const auto results = [&] { return column(files.SchedDBPath, "SELECT LastResult FROM Events"); };
    await("the night's events", [&] {
        const QStringList now = results();
        return now.contains("Failed") || !now.contains("Unknown") || program.state() == QProcess::NotRunning;
    });
    program.terminate();
    await("the scheduler's end", [&] { return program.state() == QProcess::NotRunning; });
    EXPECT_EQ(program.exitCode(), 0);
    EXPECT_EQ(column(files.ErrLogPath, "SELECT Description FROM Errors"), QStringList());
    ASSERT_EQ(results(), QStringList(3, "Success"));
}

void Day::archive() {
    clerk->choose("mnuFileArchive", {{"frmArchive", {"cmdOK"}, [this](QWidget &window) {
                                          control<DateField>(window, "dtpArchive").setDate(lastArchived);
                                      }}});
}

void Day::exportFromTheConsole(const char *file) {
    const auto all = [](QWidget &window) { control<QCheckBox>(window, "chkAll").setChecked(true); };
    const auto save = [&](QWidget &window) {
        control<QLineEdit>(window, "fileNameEdit").setText(inFolder(file));
        QMetaObject::invokeMethod(&window, "accept", Qt::QueuedConnection);
    };
    clerk->choose("mnuFileExport",
                  {{"frmExport", {"cmdNext", "cmdNext", "cmdFinish"}, all}, {"QFileDialog", {}, save}});
}

Dispensed Day::dispensed(QDate first, QDate last, const QString &siteId) const {
    QStringList fuellings;
    qint64 thousandths = 0, cents = 0;
    for (const sample::Station &station : fleet.stations)
        for (const simsite::Fuelling &f : station.site.dispensed()) {
            if (f.moment.date() < first || f.moment.date() > last || !station.id.startsWith(siteId)) continue;
            fuellings += station.id + QString::asprintf(" %04d %.3f", f.number, f.quantity / 1e3);
            thousandths += f.quantity;
            cents += (qint64(f.quantity) * f.price + 5000) / 10000;
        }
    EXPECT_FALSE(fuellings.isEmpty());
    return {fuellings, QString::asprintf("%lld %.3f %.2f", fuellings.size(), thousandths / 1e3, cents / 1e2)};
}

QStringList Day::column(const QString &database, const QString &sql) const {
    QStringList values;
    for (const Row &row : Workspace().open(database).read(sql + " ORDER BY 1")) values += row[0].toString();
    return values;
}

QStringList Day::stored(const QString &database) const {
    return column(database, "SELECT format('%s %s %.3f', SiteID, TransNum, Qty) FROM Transactions");
}

QStringList Day::exported(const char *file) const {
    enum { TransNum = 4, SiteId = 6, Quantity = 9 };
    QStringList fuellings;
    for (const QString &line : fromAnsi(readWholeFile(inFolder(file))).remove('"').split("\r\n"))
        if (const QStringList fields = line.split(','); fields.value(TransNum).toInt() > 0)
            fuellings += fields[SiteId] + ' ' + fields[TransNum] + ' ' + fields[Quantity];
    fuellings.sort();
    return fuellings;
}

QString Day::printedTotal() {
    static const QRegularExpression total(R"(Grand total +(\S+) +(\S+) +\S+ +(\S+))");
    const QString printout = printer.nextPrintout();
    const QRegularExpressionMatch found = total.match(printout);
    return found.hasMatch() ? found.capturedTexts().mid(1).join(' ').remove(',') : printout;
}

QString Day::printFromTheConsole(bool archived, QDate first, QDate last) {
    clerk->chooseReport("mnuTallixSite", "Site Totals",
                        {"frmGUILink05", {"CmdOK"}, [&](QWidget &window) {
                             control<QCheckBox>(window, "chkArchive").setChecked(archived);
                             control<QCheckBox>(window, "chkForce").setChecked(true);
                             control<DateField>(window, "DTPicker1").setDate(first);
                             control<DateField>(window, "DTPicker2").setDate(last);
                         }});
    return printedTotal();
}
}  // namespace

TEST_F(Day, EveryFuellingStandsOnceInTheDatabaseTheExportAndThePrintedTotal) {
    Database db = Workspace().open(main);
    sample::writeSites(db, fleet);
    fleet.work(firstDay.startOfDay(), lastPolled.endOfDay());

    clerk.emplace();
    ASSERT_NO_FATAL_FAILURE(backUpAndImportTheCards());
    pollFromTheConsole();
    clerk.reset();
    await("the server's end", [&] { return gantry.processes().isEmpty(); });
    ASSERT_TRUE(tallix.processes().isEmpty());

    fleet.work(lastPolled.endOfDay(), lastDay.endOfDay());
    ASSERT_NO_FATAL_FAILURE(letTheSchedulerWork());
    const Dispensed all = dispensed(firstDay, lastDay);
    EXPECT_EQ(stored(main), all.fuellings);
    EXPECT_EQ(exported("night.csv"), all.fuellings);
    EXPECT_EQ(printedTotal(), all.total);
    for (const sample::Station &station : fleet.stations) {
        EXPECT_TRUE(station.site.unconfirmed().empty());
        EXPECT_EQ(db.value("SELECT count(*) FROM SiteTankDeliveries WHERE SiteID = ?", station.id).toInt(),
                  std::ssize(station.site.deliveries()));
        for (const simsite::Tank &tank : station.site.tanks())
            EXPECT_NEAR(db.value("SELECT total(InventoryGross) FROM SiteTankInventory WHERE SiteID = ?"
                                 " AND TankID = ?",
                                 station.id, QString::number(tank.number))
                            .toDouble(),
                        tank.volume, 0.01);
    }

    clerk.emplace();
    archive();
    const Dispensed old = dispensed(firstDay, lastArchived),
                    recent = dispensed(lastArchived.addDays(1), lastDay);
    EXPECT_EQ(stored(archivePath(main)), old.fuellings);
    EXPECT_EQ(stored(main), recent.fuellings);
    EXPECT_EQ(printFromTheConsole(true, firstDay, lastArchived), old.total);
    EXPECT_EQ(printFromTheConsole(false, firstDay, lastDay), recent.total);
    exportFromTheConsole("morning.csv");
    EXPECT_EQ(exported("morning.csv"), recent.fuellings);
    clerk.reset();
    EXPECT_EQ(column(inFolder("HFWErr.mdb"), "SELECT Description FROM Errors"), QStringList());
}
