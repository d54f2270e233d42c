/*
 * Runs the scheduler's engine on a clock that the tests move themselves, so a year passes without
 * waiting. A test saves events, starts or reschedules the engine, lets time pass, and then
 * compares converted, the runs in their order, with what the database has stored. onConvert takes
 * the converter's place: it can act in the middle of a run, and its result decides whether the run
 * succeeded, 0 being success.
 */
#include "fixture.h"

#include <sqlite3.h>

#include <QSignalSpy>

using namespace scheduler;

TEST_F(Scheduler, AYearRunsEachEventAsOftenAsItShould) {
    // Without an end the event repeats forever. An interval count of 0, as for "once", means a
    // single run.
    const auto add = [&](const char *name, const char *start, int every, const char *interval,
                         const char *until = nullptr) {
        KELTEvent event = daily(name);
        event.StartTime = at(start);
        event.Every = every;
        event.Interval = interval;
        event.Forever = !until;
        if (until) event.EndTime = at(until);
        return schedule.save(event);
    };
    const int night = add("daily", "2027-01-02T02:30", 1, "Days");
    const int weekly = add("weekly", "2027-01-03T02:30", 1, "Weeks");  // on the days when the clocks change
    const int monthly = add("monthly", "2027-01-31T00:00", 1, "Months");
    const int fortnightly = add("fortnightly", "2027-01-04T23:59", 2, "Weeks", "2027-03-01T23:59");
    const int once = add("once", "2027-03-28T02:15", 0, "Days");
    // The flag tells whether a follower needs its predecessor's success: "if well" does,
    // "whatever" does not.
    follower("whatever", follower("if well", weekly, true), false);

    QList<QDateTime> nights;
    int weeks = 0;
    onConvert = [&](const QString &what) {
        if (what == "daily") nights += clock.now();
        // The 2:30 run on 31 October takes 40 minutes and ends at 2:10 in the repeated hour. The
        // clock then shows 2:30 a second time, and the event must not run again.
        if (what == "daily" && clock.now().date() == QDate(2027, 10, 31))
            clock.pass(40min);  // into the hour's repeat
        // Every fourth weekly run fails, 13 of 52, which leaves 39 runs of "if well". That one
        // fails each time, and "whatever" still follows it 39 times.
        return what == "weekly" && ++weeks % 4 == 0 ? 53 : what == "if well" ? 61 : 0;
    };
    engine->Reschedule();
    clock.pass(365 * 24h);

    for (const auto &[name, runs] : std::map<QString, int>{{"daily", 365},
                                                           {"weekly", 52},
                                                           {"monthly", 12},
                                                           {"fortnightly", 5},
                                                           {"once", 1},
                                                           {"if well", 39},
                                                           {"whatever", 39}})
        EXPECT_EQ(converted.count(name), runs) << name.toStdString();
    // Expects one run for each date in turn, so a skipped or doubled day would upset the
    // comparisons after it. On 28 March the hour from 2:00 is missing and the run comes at 3:01.
    for (QDate day(2027, 1, 2); const QDateTime &run : nights) {
        EXPECT_EQ(run, wallTime(day, day == QDate(2027, 3, 28) ? QTime(3, 1) : QTime(2, 30)));
        day = day.addDays(1);
    }
    EXPECT_EQ(stored(night).StartTime, at("2028-01-02T02:30"));
    // February shortens the 31st to the 28th, and later months keep the 28th.
    EXPECT_EQ(stored(monthly).StartTime, at("2028-01-28T00:00"));
    EXPECT_EQ(stored(fortnightly).StartTime, at("2027-03-01T23:59"));
    EXPECT_FALSE(stored(fortnightly).Enabled);
    EXPECT_FALSE(stored(once).Enabled);
}

TEST_F(Scheduler, AReportWaitsForWhatIsDueAtTheSameTime) {
    schedule.save(daily("bill", Text::TypePrintReport));
    schedule.save(daily("poll", Text::TypePollSite));
    // The report was saved first, so the order of saving does not decide between events due
    // together.
    EXPECT_EQ(schedule.ReadDB()->Name, "poll");
}

TEST_F(Scheduler, TheEventsOfACopiedFolderWorkInThatFolder) {
    const QString choices = "1;;;0;0;1;1;1;";
    schedule.save(daily("inside", Text::TypeExport, choices + files.MainDBFolder + "out/fuel.csv"));
    schedule.save(daily("outside", Text::TypeExport, choices + "/srv/accounts/fuel.csv"));
    const Scratch trial;
    // Only the schedule's file is copied. Paths are adapted when it is read: those within the old
    // main folder now point into the new one, while /srv stays as it is.
    ASSERT_TRUE(QFile::copy(files.SchedDBPath, trial.path("KELT.MDB")));

    const Events events = Schedule(trial.path("KELT.MDB"), clock).all();
    EXPECT_EQ(events[0].MainDBPath, trial.path("HFW.mdb"));
    EXPECT_EQ(events[0].Parameters, choices + trial.path("out/fuel.csv"));
    EXPECT_EQ(events[1].Parameters, choices + "/srv/accounts/fuel.csv");
}

