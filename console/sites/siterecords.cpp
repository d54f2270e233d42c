/*
 * Keeps the records that hang on a site's id in step when a site is added, renumbered or removed,
 * and works out the controller flags of the system settings. The Site row itself is left to the
 * caller. Two lists of tables drive the work: rows in goesWithSite are deleted with their site,
 * rows in fuellings prevent the deletion, and a renumbering takes both along.
 */
#include "siterecords.h"

#include "console/shell/renumberarchived.h"
#include "domain/archive.h"
#include "domain/systemsettings.h"
#include "texts/console/databases.h"
#include "texts/console/sites.h"

namespace console {

SiteIdEntry siteIdFrom(const QString &entry) {
    if (entry.trimmed().isEmpty()) return {entry, Text::SiteIdRequired};
    bool isNumber;
    // Both "7" and "007" give 007. Text that is no number, a negative one and anything from 100 on
    // are refused with the same message; 0 passes as 000.
    const uint number = entry.toUInt(&isNumber);
    if (!isNumber || number > 99) return {entry, Text::SiteIdTooHigh};
    return {QString::number(number).rightJustified(3, '0')};
}

QString Site::titled(const QString &window) const {
    return (window + " - Site " + id + ' ' + name).trimmed();
}

/// What belongs to a site without a relation of the database that would see to it.
static const QStringList goesWithSite = {"SiteConnectInfo", "SiteEmps", "SitePumps", "SitePollLog"};
static const QStringList fuellings = {"Transactions", "TransIncomplete"};

static void forgetSite(Database db, const QString &site) {
    for (const QString &table : goesWithSite) db.execute("DELETE FROM " + table + " WHERE SiteID = ?", site);
}

void addSiteSettings(Database db, const QString &site) {
    forgetSite(db, site);  // what a deleted site with this id may have left
    db.execute("INSERT INTO SiteConnectInfo (SiteID) VALUES (?)", site);
}

void renumberSite(Workspace &workspace, Database db, const QString &site, const QString &id) {
    const QString change = "SET SiteID = ? WHERE SiteID = ?";
    // Leftovers under the new id go first, or they would mix with the rows that are about to get
    // it.
    forgetSite(db, id);
    // By this text the import finds an incomplete transaction that comes again.
    db.execute(
        "UPDATE TransIncomplete SET TextRec = ?1 || substr(TextRec, 1 + length(?2))"
        " WHERE SiteID = ?2 AND TextRec LIKE ?2 || '%'",
        id, site);
    // SiteID changes only now, because the statement above still finds its rows by the old one.
    // When 005 becomes 012, that statement turns a TextRec of 005ABC into 012ABC.
    for (const QString &table : goesWithSite + fuellings)
        db.execute("UPDATE " + table + ' ' + change, id, site);
    renumberArchived(workspace, db, archivedTables(), change, {id, site});
}

static bool hasFuellings(const Database &db, const QString &site) {
    const auto standsIn = [&](const Database &file, const QString &table) {
        return !file.value("SELECT 1 FROM " + table + " WHERE SiteID = ? LIMIT 1", site).isNull();
    };
    for (const QString &table : fuellings)
        if (standsIn(db, table)) return true;
    // The archive is opened only when the current tables hold nothing of the site. Without an
    // archive the answer is no.
    Workspace reading;
    const std::optional<Database> archive = openArchive(reading, db, Workspace::ReadOnly);
    return archive && standsIn(*archive, "Transactions");
}

void removeSiteSettings(Database db, const QString &site) {
    // Checked before anything is deleted, so a refused removal leaves the site's records
    // untouched.
    if (hasFuellings(db, site)) throw Error(ErrorNumber::RelatedRecords, text(Text::SiteIsInUse));
    forgetSite(db, site);
}

namespace {
constexpr struct {
    const char *column;
    bool SystemSettings::*flag;
    bool (*isMember)(const ControllerType &);
} families[] = {
    {"AnyBank", &SystemSettings::AnyBank, [](const auto &type) { return type.networks; }},
    {"AnyMulti", &SystemSettings::AnyMulti, [](const auto &type) { return type.multiTrucking; }},
    {"Any6100s", &SystemSettings::Any6100s, [](const auto &type) { return type.family == type.TW6100; }},
    {"AnyR410", &SystemSettings::AnyR410, [](const auto &type) { return type.family == type.R410; }},
    {"DADIDEV", &SystemSettings::DADIDEV,
     [](const auto &type) { return type.code == SystemCode::R7300ChipKeys; }},
};
}  // namespace

void SiteUpdateSysSettings(Database db, SystemSettings &flags) {
    std::vector<ControllerType> inUse;
    for (const Row &row : db.read("SELECT DISTINCT System FROM Site"))
        inUse.push_back(controllerType(row[0].toString()));
    // Over an empty list any_of gives false, which would clear each flag.
    if (inUse.empty()) return;
    for (const auto &[column, flag, isMember] : families) {
        flags.*flag = std::any_of(inUse.begin(), inUse.end(), isMember);
        // The flag is set in memory and in the database alike. The column comes from the table
        // above and is put into the text, since a placeholder can stand only for a value.
        db.execute(QString("UPDATE SystemSettings SET %1 = ?").arg(column), flags.*flag);
    }
}

}  // namespace console
