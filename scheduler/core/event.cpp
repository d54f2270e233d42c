/*
 * Translates between the words stored in an event's row and the kinds, site commands and intervals
 * that the code works with. Two tables hold the pairs, and the functions search them from the top.
 * repetitionAfter() uses the interval table to step an event's start forward.
 */
#include "event.h"

#include "domain/protocol.h"

#include <algorithm>
#include <QFileInfo>

namespace scheduler {

namespace {
constexpr struct {
    Kind kind;
    TextEntry word;
    bool offered;
    // Stays 0 for kinds that don't work on sites, which is what worksOnSites() tests.
    int siteCommand = 0;
} kinds[] = {
    {Kind::Poll, Text::TypePollSite, true, CMD_CAPTURE},
    {Kind::CardsBackup, Text::TypeCardsBackup, true, CMD_CARD_BACK},
    {Kind::Report, Text::TypePrintReport, true},
    {Kind::Export, Text::TypeExport, true},
    {Kind::Gauge, Text::TypeTankGauge, true, CMD_ATG_POLL},
    {Kind::SystemBackup, Text::TypeSystemBackup, false, CMD_SYS_BACK},
    {Kind::UpdateCards, Text::TypeUpdateCards, false, CMD_UPDATE_CARD},
    {Kind::CmdFile, Text::TypeCmdFile, false},
};

constexpr struct {
    TextEntry word;
    int days;
    int months;
} intervals[] = {{Text::IntervalDays, 1, 0}, {Text::IntervalWeeks, 7, 0}, {Text::IntervalMonths, 0, 1}};
}  // namespace

Kind kindOf(const QString &typeWord) {
    // Polling with the suffix for card updates is a second spelling of Poll that the table doesn't
    // hold.
    if (typeWord == text(Text::TypePollSite) + text(Text::TypeUpdateCardsSuffix)) return Kind::Poll;
    for (const auto &entry : kinds)
        if (typeWord == text(entry.word)) return entry.kind;
    return Kind::Unknown;
}

int siteCommandOf(Kind kind) {
    for (const auto &entry : kinds)
        if (entry.kind == kind) return entry.siteCommand;
    return 0;
}

bool worksOnSites(Kind kind) {
    return siteCommandOf(kind) != 0;
}

bool isSiteCommand(int code) {
    // Zero is ruled out first, or it would match the kinds without a site command.
    return code != 0 &&
           std::ranges::any_of(kinds, [=](const auto &entry) { return entry.siteCommand == code; });
}

QStringList offeredTypes() {
    QStringList words;
    for (const auto &entry : kinds)
        if (entry.offered) words += text(entry.word);
    return words;
}

QString EventWordsLookup(const QString &typeWord) {
    // A word that the table doesn't know passes through unchanged.
    for (const auto &entry : kinds)
        if (!entry.offered && typeWord == text(entry.word)) return text(Text::TypeUnknown);
    return typeWord;
}

QStringList intervalWords() {
    QStringList words;
    for (const auto &interval : intervals) words += text(interval.word);
    return words;
}

QString KELTEvent::HFWDBPath() const {
    return QFileInfo(MainDBPath).path();
}

QString KELTEvent::HFWDBName() const {
    return QFileInfo(MainDBPath).fileName();
}

std::optional<QDateTime> KELTEvent::repetitionAfter(const QDateTime &now) const {
    // Without a positive count the steps below would never pass `now`.
    if (Every <= 0 || !StartTime.isValid()) return {};
    for (const auto &[word, days, months] : intervals) {
        if (Interval != text(word)) continue;
        QDateTime next = StartTime;
        // Takes at least one step, even from a start in the future. Every 2 weeks from 1 March,
        // with `now` on 20 March, goes to 15 March and then 29 March. An invalid date also ends
        // the loop.
        do next = next.addDays(qint64(Every) * days).addMonths(Every * months);
        while (next.isValid() && next <= now);
        return next;
    }
    return {};
}

}  // namespace scheduler
