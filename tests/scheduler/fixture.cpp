/*
 * Surrounds the scheduler's engine with a clock, a client and a converter that a test controls, on
 * databases made for that test. Calls put off with callLater() wait in TestClock and run inside
 * pass(), in the order they fall due. The engine's commands go to TestClient, which answers by its
 * script, and its conversions through TestConverter to the test's onConvert. An event has to be
 * saved and the engine told to reschedule before time passes, as resultOf() does.
 */
#include "fixture.h"

#include "platform/database/maintenance.h"
#include "platform/system/component.h"
#include "schema/dbupdater.h"

namespace scheduler {

QDateTime at(const char *isoTime) {
    return QDateTime::fromString(isoTime + QString("Z"), Qt::ISODate);
}

QDateTime TestClock::now() const {
    // Both limits are in standard time. On March 28 the clock goes from 01:59 to 03:00; on October
    // 31 standard 01:59 still reads 02:59 and 02:00 reads 02:00, so that hour comes twice.
    static const QDateTime summer = at("2027-03-28T02:00"), winter = at("2027-10-31T02:00");
    const QDateTime standard = utc();
    return standard >= summer && standard < winter ? standard.addSecs(3600) : standard;
}

QDateTime TestClock::utc() const {
    static const QDateTime noon = at("2027-01-01T12:00");
    // ahead shifts what the clock shows but not m_passed, so changing it makes no call due.
    return noon.addSecs((m_passed + ahead) / 1s);
}

void TestClock::callLater(std::chrono::milliseconds delay, std::function<void()> call) {
    m_calls.emplace(m_passed + delay, std::move(call));
}

void TestClock::pass(std::chrono::milliseconds time) {
    const auto end = m_passed + time;
    while (!m_calls.empty() && m_calls.begin()->first <= end) {
        // Taken out before it runs, since a call may add others; those due by end still run in
        // this loop. m_passed is set first, so that the call sees its own due time.
        const auto call = m_calls.extract(m_calls.begin());
        m_passed = call.key();
        call.mapped()();
    }
    // A call that itself passes time may have gone beyond end, and time must not run back.
    m_passed = std::max(m_passed, end);
}

void TestClient::answer(const QString &request, const std::function<void(int)> &reply) {
    sent += request;
    // The status is used up when the command is sent, not when it is answered. With the script
    // "21" the first answer is 2, the second 1, and from then on the empty text converts to 0.
    const QString status = script[request].left(1);
    script[request].remove(0, 1);
    if (status != "-") m_answers.push_back(m_clock.after(1s, [=] { reply(status.toInt()); }));
}

void TestClient::StartComLink(const QString &command, const QString &, const QString &site) {
    answer(command == "149" ? command : command + ' ' + site, [=, this](int status) {
        const bool isTaken = status == 9;
        ComSvrExecutionStatus({.SiteID = site,
                               .Status = isTaken ? NonCritical : status,
                               .exeCmd = command,
                               .LinkTaken = isTaken});
    });
}

void TestClient::StartHCLink(const QString &command, const QString &, const QString &file) {
    answer((command + ' ' + file).trimmed(), [=, this](int status) {
        if (command == "149") return HCClosed();
        HCLoaded();
        HCFileProcessStatus(status == Success);
    });
}

namespace {
class TestConverter : public Transmute {
public:
    explicit TestConverter(std::function<int(const QString &)> work) : m_work(std::move(work)) {}

    int ImportTransactions(int keep) override { return call(TxtFileName + ' ' + QString::number(keep)); }
    int ImportGauge(int keep) override { return ImportTransactions(keep); }
    int BuildCardUpdateFiles(const QString &) override { return call("cards"); }
    int ExportTransactions() override { return call(QuietMode ? ExportParameters : "wizard"); }
    int CalculateMPG() override { return call("MPG"); }

    bool Cancel() override { return false; }
    void DisplaySummary() override {}
    int ImportIncomplete() override { return 1; }
    int ImportCardsAndAccounts() override { return 1; }
    int ImportR410CardsAndAccounts() override { return 1; }
    int MigrateFromDOS() override { return 1; }

private:
    int call(const QString &what) {
        ErrorText = "No " + what;
        return ErrorNumber = m_work(what);
    }
    std::function<int(const QString &)> m_work;
};
}  // namespace

DataFolder::DataFolder() {
    // Built once in a test program and then copied for each DataFolder, so that a test can change
    // its own databases without touching another's.
    static const Scratch once;
    const QString current = once.path("HFW.mdb");
    if (!fileExists(current)) {
        compactDatabase(programFolder() + "hfwtmplt.dat", current);
        EXPECT_TRUE(createComponent<DBUpdater>()->update(current, {}));
        Database db = Workspace().open(current);
        db.execute(
            "INSERT INTO Site (SiteId, Name, System) VALUES"
            " ('001', 'Yard', '1'), ('002', 'Harbor', '1'), ('003', 'Quarry', '5')");
        db.execute("INSERT INTO SiteGauge (SiteID, GaugeType) VALUES ('002', 1), ('003', 1)");
        db.execute("UPDATE SystemSettings SET Days2SaveTrans = '30'");
    }
    copyDatabase(current, files.DefaultDBPath);
    compactDatabase(programFolder() + "ppstmplt.dat", files.SchedDBPath);
    compactDatabase(programFolder() + "errtmplt.dat", files.ErrLogPath);
}

QStringList DataFolder::column(const QString &database, const QString &sql) const {
    QStringList values;
    for (const Row &row : Workspace().open(database).read(sql)) values += row[0].toString();
    return values;
}

Scheduler::Scheduler() {
    start();
}

void Scheduler::start() {
    const auto newConverter = [this] {
        return std::make_unique<TestConverter>([this](const QString &what) {
            converted += what;
            return onConvert(what);
        });
    };
    // Replaces the previous engine, whose signal connections end with it, while schedule, clock
    // and client go on. onConvert is looked up at each conversion, so a test may change it after
    // the start.
    engine.emplace(schedule, Services{clock, client, reporter, newConverter, files.ErrLogPath});
    engine->start(wallTime(clock.now().date()));
}

KELTEvent Scheduler::daily(const QString &name, TextEntry type, const QString &parameters) {
    KELTEvent event;
    event.Name = name;
    event.EventType = text(type);
    event.Parameters = parameters.isEmpty() ? name : parameters;
    event.MainDBPath = files.DefaultDBPath;
    event.StartTime = event.EndTime = clock.now().addSecs(60);
    event.Every = 1;
    event.Interval = "Days";
    event.Forever = true;
    return event;
}

int Scheduler::follower(const QString &name, int predecessor, bool onlyAfterSuccess) {
    KELTEvent event = daily(name);
    event.LinkToPrevious = predecessor;
    event.OnlyAfterSuccess = onlyAfterSuccess;
    return schedule.save(event);
}

QString Scheduler::resultOf(const KELTEvent &event) {
    const int id = schedule.save(event);
    engine->Reschedule();
    // An event fresh from daily() starts after 60 seconds, which leaves nine minutes for its run.
    clock.pass(10min);
    return stored(id).LastResult;
}

}  // namespace scheduler