TEST_F(Scheduler, EarlierDaysAreMissedOnceAndTodayRunsFromMidnightOn) {
    // The clock stands early on 1 January 2027. "old" was due on an earlier day and is marked
    // missed, with its next start today at 15:00. "lost" had a single turn yesterday and is
    // disabled. "midnight" was due today and still runs.
    KELTEvent old = daily("old"), midnight = daily("midnight"), lost = daily("lost");
    old.StartTime = at("2026-12-29T15:00");
    midnight.StartTime = at("2027-01-01T00:00");
    lost.StartTime = at("2026-12-31T23:59");
    lost.Every = 0;
    const int oldId = schedule.save(old), lostId = schedule.save(lost);
    schedule.save(midnight);
    ASSERT_EQ(schedule.dueEarlierToday().size(), 1u);

    start();
    clock.pass(1min);
    EXPECT_EQ(converted, QStringList("midnight"));
    EXPECT_EQ(stored(oldId).LastResult, "Missed");
    EXPECT_EQ(stored(oldId).StartTime, at("2027-01-01T15:00"));
    EXPECT_FALSE(stored(lostId).Enabled);

    // An event that the operator enables again runs although its time is past.
    schedule.enable(lostId);
    engine->Reschedule();
    clock.pass(1min);
    EXPECT_EQ(converted, QStringList({"midnight", "lost"}));
}

TEST_F(Scheduler, WhatAClockThatWasAheadHasMovedComesBackWithIt) {
    for (const bool restarts : {false, true}) {
        SCOPED_TRACE(restarts);
        KELTEvent nightly = daily("nightly"), last = daily("last"), once = daily("once"),
                  later = daily("later");
        nightly.StartTime = clock.now().addDays(-30).addSecs(3600);
        last.StartTime = last.EndTime = once.StartTime = clock.now().addSecs(7200);
        last.Forever = false;
        once.Every = 0;
        std::vector<int> ids;
        for (const KELTEvent &event : {nightly, last, once}) ids.push_back(schedule.save(event));
        // Starting ten years ahead makes the engine move the nightly event to 2036 and disable the
        // two others. With the clock right again these changes must be undone, whether the engine
        // runs on or restarts.
        clock.ahead = 10 * 365 * 24h;
        start();
        clock.pass(5min);
        EXPECT_EQ(stored(ids[0]).StartTime.date().year(), 2036);
        EXPECT_FALSE(stored(ids[1]).Enabled || stored(ids[2]).Enabled);
        // Saved by the operator while the clock is wrong, so unlike the engine's own changes this
        // date must be kept.
        later.StartTime = clock.now().addSecs(60 * 60 * 24);
        ids.push_back(schedule.save(later));

        clock.ahead = 0s;
        if (restarts) start();
        clock.pass(23h);
        EXPECT_EQ(std::exchange(converted, {}), QStringList({"nightly", "last", "once"}));
        // The start was 30 days back plus an hour. The run comes today, and the next start is
        // therefore 31 days after the original one.
        EXPECT_EQ(stored(ids[0]).StartTime, nightly.StartTime.addDays(31));
        EXPECT_EQ(stored(ids[3]).StartTime, later.StartTime) << "the operator has chosen it";
        for (const int id : ids) schedule.remove(id);
    }
}

TEST_F(Scheduler, NothingRunsAgainWhenATimeServerPutsTheClockBack) {
    schedule.save(daily("export"));
    start();
    clock.pass(2min);
    // After two minutes the clock goes back five, to three minutes before the start, so the time
    // of the run comes round again.
    clock.ahead = -5min;
    clock.pass(1h);
    EXPECT_EQ(converted, QStringList("export"));
}

