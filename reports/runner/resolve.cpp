/*
 * Splits the criteria of a parameter string into a range and a period, by their form alone.
 * resolveCriteria() decides whether a range comes first and hands the rest to periodOf(), which
 * picks months(), whole() or between(). What fits no form ends in refuse(), so a caller gets a
 * complete answer or an error.
 */
#include "resolve.h"

#include "domain/protocol.h"
#include "reports/parameters/parameters.h"
#include "reports/parameters/periods.h"
#include "texts/runner/requests.h"

#include <QRegularExpression>
#include <QTimeZone>
#include <tuple>

namespace runner {

namespace {
using Span = std::pair<QDateTime, QDateTime>;

[[noreturn]] void refuse() {
    throw Error(ERR_UNKNOWN_COMMAND, text(Text::UnknownPeriod));
}

/// True also for a date that doesn't exist, which must not be taken for the key of a range. An account can
/// be 01-42-5310; a date of that form always has a blank behind it.
bool isMoment(const QString &criterion) {
    // Dots and hyphens need a blank behind the year, slashes don't: "2/30/2026" and "30.02.2026
    // 00:00" match, "01-42-5310" does not.
    static const QRegularExpression date(R"(^\s*\d\d?[./-]\d\d?(/\d{4}\b|[.-]\d{4}\s))");
    return relativePeriod(criterion) || date.match(criterion).hasMatch();
}

bool isYear(const QString &criterion) {
    return criterion.size() == 4 && criterion.toInt() >= 1900;
}

// February 2026 gives 00:00:00 on the 1st to 23:59:59 on the 28th. In UTC no change of clocks can
// shift either end. A month 13 makes the date invalid and is refused.
Span months(QDate first, int count) {
    if (!first.isValid()) refuse();
    return {first.startOfDay(QTimeZone::utc()),
            first.addMonths(count).startOfDay(QTimeZone::utc()).addSecs(-1)};
}

/// A whole year or month, by its number or relative.
Span whole(const QString &criterion, const QDateTime &now) {
    if (isYear(criterion)) return months(QDate(criterion.toInt(), 1, 1), 12);
    const RelativePeriod *period = relativePeriod(criterion);
    if (period && period->isOne(RelativePeriod::Year)) return months(period->start(now).date(), 12);
    if (period && period->isOne(RelativePeriod::Month)) return months(period->start(now).date(), 1);
    refuse();
}

Span between(const QString &start, const QString &end, const QDateTime &now) {
    if (const RelativePeriod *period = relativePeriod(start); period && start == end)
        return {period->start(now), period->end(now)};
    const Span span = {firstSecondOf(start), lastSecondOf(end)};
    // An empty bound leaves its side open, but a filled one must be a real date.
    if (span.first.isValid() == start.isEmpty() || span.second.isValid() == end.isEmpty()) refuse();
    return span;
}

Span periodOf(const QStringList &criteria, const QDateTime &now) {
    if (criteria.isEmpty()) return {};
    if (criteria.size() > 2) refuse();
    const QString first = criteria[0], second = criteria.value(1);
    if (isYear(first) && !second.isEmpty()) return months(QDate(first.toInt(), second.toInt(), 1), 1);
    if (second.isEmpty() && !firstSecondOf(first).isValid()) return whole(first, now);
    return between(first, second, now);
}
}  // namespace

ReportCriteria resolveCriteria(QStringList criteria, const QDateTime &now) {
    // Judged before the empty ends go: "2026" is a year, "2026;" a range that starts at 2026.
    const bool isLoneYear = criteria.size() == 1 && isYear(criteria[0]);
    while (!criteria.isEmpty() && criteria.last().isEmpty()) criteria.removeLast();

    ReportCriteria resolved;
    if (isLoneYear || (criteria.size() < 4 && (isMoment(criteria.value(0)) || isMoment(criteria.value(1))))) {
        // The third value is the basis. Taking it off leaves periodOf() the start and the end.
        if (criteria.size() == 3) resolved.net = criteria.takeLast() != "0";
    } else {
        resolved.rangeFrom = criteria.value(0).trimmed();
        resolved.rangeTo = criteria.value(1).trimmed();
        criteria = criteria.mid(2);
    }
    std::tie(resolved.from, resolved.to) = periodOf(criteria, now);
    return resolved;
}

}  // namespace runner
