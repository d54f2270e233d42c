/*
 * Takes two simulated fuel sites through several weeks and checks that each fuelling turns up
 * exactly once wherever the system tells of it. The fleet dispenses for a span of days, the
 * helpers of Day then work the windows of the console and the scheduler, and dispensed derives
 * from the simulated sites what the databases, the export and the printed total must show. The
 * stages build on each other: site set-up, first poll, a scheduled night, archiving, a repeated
 * import and a last poll. Expected and found fuellings are written as the same text in the same
 * order, so whole lists can be compared.
 */
#include "domain/archive.h"
#include "operator.h"
#include "platform/system/files.h"
#include "platform/system/wholefile.h"
#include "printqueue.h"
#include "scheduler/windows/databases.h"
#include "scheduler/windows/eventlist.h"
#include "tests/startedprograms.h"
#include "tools/sample/fleet.h"

#include <gtest/gtest.h>
#include <QRegularExpression>

namespace {
/// What the sites have dispensed, in the forms in which the system has to tell it.
struct Dispensed {
    QStringList fuellings;  // "001 0017 23.456 0010": site, number, quantity and account
    QString total;          // as a report has it: count, quantity and amount
};

/// Neither midnight nor a change of the clocks may fall into the test: at those hours it moves east.
QDate todayInAQuietZone() {
    if (const int hour = QTime::currentTime().hour(); hour >= 23 || hour < 3) {
        // Set in the environment, so that the programs started later inherit the zone and agree
        // with this process about the date.
        qputenv("TZ", "America/Halifax");
        tzset();
    }
    // Read only after the zone has been settled, since the change can turn the date.
    return QDate::currentDate();
}

/// A new data folder, the sample fleet's two R410s, a printer, and the programs as they ship. The console and
/// the scheduler's editor run in this process; scheduler, server and report runner run in their own. All is
/// done through the windows: the databases are only read.
class Day : public testing::Test {
protected:
    void SetUp() override;

    void setUpSite(const sample::Station &station);
    void fetchTheCards();
    void poll(const sample::Station &station);
    void planTheNight();
    void letTheSchedulerWork();
    void archive();
    void importAgain(const char *keptFile);
    void exportFromTheConsole(const char *file);
    QString printFromTheConsole(bool archived, QDate first, QDate last);
    Window::Steps exportWizard(const char *file) const;

    Dispensed dispensed(QDate first, QDate last, const QString &siteId = {}) const;
    QStringList column(const QString &database, const QString &sql) const;
    QStringList stored(const QString &database) const;
    QStringList exported(const char *file) const;
    QString printedTotal();
    void checkTheTanks() const;
    QString inFolder(const QString &file) const { return folder.filePath(file); }

