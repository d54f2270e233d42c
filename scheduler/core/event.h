#pragma once

#include "clock.h"
#include "texts/scheduler/words.h"

#include <optional>
#include <QStringList>

namespace scheduler {

enum class Kind { Poll, CardsBackup, Report, Export, Gauge, SystemBackup, UpdateCards, CmdFile, Unknown };

Kind kindOf(const QString &typeWord);
bool worksOnSites(Kind kind);
int siteCommandOf(Kind kind);  // what such a kind sends for each site
bool isSiteCommand(int code);
QStringList offeredTypes();  // the words that the editor lists

/// The word itself, or "Unknown Event Type" for a kind that runs only as a follower and can't be edited.
QString EventWordsLookup(const QString &typeWord);

QStringList intervalWords();

/// A scheduled event: one row of the table Events. Its times are wall times.
struct KELTEvent {
    /// Where a linked event's start stays until its predecessor has ended.
    static QDateTime linkedStart() { return wallTime({9999, 12, 31}, {12, 58, 58}); }

    int AutoID = 0;
    QString Name;
    QString Description;
    bool Enabled = true;
    QString LastResult;

    QString EventType;
    QString Parameters;  // sites, reports or command files with commas between them; or what to export
    QString Options;
    int Retries = 0;  // for each site
    bool PollATG = false;
    QString MainDBPath;

    QDateTime StartTime;
    int Every = 0;  // 0: once
    QString Interval;
    bool Forever = false;
    QDateTime EndTime;

    int LinkToPrevious = 0;
    int LinkToNext = 0;
    bool OnlyAfterSuccess = false;

    Kind kind() const { return kindOf(EventType); }
    bool isAvailable() const { return EventWordsLookup(EventType) != text(Text::TypeUnknown); }
    bool isLinked() const { return LinkToPrevious != 0; }
    /// False also for a follower that was left alone, until it is given a time.
    bool hasOwnStart() const { return !isLinked() && StartTime.isValid() && StartTime < linkedStart(); }
    /// A follower whose turn has come. That stands in its row, so that no edit and no restart loses it.
    bool isReleased() const {
        return isLinked() && StartTime.isValid() && StartTime.date() < linkedStart().date();
    }

    QString HFWDBPath() const;  // the folder of the main database
    QString HFWDBName() const;

    /// The first repetition after both the start and `now`; none for an unknown interval. Each step
    /// begins at the one before, so the 31st stays the 28th once it has met a February.
    std::optional<QDateTime> repetitionAfter(const QDateTime &now) const;
};

}  // namespace scheduler