TEST_F(Scheduler, AFollowerGoesFirstAndSurvivesAnEditAndARestart) {
    const int first = schedule.save(daily("first")), second = follower("second", first, true);
    schedule.save(daily("other"));
    // Marks earlier results as failed, so that "second" can run only because of the success
    // "first" has in this run.
    Workspace().open(files.SchedDBPath).execute("UPDATE Events SET LastResult = 'Failed'");
    start();
    clock.pass(1min);
    // "other" is due as well, but the follower has the next turn. That turn must survive both the
    // edit and the restart below.
    EXPECT_EQ(engine->status(), "Waiting for  'second'");

    KELTEvent edited = stored(second);
    edited.Parameters = "edited";
    schedule.save(edited);
    start();
    clock.pass(10min);
    EXPECT_EQ(converted, QStringList({"first", "edited", "other"}));
    EXPECT_EQ(stored(second).LastResult, "Success");
    // A follower has no time of its own; it keeps the fixed start that marks linked events.
    EXPECT_EQ(stored(second).StartTime, KELTEvent::linkedStart());
}

TEST_F(Scheduler, WhatTheOperatorChangesDuringARunStays) {
    const int moved = schedule.save(daily("moved")), off = schedule.save(daily("off")),
              gone = schedule.save(daily("gone"));
    // Each change is made while the event itself is running, before the engine stores the outcome.
    // Storing it must not bring back the old start, enable the event again or recreate the deleted
    // one.
    onConvert = [&](const QString &what) {
        KELTEvent event = stored(moved);
        event.StartTime = at("2027-02-01T05:00");
        event.Retries = 7;
        if (what == "moved") schedule.save(event);
        if (what == "off") schedule.disable(off);
        if (what == "gone") schedule.remove(gone);
        engine->Reschedule();
        return 0;
    };
    start();
    // Two days, so that an event wrongly put back into the schedule would show up as a second run.
    clock.pass(48h);
    EXPECT_EQ(converted, QStringList({"moved", "off", "gone"}));
    EXPECT_EQ(stored(moved).StartTime, at("2027-02-01T05:00"));
    EXPECT_EQ(stored(moved).Retries, 7);
    EXPECT_EQ(stored(off).LastResult, "Success");
    EXPECT_EQ(schedule.all().size(), 2u);
}

TEST_F(Scheduler, NeitherATickNorAnExitEntersTheConverter) {
    const int id = schedule.save(daily("long"));
    schedule.save(daily("next"));
    start();
    const QSignalSpy stopped(&*engine, &Engine::stopped);
    onConvert = [&](const QString &) {
        // "next" falls due while "long" is still converting, and stop is called there too. The
        // engine must finish and store the current run before it emits stopped, and "next" must
        // not start.
        clock.pass(5min);
        engine->stop();
        EXPECT_TRUE(stopped.isEmpty());
        return 0;
    };
    clock.pass(1h);
    EXPECT_EQ(converted, QStringList("long"));
    EXPECT_EQ(stopped.size(), 1);
    EXPECT_EQ(stored(id).LastResult, "Success");
}

TEST_F(Scheduler, WhatCannotRunFailsAndSaysWhy) {
    const QString junk = scratch.file("junk.mdb", QByteArray(4000, 'x'));
    main().execute("DELETE FROM SiteGauge");
    // A wrong database, interval, start time or an empty choice of sites disables the event.
    // Missing parameters or an unknown type fail the run but leave it enabled.
    const struct {
        std::function<void(KELTEvent &)> spoil;
        const char *logged;
        bool staysEnabled;
    } cases[] = {
        {[](KELTEvent &e) { e.MainDBPath += ".gone"; }, "wrong database path", false},
        {[&](KELTEvent &e) { e.MainDBPath = junk; }, "corrupted database", false},
        {[](KELTEvent &e) { e.Interval = "Moons"; }, "unknown interval: 'Moons'", false},
        {[](KELTEvent &e) { e.StartTime = {}; }, "no start time", false},
        {[](KELTEvent &e) { e.EventType = "Poll Tank Gauge", e.Parameters = "All Sites"; },
         "no sites to operate on", false},
        {[](KELTEvent &e) { e.Parameters.clear(); }, "Empty Parameters Field in Database", true},
        {[](KELTEvent &e) { e.EventType = "poll site"; }, "Unknown Event Type", true},
    };
    // Each round stores one event, and the numbers start from 1 in the new schedule, so ++id names
    // the event just run.
    for (int id = 0; const auto &[spoil, logged, staysEnabled] : cases) {
        SCOPED_TRACE(logged);
        KELTEvent event = daily("bad");
        spoil(event);
        EXPECT_EQ(resultOf(event), "Failed");
        EXPECT_EQ(stored(++id).Enabled, staysEnabled);
        EXPECT_EQ(errors().filter(logged).size(), 1);
    }
    EXPECT_EQ(resultOf(daily("not offered", Text::TypeSystemBackup, "001")), "Unknown");
    EXPECT_TRUE(converted.isEmpty() && client.sent.isEmpty());
}

