/*
 * Feeds criteria texts to resolveCriteria together with a fixed present moment, and compares the
 * card range, the period and the net or gross basis that come out. The helper resolved flattens
 * each result, or the number of its failure, into one string, so a case is just a pair of texts.
 */
#include "reports/runner/resolve.h"
#include "reports/parameters/parameters.h"
#include "tests/platform/scratch.h"

using namespace runner;

namespace {
const QDateTime wednesday(QDate(2024, 5, 15), QTime(14, 41, 7));

/// "from|to|start|end|basis", or the number of the failure.
QString resolved(const QString &criteria, const QDateTime &now = wednesday) {
    // The case is appended to ";C;V", so ";today;today" is parsed as ";C;V;today;today". A number
    // other than 0 from errorOf means failure.
    ReportCriteria c;
    if (const int number =
            errorOf([&] { c = resolveCriteria(ReportParameters::from(";C;V" + criteria).criteria, now); }))
        return QString::number(number);
    // An unset date formats as nothing, which leaves its place between the bars empty. Midnight is
    // cut off and the day's last second becomes "end": "2024-05-14 23:59:59" reads "2024-05-14
    // end".
    const QString form = "yyyy-MM-dd hh:mm:ss";
    return QStringList{c.rangeFrom, c.rangeTo, c.from.toString(form), c.to.toString(form),
                       c.net ? "" : "gross"}
        .join('|')
        .remove(" 00:00:00")
        .replace(" 23:59:59", " end");
}
}  // namespace

TEST(Resolve, RelativePeriodsEndWithTheLastWholeUnitOrNow) {
    // Weeks begin on Sunday, here 12 May. Today and the current week stop at the present second,
    // the current month and year at the end of today. A date in the third column replaces
    // Wednesday, for instance 31 March, whose previous month must end on 29 February.
    const std::tuple<const char *, const char *, QDate> cases[] = {
        {"today", "2024-05-15|2024-05-15 14:41:07", {}},
        {"yesterday", "2024-05-14|2024-05-14 end", {}},
        {"previous 6 days", "2024-05-09|2024-05-14 end", {}},
        {"current week", "2024-05-12|2024-05-15 14:41:07", {}},
        {"current week", "2024-05-12|2024-05-12 14:41:07", {2024, 5, 12}},
        {"previous week", "2024-05-05|2024-05-11 end", {2024, 5, 18}},
        {"previous 3 weeks", "2024-04-21|2024-05-11 end", {}},
        {"current month", "2024-05-01|2024-05-15 end", {}},
        {"previous month", "2024-02-01|2024-02-29 end", {2024, 3, 31}},
        {"previous 3 months", "2024-02-01|2024-04-30 end", {}},
        {"previous quarter", "2024-01-01|2024-03-31 end", {2024, 6, 30}},
        {"previous quarter", "2023-10-01|2023-12-31 end", {2024, 1, 15}},
        {"current year", "2024-01-01|2024-05-15 end", {}},
        {"previous year", "2023-01-01|2023-12-31 end", {}},
    };
    for (const auto &[name, period, day] : cases) {
        const QDateTime now = day.isValid() ? QDateTime(day, wednesday.time()) : wednesday;
        EXPECT_EQ(resolved(QString(";%1;%1").arg(name), now), QString("||%1|").arg(period)) << name;
    }
}

TEST(Resolve, CriteriaAreToldByTheirFormAndKeepTheirPlaces) {
    // The form of the fields tells their meaning: 2001;2002 is a card range, 2023 alone a year,
    // 2024;2 a year and month. Dates are read month first, so 31/12/2024 fails. A single "current
    // year" covers the whole year, unlike the repeated form above. A last field of 0 means gross.
    const char *cases[][2] = {
        {"", "||||"},
        {";2001;2002", "2001|2002|||"},
        {";2001;", "2001||||"},
        {";2023", "||2023-01-01|2023-12-31 end|"},
        {";previous year", "||2023-01-01|2023-12-31 end|"},
        {";0*;z*;current year", "0*|z*|2024-01-01|2024-12-31 end|"},
        {";;9*;2024;2", "|9*|2024-02-01|2024-02-29 end|"},
        {";01;;previous month", "01||2024-04-01|2024-04-30 end|"},
        {";today;today;yesterday;yesterday", "today|today|2024-05-14|2024-05-14 end|"},
        {";1;2;2/1/2024;3/4/2024", "1|2|2024-02-01|2024-03-04 end|"},
        {";01-42-5310;01-42-5310;previous month", "01-42-5310|01-42-5310|2024-04-01|2024-04-30 end|"},
        {";2/1/2024 ;3/4/2024 ", "||2024-02-01|2024-03-04 end|"},
        {";6/1/2024 12:30:00 AM;6/2/2024 12:00:00 AM", "||2024-06-01 00:30:00|2024-06-02|"},
        {";12/01/2024 12:00:00 AM;12/31/2024 11:59:59 PM;0", "||2024-12-01|2024-12-31 end|gross"},
        {";3/8/2026 2:00:00 AM;3/8/2026 2:59:00 AM",
         "||2026-03-08 02:00:00|2026-03-08 02:59:00|"},  // skipped here
        {";yesterday;yesterday;1", "||2024-05-14|2024-05-14 end|"},
        {";today;yesterday", "998"},
        {";0*;9*;today;1/1/2024", "998"},
        {";0*;9*;previous 2 months", "998"},
        {";0*;9*;Today;Today", "998"},
        {";0*;9*;;5", "998"},
        {";0*;9*;2024;13", "998"},
        {";0*;9*;31/12/2024;31/12/2024", "998"},
        {";31/12/2024;31/12/2024", "998"},
        {";31.12.2024 ;31.12.2024 ", "998"},
    };
    for (const auto &[criteria, expected] : cases)
        EXPECT_EQ(resolved(criteria), QString(expected)) << criteria;
}
