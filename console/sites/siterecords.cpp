#include "siterecords.h"

#include "domain/systemsettings.h"
#include "texts/console/sites.h"

namespace console {

SiteIdEntry siteIdFrom(const QString &entry) {
    if (entry.trimmed().isEmpty()) return {entry, Text::SiteIdRequired};
    bool isNumber;
    const uint number = entry.toUInt(&isNumber);
    if (!isNumber || number > 99) return {entry, Text::SiteIdTooHigh};
    return {QString::number(number).rightJustified(3, '0')};
}

QString Site::titled(const QString &window) const {
    return (window + " - Site " + id + ' ' + name).trimmed();
}

/// What belongs to a site without a relation of the database that would see to it.
static const QString siteSettings[] = {"SiteConnectInfo", "SiteEmps", "SitePumps"};
static const QString siteHistory[] = {"Transactions", "TransIncomplete", "SitePollLog"};

static void forgetSettings(Database db, const QString &site) {
    for (const QString &table : siteSettings) db.execute("DELETE FROM " + table + " WHERE SiteID = ?", site);
}

void addSiteSettings(Database db, const QString &site) {
    forgetSettings(db, site);  // that a deleted site with this id may have left
    db.execute("INSERT INTO SiteConnectInfo (SiteID) VALUES (?)", site);
}

void renumberSite(Database db, const QString &site, const QString &id) {
    forgetSettings(db, id);
    db.execute("DELETE FROM SitePollLog WHERE SiteID = ?", id);
    for (const auto *tables : {&siteSettings, &siteHistory})
        for (const QString &table : *tables)
            db.execute("UPDATE " + table + " SET SiteID = ? WHERE SiteID = ?", id, site);
}

void removeSiteSettings(Database db, const QString &site) {
    if (!db.value("SELECT 1 FROM Transactions WHERE SiteID = ? LIMIT 1", site).isNull())
        throw Error(ErrorNumber::RelatedRecords, "The site can't be deleted, because it has transactions.");
    forgetSettings(db, site);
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
    if (inUse.empty()) return;
    for (const auto &[column, flag, isMember] : families) {
        flags.*flag = std::any_of(inUse.begin(), inUse.end(), isMember);
        db.execute(QString("UPDATE SystemSettings SET %1 = ?").arg(column), flags.*flag);
    }
}

}  // namespace console
