/*
 * Turns a ReportOrder into pages. makeReport() links the queries to the databases, binds the key
 * range and the period as parameters, puts both into words for the heading and hands all to
 * makePages(). A tank reconciliation is rebuilt before that. If no pages come out, it checks
 * whether the data lies in the other database or still awaits archiving, and throws instead of
 * claiming that there is none. Reports of an error log take a short way of their own.
 */
#include "makereport.h"

#include "domain/archive.h"
#include "platform/reports/makepages.h"
#include "platform/system/files.h"
#include "reportlink.h"
#include "tankrec.h"
#include "texts/domain/folder.h"
#include "texts/runner/making.h"

#include <QFileInfo>
#include <QLocale>
#include <QRegularExpression>

namespace runner {

namespace {
/// The bounds of a range of keys. An empty one is open.
struct KeyRange {
    QString first, last;
    bool lastIsStart = false;  // every key that begins with it belongs to the range

    KeyRange(const ReportCriteria &criteria, const QString &keys)
        : first(criteria.rangeFrom.section('*', 0, 0)), last(criteria.rangeTo) {
        constexpr qsizetype filledUp = 20;
        // A bound that was filled up with "z" to 20 characters gets its "*" back: "0124" and
        // sixteen "z" become "0124*". A shorter one that ends in "z" is taken as it was typed.
        if (last.size() == filledUp && last.endsWith('z')) {
            while (last.endsWith('z')) last.chop(1);
            last += '*';
        }
        lastIsStart = last.contains('*');
        last = last.section('*', 0, 0);

        // "0*" to "9*", or to "z*" for accounts, is how one asks for all, those without a key too.
        if (lastIsStart && (last.toLower() == "z" || (last == "9" && keys != "accounts"))) last.clear();
        // Opens the range downwards as well, so that empty keys, which sort before "0", are found.
        // With an upper bound left, as in "0*" to "50*", the "0" stays.
        if (first == "0" && last.isEmpty()) first.clear();
    }

    // U+FFFD sorts behind the characters of usual keys: "0124*" ends at "0124" with it appended
    // and so takes in "01249". Without the "*" the bound is exact, and an open one is U+FFFD
    // alone.
    QString upperBound() const { return last.isEmpty() || lastIsStart ? last + QChar(0xfffd) : last; }