    // Taken from the clock unless SEED is given, so runs differ but one can be repeated.
    const quint32 seed = qEnvironmentVariable("SEED", QString::number(time(nullptr))).toUInt();
    // Adds the seed to the message of each failure in the test, which is what a repetition needs.
    const testing::ScopedTrace trace{__FILE__, __LINE__, "SEED=" + std::to_string(seed)};
    // The first date to be set, and the others are counted from it; the call also settles the time
    // zone before any of them is used.
    const QDate yesterday = todayInAQuietZone().addDays(-1);
    // The members depend on their order of declaration. With today 6/30/2024, yesterday is 6/29,
    // lastOfNight 6/26, firstDay 5/27, lastPolled 6/21 and lastArchived 6/16. The archive thus
    // ends within the span of the first poll, and days are left for the night and for the last
    // poll.
    const QDate lastOfNight = yesterday.addDays(-3), firstDay = lastOfNight.addDays(-30);
    const QDate lastPolled = lastOfNight.addDays(-5), lastArchived = lastOfNight.addDays(-10);
    // Must stand before main, which is built from its path.
    const QTemporaryDir folder;
    const QString main = inFolder("HFW.mdb");
    sample::Fleet fleet{seed};
    // References into fleet, which therefore has to be declared first and must not lose or move
    // its stations.
    const sample::Station &northYard = fleet.stations[0], &harbor = fleet.stations[1];
    // dispensed walks the stations in this order while the databases are read sorted, so the site
    // numbers must ascend here.
    const std::vector<std::reference_wrapper<const sample::Station>> stations = {northYard, harbor};
    PrintQueue printer;
    const StartedProgram kelt{"Kelt"}, gantry{"Gantry"}, tallix{"Tallix"};
    // Empty until the test opens it. Resetting it closes the console in the middle of the test, as
    // the night needs.
    std::optional<Console> console;
};

// Copies both strings into the step, because it runs long after this call, when the named window
// appears.
Window::Step pressIn(const QString &window, const QString &button) {
    return {window, [=](Window shown) { shown.press(button); }};
}

void Day::SetUp() {
    // Comes before newfolder is started, so that it and the later programs inherit the same
    // settings file.
    qputenv("HALCYON_SETTINGS", QFile::encodeName(inFolder("settings.ini")));
    // A failure here is fatal, and the test body is then not run.
    ASSERT_EQ(QProcess::execute(programFolder() + "newfolder", {folder.path()}), 0);
}

// ---- What the operator does ----

void Day::setUpSite(const sample::Station &station) {
    // This and the three lambdas below are handed to the button that opens their form. They run
    // during that press, so capturing by reference is enough.
    const auto connection = [&](Window form) {
        form.type("txtLogInName", station.setup.passwords[0]);
        form.type("txtPhone", station.phone);
        form.press("cmdOK");
    };
    const auto tanks = [&](Window form) {
        // Each round ends with CmdApply, which leaves the form open for the next tank; cmdCancel
        // afterwards only closes it.
        for (const simsite::Tank &tank : station.setup.tanks) {
            form.press("cmdNew");
            form.pick("cboTankId", QString::number(tank.number));
            form.pick("cboProdId", tank.product == sample::Diesel ? "Diesel No. 2" : "Regular Unleaded");
            form.press("CmdApply");
        }
        form.press("cmdCancel");
    };
    const auto pumps = [&](Window form) {
        for (const simsite::Pump &pump : station.setup.pumps) {
            form.press("pbAdd");
            form.pick("cmbPumps", sample::padded(pump.number, 2));
            // The hose refers to a tank by number, which is why the tanks are entered before the
            // pumps.
            form.pick("cmbHoses0", "Tank " + QString::number(pump.tank));
            form.press("pbSave");
        }
        form.press("pbCancel");
    };
    const auto gauge = [&](Window form) {
        form.pick("CboGType", "TLS-350 Compatible");
        form.tick("radioCM1");
        form.type("txtGPhone", station.gaugePhone);
        for (const auto &[list, entry] : {std::pair("CboPort", "COM1"),
                                          {"CboBaud", "9600"},
                                          {"CboLength", "8"},
                                          {"CboStop", "1"},
                                          {"CboParity", "None"}})
            form.pick(list, entry);
        form.press("cmdOK");
    };

    const Window editor = console->editor();
    editor.turnTo("Sites");
    editor.press("SiteCmdAdd");
    // Typed without leading zeros, while the lists and the database are later searched with
    // station.id, as in 001.
    editor.type("SiteTxtId", QString::number(station.depot.id));
    editor.type("SiteTxtName", station.depot.name);
    editor.press("SiteCmdAdd");  // which reads "Save" now
    editor.press("SiteCmdComInfo", {{"frmSiteCom", connection}});
    editor.press("SiteCmdProdTank", {{"frmTanks", tanks}});
    editor.press("SiteCmdPumps", {{"frmPumpConfiguration", pumps}});
    editor.press("SiteCmdGauge", {{"frmGauge", gauge}});
}

// The step keeps a reference to the station, so the station has to outlive it; a temporary would
// not do.
Window::Step startOn(const sample::Station &station) {
    return {"frmUtil", [&](Window form) {
                form.pick("cboSite", station.id);
                form.press("cmdStart");
            }};
}

void Day::fetchTheCards() {
    // Only the northern site is ticked, because only its memory banks have been fetched by the
    // time the import runs.
    const auto allBanks = [&](Window wizard) {
        wizard.tickRow("lvwSites", northYard.id);
        wizard.tick("chkBanks");
        wizard.press("cmdNext");
        wizard.press("cmdFinish");
    };
    // The backup brings the banks from the site, and the import after it reads the cards out of
    // them.
    console->menus().choose("mnuUtilCBackup", {startOn(northYard), pressIn("frmR410", "cmdOK")});
    console->menus().choose("mnuFileImpR410Banks", {{"frmR410", allBanks}});

    QStringList cards;
    // The type serves as an index into "SDV": 0 is S, 1 is D, 2 is V. Card 0017 of type 2 on
    // account 10 gives "0017 V0010"; account 0 means none, and nothing is added.
    for (const simsite::Card &card : northYard.site.cards())
        cards += card.number + ' ' + "SDV"[card.type] + (card.account ? sample::padded(card.account, 4) : "");
    // A fatal failure leaves only this helper, so the caller wraps it in ASSERT_NO_FATAL_FAILURE
    // to stop the test too.
    ASSERT_EQ(column(main, "SELECT format('%s %s%s', CardNumber, CardType, AcctNum) FROM Card"), cards);
}

void Day::poll(const sample::Station &station) {
    console->menus().choose("mnuUtilPoll", {startOn(station), pressIn("frmSummary", "cmdClose")});
}

/// A daily poll of all sites and their gauges, and after its success an export and a report.
void Day::planTheNight() {
    const auto poll = [](Window event) {
        event.type("txtName", "Poll");
        event.tick("chkAllSites");
        event.tick("chkPollTankGauge");
        event.turnTo("Frequency");
        event.tick("optRegular");
        event.pick("cboFreq", "Days");
        event.press("cmdOK");
    };
    // Presses OK at the end, so it has to be the last thing done to an event. The predecessor is
    // picked by name and must already be in the list.
    const auto link = [](Window event, const QString &predecessor) {
        event.turnTo("Frequency");
        event.tick("optLink");
        event.pick("cboNames", predecessor);
        event.tick("chkOnlyAfterSuccess");
        event.press("cmdOK");
    };
    const auto exportAll = [&](Window event) {
        event.type("txtName", "Export");
        event.pick("cboTypes", "Export Transactions");
        event.press("cmdExportWizard", exportWizard("night.csv"));
        link(event, "Poll");
    };
    const auto period = [&](Window criteria) {
        criteria.type("DTPicker1", firstDay);
        criteria.type("DTPicker2", lastOfNight);
        criteria.press("CmdOK");
    };
    const auto report = [&](Window event) {
        event.type("txtName", "Report");
        event.pick("cboTypes", "Print Report");
        event.clickRow("lvwPredefined", "Site Totals");
        event.press("cmdParameters", {{"frmGUILink05", period}});
        event.tick("chkMPGCalc");
        // The report waits for the export and the export for the poll, so one start time sets off
        // all three in turn.
        link(event, "Export");
    };
    QDateTime start;
    const auto soon = [&](Window event) {
        // The next full minute that leaves time to save: 70 seconds are added and the seconds cut
        // off. At 21:04:20 this gives 21:05:00, at 21:04:55 it gives 21:06:00, so the start lies
        // 11 to 70 seconds ahead.
        start = QDateTime::fromSecsSinceEpoch((QDateTime::currentSecsSinceEpoch() + 70) / 60 * 60);
        event.turnTo("Frequency");
        event.type("dtpStartingAtDate", start.date());
        event.type("dtpStartingAtTime", start.time());
        event.press("cmdOK");
    };

    // Answers the message boxes for as long as it lives, so it is created before the first window
    // opens.
    const MessageAnswers answers = agreeing();
    const scheduler::Files files = scheduler::prepareDatabases().value();
    scheduler::Clock clock;
    scheduler::Schedule schedule(files.SchedDBPath, clock);
    QWidget frame;
    scheduler::EventList list(schedule, files);
    list.setObjectName("events");
    // The list lives on the stack and is declared after its parent. It is destroyed first and
    // leaves the frame, which would otherwise try to delete it.
    list.setParent(&frame);
    frame.show();

    const Window events(frame);
    // The keys are sent to the frame and reach the list only while it has the focus.
    list.setFocus();
    events.hit(Qt::Key_Insert, {{"frmEvent", poll}});
    events.hit(Qt::Key_Insert, {{"frmEvent", exportAll}});
    events.hit(Qt::Key_Insert, {{"frmEvent", report}});
    // The poll gets its start last, when the events that hang on it exist. If saving took until
    // after the start, the event is opened again with a new time.
    do {
        events.clickRow("events", "Poll");
        events.hit(Qt::Key_Return, {{"frmEvent", soon}});
    } while (start <= QDateTime::currentDateTime());  // a time that has passed means tomorrow
}

void Day::letTheSchedulerWork() {
    QProcess program;
    // Lets the scheduler's output appear among that of the test.
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    program.start(programFolder() + "Kelt", {"-hidden"});
    const auto results = [&] { return column(inFolder("KELT.mdb"), "SELECT LastResult FROM Events"); };
    // Ends when a result is "Failed", when none is "Unknown" any more, or when the program has
    // gone. A failed event would leave its successors at "Unknown", and waiting for them would be
    // in vain.
    await("the night's events", [&] {
        const QStringList now = results();
        return now.contains("Failed") || !now.contains("Unknown") || program.state() == QProcess::NotRunning;
    });
    program.terminate();
    await("the scheduler's end", [&] { return program.state() == QProcess::NotRunning; });
    // The scheduler is expected to take the request to terminate as an orderly end, with exit code
    // 0.
    EXPECT_EQ(program.exitCode(), 0);
    EXPECT_EQ(column(inFolder("KELTerr.mdb"), "SELECT Description FROM Errors"), QStringList());
    // Comes last and is fatal, since the checks of the night's data make no sense without three
    // successes; the errors are reported before it.
    ASSERT_EQ(results(), QStringList(3, "Success"));
}

void Day::archive() {
    const auto through = [this](Window form) {
        form.type("dtpArchive", lastArchived);
        form.press("cmdOK");
    };
    console->menus().choose("mnuFileArchive", {{"frmArchive", through}});
}

void Day::importAgain(const char *keptFile) {
    // QFile::copy does not overwrite, so this also demands that the earlier import has left no
    // r410.trn behind.
    ASSERT_TRUE(QFile::copy(inFolder(keptFile), inFolder("r410.trn")));
    console->menus().choose("mnuUtilImpPoll", {pressIn("frmSummary", "cmdClose")});
}

Window::Steps Day::exportWizard(const char *file) const {
    // The steps are returned and run only later, from the console or from the scheduler's event
    // form. Everything they need is therefore copied, and the path is worked out now.
    const auto saveAs = [path = inFolder(file)](Window dialog) {
        dialog.type("fileNameEdit", path);
        dialog.hit(Qt::Key_Return);
    };
    const auto everything = [=](Window wizard) {
        wizard.tick("chkAll");
        wizard.press("cmdNext");
        wizard.tick("optMarkFleet1");  // "No"
        wizard.press("cmdNext");
        wizard.press("cmdFinish", {{"QFileDialog", saveAs}});
    };
    return {{"frmExport", everything}};
}

void Day::exportFromTheConsole(const char *file) {
    console->menus().choose("mnuFileExport", exportWizard(file));
}

QString Day::printFromTheConsole(bool archived, QDate first, QDate last) {
    const auto period = [&](Window criteria) {
        // Set before the dates, because the choice of the archive can limit which dates are
        // accepted.
        criteria.tick("chkArchive", archived);
        criteria.tick("chkForce");
        criteria.type("DTPicker1", first);
        criteria.type("DTPicker2", last);
        criteria.press("CmdOK");
    };
    console->menus().choose("mnuTallixSite", "Site Totals", {{"frmGUILink05", period}});
    // The menu command has only started the report; its total is taken from the next printout.
    return printedTotal();
}

// ---- What comes of it ----

Dispensed Day::dispensed(QDate first, QDate last, const QString &siteId) const {
    QStringList fuellings;
    // Summed in whole thousandths and whole cents, so no rounding error of floating point can
    // build up over the weeks.
    qint64 thousandths = 0, cents = 0;
    for (const sample::Station &station : stations)
        for (const simsite::Fuelling &f : station.site.dispensed()) {
            // Both days are included. An empty siteId is a prefix of each id and lets both
            // stations through.
            if (f.moment.date() < first || f.moment.date() > last || !station.id.startsWith(siteId)) continue;
            // The space after the quantity stays even without an account, as it does in stored and
            // exported.
            fuellings += station.id + QString::asprintf(" %04d %.3f ", f.number, f.quantity / 1e3) +
                         (f.account ? sample::padded(f.account, 4) : QString());
            thousandths += f.quantity;
            // Rounds each fuelling to a cent before adding, which can differ from rounding the
            // sum. The price is in tenths of a cent: 23.456 at 1.459 is 23456 * 1459 = 34222304,
            // plus 5000 and divided by 10000 gives 3422 cents. The cast comes before the
            // multiplication, to keep the product in 64 bits.
            cents += (qint64(f.quantity) * f.price + 5000) / 10000;
        }
    // Two empty lists would be equal, and a comparison with them would prove nothing.
    EXPECT_FALSE(fuellings.isEmpty());
    return {fuellings, QString::asprintf("%lld %.3f %.2f", fuellings.size(), thousandths / 1e3, cents / 1e2)};
}

QStringList Day::column(const QString &database, const QString &sql) const {
    QStringList values;
    // The order is appended here, so the query passed in must not bring its own. Only the first
    // column is returned, and the database is opened anew for each reading.
    for (const Row &row : Workspace().open(database).read(sql + " ORDER BY 1")) values += row[0].toString();
    return values;
}

QStringList Day::stored(const QString &database) const {
    return column(database,
                  "SELECT format('%s %s %.3f %s', SiteID, TransNum, Qty, AcctNum) FROM Transactions");
}

QStringList Day::exported(const char *file) const {
    // Positions of the fields in a line of the export, counted from 0.
    enum { TransNum = 4, SiteId = 6, Quantity = 9, Account = 13 };
    QStringList fuellings;
    // Quotes are removed before the line is cut at its commas, so a comma inside an earlier field
    // would shift the positions. A heading or an empty line has no positive number in the fourth
    // place, counted from 0, and is passed over; value gives an empty string where a line is too
    // short.
    for (const QString &line : fromAnsi(readWholeFile(inFolder(file))).remove('"').split("\r\n"))
        if (const QStringList fields = line.split(','); fields.value(TransNum).toInt() > 0)
            fuellings += fields[SiteId] + ' ' + fields[TransNum] + ' ' + fields[Quantity] + ' ' +
                         fields[Account].trimmed();
    // Brings the lines into the order of dispensed, whatever order the export wrote them in.
    fuellings.sort();
    return fuellings;
}

QString Day::printedTotal() {
    // Captures count, quantity and amount, and skips the column between the last two.
    static const QRegularExpression total(R"(Grand total +(\S+) +(\S+) +\S+ +(\S+))");
    const QString printout = printer.nextPrintout();
    const QRegularExpressionMatch found = total.match(printout);
    // Drops the whole match, then the thousands separators: "1,234", "25,678.900" and "40,000.12"
    // become "1234 25678.900 40000.12". Without a match the entire printout is returned, so that
    // the failed comparison shows it.
    return found.hasMatch() ? found.capturedTexts().mid(1).join(' ').remove(',') : printout;
}

void Day::checkTheTanks() const {
    const Database db = Workspace().open(main, Workspace::ReadOnly);
    for (const sample::Station &station : stations) {
        EXPECT_EQ(db.value("SELECT count(*) FROM SiteTankDeliveries WHERE SiteID = ?", station.id).toInt(),
                  std::ssize(station.site.deliveries()));
        for (const simsite::Tank &tank : station.site.tanks()) {
            // The sum over all readings of the tank must equal its one volume, so a reading stored
            // twice would fail just as a missing one does.
            const Value volume = db.value(
                "SELECT total(InventoryGross) FROM SiteTankInventory"
                " WHERE SiteID = ? AND TankID = ?",
                station.id, QString::number(tank.number));
            EXPECT_NEAR(volume.toDouble(), tank.volume, 0.01);
        }
    }
}
}  // namespace

