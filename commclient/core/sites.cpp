/*
 * Reads the sites from the database, each with a ready ConnectRequest. A site's own row comes
 * first, then its rows in SiteConnectInfo and SiteGauge, either of which may be missing.
 * hasConnectInfo and a GaugeType other than 0 record what was found, and SiteJob refuses commands
 * on the strength of them. The database is opened read-only, and nothing is kept between calls.
 */
#include "sites.h"

#include "domain/controllers.h"
#include "domain/reservedsite.h"
#include "platform/database/database.h"

namespace commclient {

namespace {
// Serves both tables, so SiteConnectInfo and SiteGauge must name these five columns alike.
ConnectRequest::Line lineOf(const Row &row) {
    return {row["Baud"].toString(), row["Parity"].toString(), row["Length"].toString(),
            row["StopBits"].toString(), row["Port"].toString()};
}

void readConnectInfo(const Row &row, ConnectRequest &request) {
    request.SiteLine = lineOf(row);
    request.PreDialStr = row["PreDialStr"].toString();
    request.SitePhone = row["SitePhone"].toString().trimmed();
    request.PostDialStr = row["PostDialStr"].toString();
    request.InActiveTimeout = row["InActiveTimeout"].toString().trimmed();
    // Rests on the trimmed number: a SitePhone of two blanks becomes empty and gives "Y", while
    // "555" gives "N".
    request.isdirect = request.SitePhone.isEmpty() ? "Y" : "N";
    request.LoginName = row["LogInName"].toString();
    request.Password1 = row["Password1"].toString();
    request.Password2 = row["Password2"].toString();
}

void readGauge(const Row &row, ConnectRequest &request) {
    request.GaugeType = row["GaugeType"].toInt();
    request.ConnectMethod = row["ConnectMethod"].toInt();
    request.GaugePhone = row["GaugePhone"].toString().trimmed();
    request.GaugeLine = lineOf(row);
    request.SwitchStr = row["SwitchStr"].toString();
    request.SecCode = row["SecCode"].toString();
    request.SupportsRec = row["SupportsRec"].toBool() ? "1" : "0";
}
}  // namespace

bool Site::isR410() const {
    return request.Systype == SystemCode::R410;
}

std::vector<Site> readSites(const QString &databasePath) {
    Workspace workspace("Conduit");
    const Database db = workspace.open(databasePath, Workspace::ReadOnly);
    std::vector<Site> sites;
    for (const Row &row : db.read("SELECT * FROM Site WHERE SiteId <> ? ORDER BY SiteId", ReservedSite)) {
        // The reference holds only until the next emplace_back(), which may move the vector's
        // elements.
        Site &site = sites.emplace_back();
        site.id = site.request.SiteID = row["SiteId"].toString();
        site.name = row["Name"].toString();
        site.updatesCardsAfterPoll = row["UpdateCrdAftrPoll"].toBool();
        site.clearsAfterPoll = row["ClearTransAftrPoll"].toBool();
        site.request.Systype = row["System"].toString().toInt();
        // Stands for sites without a gauge row; readGauge() replaces it where there is one.
        site.request.SupportsRec = "0";
        // Should a site have several rows, the last one read wins.
        for (const Row &info : db.read("SELECT * FROM SiteConnectInfo WHERE SiteID = ?", site.id)) {
            readConnectInfo(info, site.request);
            site.hasConnectInfo = true;
        }
        for (const Row &gauge : db.read("SELECT * FROM SiteGauge WHERE SiteID = ?", site.id))
            readGauge(gauge, site.request);
    }
    return sites;
}

}  // namespace commclient