    // For "cards", equal bounds "0124" give "Card 0124", and "0124*" twice gives "Card 0124…".
    // Dropping the last letter for the singular needs a plural in "s" as the layout's range.
    QString inWords(const QString &keys) const {
        const QString to = lastIsStart ? last + "…" : last, name = keys.left(1).toUpper() + keys.mid(1);
        if (last.isEmpty()) return first.isEmpty() ? "All " + keys : name + " from " + first;
        if (first.isEmpty() || first == "0") return name + " up to " + to;
        return first == last ? name.chopped(1) + ' ' + to : name + ' ' + first + " to " + to;
    }
};

QString periodInWords(const QDateTime &from, const QDateTime &to) {
    const auto words = [](const QDateTime &moment, const char *format) {
        return QLocale::c().toString(moment, QString(format));
    };
    constexpr auto exactly = "MM/dd/yyyy HH:mm:ss", day = "MMMM d, yyyy";
    if (!to.isValid()) return from.isValid() ? "From " + words(from, exactly) : QString();
    if (!from.isValid()) return "Until " + words(to, exactly);
    // Unless both ends fall on whole days, the times are shown, since the shorter forms below
    // would hide them.
    if (from.time() != QTime(0, 0) || to.time() < QTime(23, 59, 59))
        return words(from, exactly) + " to " + words(to, exactly);

    // Comparing the day after the end with the start plus a year or a month gets leap years and
    // the lengths of months right: June 1 to June 30 has July 1 as `after` and reads as the month
    // alone.
    const QDate first = from.date(), after = to.date().addDays(1);
    if (first.dayOfYear() == 1 && after == first.addYears(1)) return words(from, "'Year' yyyy");
    if (first.day() == 1 && after == first.addMonths(1)) return words(from, "MMMM yyyy");
    return first == to.date() ? words(from, day) : words(from, day) + " to " + words(to, day);
}

bool isIncomplete(const ReportOrder &order, QDate from, QDate to) {
    // For a report on the main database the answer is no without opening anything.
    return order.archive && awaitsArchiving(Workspace().open(order.database, Workspace::ReadOnly), from, to);
}

/// A period that reaches across the last archiving lies in two databases, and a report reads only one.
QString sourceInWords(const ReportOrder &order, QDate from, QDate to) {
    const QDate last = lastArchiveDate(Workspace().open(order.database, Workspace::ReadOnly));
    const QString through = " through " + QLocale::c().toString(last, u"MM/dd/yyyy");
    if (isIncomplete(order, from, to))
        return "Archived data" + through + ", incomplete: export, then archive again through that day";
    // The last archived day is named only if the period goes beyond it. Below, for the main
    // database, it is named only if the period begins on or before it, which an open start does as
    // soon as anything was archived.
    if (order.archive) return "Archived data" + (last.isValid() && to > last ? through : QString());
    return last.isValid() && from <= last ? "Without the data archived" + through : QString();
}

std::map<QString, QString> wordsOf(const Database &queries) {
    std::map<QString, QString> words;
    // The columns' names are the keys; of several rows the last would win.
    for (const Row &row : queries.read("SELECT * FROM Words"))
        for (int i = 0; i < row.size(); ++i) words[row.name(i)] = row[i].toString();
    return words;
}
}  // namespace

Pages makeReport(const ReportOrder &order, const Progress &progress, const PageNews &news) {
    if (!fileExists(order.layout)) throw Error(ERR_NO_LAYOUT, text(Text::LayoutMissing) + order.layout);
    const ReportLayout layout = ReportLayout::load(order.layout);
    const QString name = QFileInfo(actualPath(order.layout)).completeBaseName();
    // The order's database is the log itself here. The report queries aren't linked, and the
    // criteria are ignored.
    if (name.startsWith('e')) {
        const ReportInput log{.database = Workspace().open(order.database, Workspace::ReadOnly),
                              .criteria = "Logged in " + QFileInfo(order.database).fileName(),
                              .paper = order.paper};
        return makePages(layout, log, progress, news);
    }

    const ReportCriteria &criteria = order.criteria;
    const KeyRange range(criteria, layout.range);
    // An open end becomes the earliest or latest year, so that the query can always compare with
    // both.
    const Value from = criteria.from.isValid() ? Value(criteria.from) : Value(QDate(1, 1, 1));
    const Value to = criteria.to.isValid() ? Value(criteria.to) : Value(QDate(9999, 12, 31));
    ReportInput input{.database = linkReportQueries(order.database, order.archive), .paper = order.paper};
    input.parameters = {{"first", range.first}, {"last", range.upperBound()}, {"from", from}, {"to", to}};
    input.words = wordsOf(input.database);

    // The heading names only the criteria that the report's query uses.
    static const QRegularExpression archived("Fuelings|Deliveries|SiteTankInventory");
    const bool reconciles = name.mid(1) == "Tank Reconciliation";
    QStringList inWords;
    const bool hasPeriod = reconciles || layout.query.contains(":from");
    if (hasPeriod) inWords << periodInWords(criteria.from, criteria.to);
    if (!layout.range.isEmpty()) inWords << range.inWords(layout.range);
    if (reconciles) {
        // Must precede makePages(), since the pages show what is rebuilt here.
        input.remarks = ReconcileTanks(
            {input.database, order.database, from, to, criteria.net, order.errorLog}, progress);
        inWords << (criteria.net ? "Net volumes" : "Gross volumes");
    }
    const bool readsArchivedTables = reconciles || layout.query.contains(archived);
    if (readsArchivedTables) inWords << sourceInWords(order, from.toDate(), to.toDate());
    // A part with nothing to say is empty and would leave a separator without words.
    inWords.removeAll(QString());
    input.criteria = inWords.join("   ·   ");
    const Pages pages = makePages(layout, input, progress, news);
    if (pages.count() > 0 || !readsArchivedTables) return pages;

    // "No data" may be untrue.
    if (isIncomplete(order, from.toDate(), to.toDate()))
        throw Error(ERR_REPORT_LINK, text(domain::Text::ArchiveIsIncomplete));
    const QDate lastDay = lastArchiveDate(Workspace().open(order.database, Workspace::ReadOnly));
    // With data archived through March, an empty February from the main database is reported as
    // archived, and an empty April from the archive as not archived. If nothing was ever archived,
    // or the report has no period, the empty pages are returned as they are.
    const bool isArchived = from.toDate() <= lastDay;
    if (hasPeriod && lastDay.isValid() && isArchived != order.archive)
        throw Error(ERR_REPORT_LINK, text(isArchived ? Text::PeriodIsArchived : Text::PeriodIsNotArchived)
                                         .arg(lastDay.toString("MM/dd/yyyy")));
    return pages;
}

std::unique_ptr<ReportJob> startReport(const ReportOrder &order) {
    // The order is copied into the job, because its thread may outlive the caller's.
    return std::make_unique<ReportJob>([order](const Progress &progress, const PageNews &news) {
        return makeReport(order, progress, news);
    });
}

}  // namespace runner
