/*
 * Checks whether an event can run and gathers what its run needs. prepareJob() tests the event's
 * own fields first, then opens its database for the settings and the reports or sites. It returns
 * either a complete job or an obstacle, whose cause tells the engine whether to disable the event.
 */
#include "job.h"

#include "domain/controllers.h"
#include "domain/reservedsite.h"
#include "platform/system/files.h"

#include <algorithm>

namespace scheduler {

std::vector<Site> sitesFor(Kind kind, const Database &db) {
    std::vector<Site> sites;
    // The left join keeps sites without a gauge row; their empty type reads as 0, so they count as
    // having no gauge.
    for (const Row &row : db.read("SELECT Site.SiteId, Name, GaugeType, UpdateCrdAftrPoll, System FROM Site"
                                  " LEFT JOIN SiteGauge USING (SiteId) WHERE Site.SiteId <> ? ORDER BY 1",
                                  ReservedSite)) {
        const Site site{row[0].toString(), row[1].toString(), row[2].toInt() != 0, row[3].toBool()};
        const bool isR410 = row[4].toInt() == SystemCode::R410;
        if (kind == Kind::Gauge && !site.hasGauge) continue;
        if (isR410 && (kind == Kind::SystemBackup || kind == Kind::UpdateCards)) continue;
        sites.push_back(site);
    }
    return sites;
}

QStringList reportNames(const Database &db) {
    QStringList names;
    for (const Row &row : db.read("SELECT RptName FROM CannedControl")) names += row[0].toString();
    return names;
}

// Commas also occur inside a report's own parameters, so a part opens a new report only if it
// begins with a known name. With the names Daily and Sales, "Daily;1,2,Sales" gives "Daily;1,2"
// and "Sales". The first part opens a report whatever its name.
QStringList splitReports(const QString &parameters, const QStringList &names) {
    QStringList reports;
    for (const QString &part : parameters.split(','))
        if (reports.isEmpty() || names.contains(part.section(';', 0, 0)))
            reports += part;
        else
            reports.last() += ',' + part;
    return reports;
}

/// A site that has gone from the database stays in the list, so that its failure is seen.
static std::vector<Site> sitesOf(const KELTEvent &event, const Database &db) {
    const std::vector<Site> known = sitesFor(event.kind(), db);
    if (event.Parameters == text(Text::AllSites)) return known;
    std::vector<Site> sites;
    for (const QString &id : event.Parameters.split(',')) {
        const auto found = std::ranges::find(known, id, &Site::id);
        sites.push_back(found == known.end() ? Site{id} : *found);
    }
    return sites;
}

std::variant<Job, Obstacle> prepareJob(const KELTEvent &event) {
    const auto invalid = [&](Obstacle::Cause cause, const QString &why) {
        return Obstacle{cause, "Invalid event: '" + event.Name + "' " + why};
    };
    const QString path = "'" + event.MainDBPath + "'";
    if (!event.StartTime.isValid()) return invalid(Obstacle::BadSchedule, "parameter - no start time.");
    // A linked event starts after its predecessor, so its interval isn't checked.
    if (!event.isLinked() && event.Every > 0 && !intervalWords().contains(event.Interval))
        return invalid(Obstacle::BadSchedule, "parameter - unknown interval: '" + event.Interval + "'");
    if (!fileExists(event.MainDBPath))
        return invalid(Obstacle::NoDatabase, "parameter - wrong database path: " + path);

    Job job{event};
    try {
        const Database db = Workspace().open(actualPath(event.MainDBPath));
        job.settings = GetSystemSettings(db);
        if (event.kind() == Kind::Report) job.reports = splitReports(event.Parameters, reportNames(db));
        // Returns before the test for an empty site list, which would refuse every report and
        // export.
        if (!worksOnSites(event.kind())) return job;
        job.sites = sitesOf(event, db);
    } catch (const Error &error) {
        // Errors other than damage may pass, so they get the cause that leaves the event enabled.
        if (!isDamage(error))
            return Obstacle{Obstacle::OutOfReach, "Event '" + event.Name + "' failed: " + error.text()};
        return invalid(Obstacle::BadDatabase, "parameter - corrupted database: " + path);
    }
    if (job.sites.empty()) return invalid(Obstacle::NoSites, "- no sites to operate on.");
    return job;
}

// Decides whether a failed read disables the event: an error number added to this list will do so.
bool isDamage(const Error &error) {
    using namespace ErrorNumber;
    return QList<int>{NotADatabase, DatabaseDamaged, TableNotFound, UnknownName, ItemNotFound}.contains(
        error.number());
}

}  // namespace scheduler