TEST_F(Scheduler, ALockedDatabaseFailsTheRunAndAVanishedOneDisablesIt) {
    const int id = schedule.save(daily("export"));
    {
        Workspace other;
        // The exclusive lock lasts until the block ends. A locked database costs this run but
        // leaves the event enabled, as the next day's success shows.
        const Database held = other.open(files.DefaultDBPath, Workspace::Exclusive);
        start();
        clock.pass(1min);
    }
    EXPECT_EQ(stored(id).LastResult, "Failed");
    clock.pass(24h);
    EXPECT_EQ(stored(id).LastResult, "Success");

    QFile::remove(files.DefaultDBPath);
    clock.pass(24h);
    EXPECT_FALSE(stored(id).Enabled);
    EXPECT_EQ(errors().last(),
              "Invalid event: 'export', disabled (because of Halcyon DataBase does not exist).");
}

namespace {
/// While it lives, SQLite finds no room for whatever it writes.
class FullDisk {
public:
    FullDisk() {
        // Replaces the write calls for SQLite in the whole process, not just for one database. A
        // name that this build of SQLite does not know is refused without effect.
        for (const char *call : {"write", "pwrite", "pwrite64"})
            m_system->xSetSystemCall(m_system, call, reinterpret_cast<sqlite3_syscall_ptr>(&refuse));
    }
    // With a null name SQLite puts back its original system calls.
    ~FullDisk() { m_system->xSetSystemCall(m_system, nullptr, nullptr); }

private:
    static ssize_t refuse(int, const void *, size_t, off_t) {
        // SQLite reads errno after the -1, and ENOSPC is what makes it report a full disk.
        errno = ENOSPC;
        return -1;
    }
    sqlite3_vfs *const m_system = sqlite3_vfs_find(nullptr);
};
}  // namespace

TEST_F(Scheduler, AFullDiskCostsOneTurnAndIsLoggedWhenThereIsRoom) {
    const int id = schedule.save(daily("export"));
    start();
    {
        // While the disk is full neither the failure nor its log entry can be written. Both have
        // to be held back until this object is gone and the engine has its next minute.
        const FullDisk full;
        clock.pass(10min);
    }
    clock.pass(1min);
    EXPECT_EQ(stored(id).LastResult, "Failed");
    EXPECT_EQ(errors().value(0), "Event 'export' failed: The disk is full. Nothing was saved.");
    clock.pass(24h);
    EXPECT_EQ(stored(id).LastResult, "Success");
}

TEST_F(Scheduler, AnOutcomeThatCannotBeStoredWaitsAndNothingRunsTwice) {
    const int id = schedule.save(daily("first"));
    schedule.save(daily("second"));
    start();
    {
        Workspace other;
        Database held = other.open(files.SchedDBPath);
        const Transaction transaction(other);
        // The open transaction holds the write lock on the schedule, so the outcome of "first"
        // cannot be stored for ten minutes.
        held.execute("UPDATE Events SET Retries = 1");
        clock.pass(10min);
    }
    // One entry, not one for each attempt to store.
    EXPECT_EQ(errors().size(), 1);
    clock.pass(10min);
    EXPECT_EQ(converted, QStringList({"first", "second"}));
    EXPECT_EQ(stored(id).LastResult, "Success");
}

TEST_F(Scheduler, LinksFollowSavesAndDeletions) {
    const int a = schedule.save(daily("a")), b = follower("b", a, true), c = follower("c", b, true);
    // The chain is a, b, c. Putting c before a would close it into a circle; putting a before c
    // would not.
    EXPECT_TRUE(closesCircle(schedule.all(), a, c));
    EXPECT_FALSE(closesCircle(schedule.all(), c, a));

    // Removing a middle event joins its neighbours.
    schedule.remove(b);
    EXPECT_EQ(stored(a).LinkToNext, c);
    EXPECT_EQ(stored(c).LinkToPrevious, a);

    KELTEvent moved = stored(c);
    // Only the link to the previous event is changed here. Saving has to mend the other ends: a
    // loses its follower and d gains one.
    const int d = moved.LinkToPrevious = schedule.save(daily("d"));
    schedule.save(moved);
    EXPECT_EQ(stored(a).LinkToNext, 0);
    EXPECT_EQ(stored(d).LinkToNext, c);

    schedule.remove(d);
    // d had no predecessor to join c to, so c loses its link and is disabled, as it has no start
    // of its own.
    EXPECT_FALSE(stored(c).isLinked() || stored(c).Enabled);
    schedule.remove(c);
    // Saving an event that has been deleted must fail and not create it anew.
    EXPECT_EQ(errorOf([&] { schedule.save(moved); }), ErrorNumber::RecordDeleted);
}