TEST_F(Day, EveryFuellingStandsOnceOnItsAccountInTheDatabaseTheExportAndThePrintedTotal) {
    fleet.work(firstDay.startOfDay(), lastPolled.endOfDay());
    console.emplace();
    setUpSite(northYard);
    ASSERT_NO_FATAL_FAILURE(fetchTheCards());
    console->editor().press("SiteCmdPoll", {pressIn("frmSummary", "cmdClose")});
    EXPECT_EQ(stored(main), dispensed(firstDay, lastPolled, northYard.id).fuellings);
    // Set up but not polled yet, so the night has to bring in this site's fuellings from the first
    // day on.
    setUpSite(harbor);
    // The console and its server must be gone before the night, so that the scheduler starts what
    // it needs by itself.
    console.reset();
    await("the server's end", [&] { return gantry.processes().isEmpty(); });
    ASSERT_TRUE(tallix.processes().isEmpty());

    // Goes on exactly where the first span ended, so that no fuelling falls between the two or
    // into both.
    fleet.work(lastPolled.endOfDay(), lastOfNight.endOfDay());
    planTheNight();
    ASSERT_NO_FATAL_FAILURE(letTheSchedulerWork());
    const Dispensed all = dispensed(firstDay, lastOfNight);
    EXPECT_EQ(stored(main), all.fuellings);
    EXPECT_EQ(exported("night.csv"), all.fuellings);
    EXPECT_EQ(printedTotal(), all.total);
    // The sites too must know that their fuellings have arrived; nothing may still wait for a
    // confirmation.
    for (const sample::Station &station : stations) EXPECT_TRUE(station.site.unconfirmed().empty());
    checkTheTanks();

    console.emplace();
    archive();
    const Dispensed old = dispensed(firstDay, lastArchived);
    EXPECT_EQ(stored(archivePath(main)), old.fuellings);
    // The last archived day belongs to the archive, and the main database begins with the day
    // after it.
    EXPECT_EQ(stored(main), dispensed(lastArchived.addDays(1), lastOfNight).fuellings);

    importAgain("r410.002");  // the first poll, of which most is in the archive now
    fleet.work(lastOfNight.endOfDay(), yesterday.endOfDay());
    for (const sample::Station &station : stations) poll(station);
    const Dispensed recent = dispensed(lastArchived.addDays(1), yesterday);
    // The repeated import must neither add to the archive nor bring archived fuellings back into
    // the main database.
    EXPECT_EQ(stored(archivePath(main)), old.fuellings);
    EXPECT_EQ(stored(main), recent.fuellings);
    EXPECT_EQ(printFromTheConsole(true, firstDay, lastArchived), old.total);
    EXPECT_EQ(printFromTheConsole(false, lastArchived, yesterday), recent.total);  // the earliest allowed
    exportFromTheConsole("morning.csv");
    EXPECT_EQ(exported("morning.csv"), recent.fuellings);
    console.reset();
    // The totals could agree although something was set aside or logged on the way, so both tables
    // must be empty as well.
    EXPECT_EQ(column(main, "SELECT Reason FROM TransIncomplete"), QStringList());
    EXPECT_EQ(column(inFolder("HFWErr.mdb"), "SELECT Description FROM Errors"), QStringList());
}
