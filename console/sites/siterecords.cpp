#include "siterecords.h"

#include "console/shell/systemsettings.h"

SiteIdEntry siteIdFrom(const QString &entry) {
    if (entry.trimmed().isEmpty()) return {entry, 5923};
    bool isNumber;
    const uint number = entry.toUInt(&isNumber);
    if (!isNumber || number > 99) return {entry, 5933};
    return {QString::number(number).rightJustified(3, '0')};
}

void addSiteSettings(Database db, const QString &site) {
    // A deleted site with this id may have left its own ones.
    db.execute("INSERT OR REPLACE INTO SiteConnectInfo (SiteID) VALUES (?)", site);
}

void renumberSite(Database db, const QString &site, const QString &id) {
    for (const QString table : {"SiteConnectInfo", "SiteEmps", "SitePumps"})
        db.execute("UPDATE OR REPLACE " + table + " SET SiteID = ? WHERE SiteID = ?", id, site);
}

namespace {
constexpr struct {
    const char *column;
    bool SystemSettings::*flag;
    const char *systems;
} families[] = {
    {"AnyBank", &SystemSettings::AnyBank, "2 8 4 12 9"},
    {"AnyMulti", &SystemSettings::AnyMulti, "4 3 12 11 10"},
    {"Any6100s", &SystemSettings::Any6100s, "9 10"},
    {"AnyR410", &SystemSettings::AnyR410, "5"},
    {"DADIDEV", &SystemSettings::DADIDEV, "7"},
};
}  // namespace

void SiteUpdateSysSettings(Database db, SystemSettings &flags) {
    QStringList inUse;
    for (const Row &row : db.read("SELECT DISTINCT System FROM Site")) inUse << row[0].toString();
    if (inUse.isEmpty()) return;
    for (const auto &[column, flag, systems] : families) {
        const QStringList family = QString(systems).split(' ');
        flags.*flag = std::any_of(family.begin(), family.end(),
                                  [&](const QString &system) { return inUse.contains(system); });
        db.execute(QString("UPDATE SystemSettings SET %1 = ?").arg(column), flags.*flag);
    }
}
