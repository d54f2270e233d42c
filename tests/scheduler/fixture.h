#pragma once

#include "commclient/twcomdll.h"
#include "converter/transmute.h"
#include "platform/database/database.h"
#include "platform/system/files.h"
#include "reports/client/reporterlink.h"
#include "scheduler/core/engine.h"
#include "scheduler/core/files.h"
#include "tests/platform/scratch.h"

#include <map>

namespace scheduler {

using namespace std::chrono_literals;

QDateTime at(const char *isoTime);

/// Time that passes only when a test says so, in a place with summer time: in 2027 the clocks go from
/// 02:00 to 03:00 on March 28, and back on October 31.
class TestClock : public Clock {
public:
    QDateTime now() const override;
    QDateTime utc() const override;
    void pass(std::chrono::milliseconds time);

    std::chrono::seconds ahead{0};  // of the true time

private:
    void callLater(std::chrono::milliseconds delay, std::function<void()> call) override;

    std::chrono::milliseconds m_passed{0};  // since noon of January 1, 2027
    std::multimap<std::chrono::milliseconds, std::function<void()>> m_calls;
};

/// Answers each command a second later, with the next status of its script or with success.
class TestClient : public TWComDLL {
public:
    explicit TestClient(Clock &clock) : m_clock(clock) {}
    void StartComLink(const QString &command, const QString &, const QString &site) override;
    void StartHCLink(const QString &command, const QString &, const QString &file) override;

    /// By "201 002": a digit for each status in turn, 9 where the link is taken, or "-" for no answer.
    std::map<QString, QString> script;
    QStringList sent;

private:
    void answer(const QString &request, const std::function<void(int status)> &reply);

    Clock &m_clock;
    std::vector<Clock::Alarm> m_answers;
};

/// A data folder with the sites 001 to 003, of which 002 and 003 have a gauge.
class DataFolder {
public:
    DataFolder();

    Database main() const { return Workspace().open(files.DefaultDBPath); }
    QStringList column(const QString &database, const QString &sql) const;
    QStringList errors() const { return column(files.ErrLogPath, "SELECT Description FROM Errors"); }
    qsizetype messages() const { return column(files.ErrLogPath, "SELECT Cmd FROM RadEvavCmds").size(); }

    Scratch scratch;
    Files files{withSeparator(scratch.path({})), "HFW.mdb"};
};

class Scheduler : public testing::Test, public DataFolder {
protected:
    Scheduler();

    /// An event that runs daily, first in a minute.
    KELTEvent daily(const QString &name, TextEntry type = Text::TypeExport, const QString &parameters = {});
    int follower(const QString &name, int predecessor, bool onlyAfterSuccess);
    KELTEvent stored(int id) const { return *findEvent(schedule.all(), id); }
    void start();  // a new engine, as after a start of the program; today's events run
    /// Adds an event, lets ten minutes pass and gives its result.
    QString resultOf(const KELTEvent &event);

    TestClock clock;
    TestClient client{clock};
    ReporterLink reporter;
    Schedule schedule{files.SchedDBPath, clock};
    std::optional<Engine> engine;

    /// The converter's calls: the parameters of an export, the file of an import, "MPG" or "cards".
    QStringList converted;
    std::function<int(const QString &what)> onConvert = [](const QString &) { return 0; };
};

}  // namespace scheduler
