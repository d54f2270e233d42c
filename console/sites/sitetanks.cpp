/*
 * Answers questions about one site's tanks and keeps other tables in step when a tank gets another
 * number or goes. Tanks and pump hoses refer to a tank by its number, held as text, so the queries
 * compare and sort text. Neither renumber() nor freeHoses() touches the tank's own TankID; the
 * caller changes or deletes that row.
 */
#include "sitetanks.h"

#include "console/equipment/sitepumps.h"
#include "console/shell/common.h"
#include "console/shell/renumberarchived.h"
#include "texts/console/sites.h"

#include <algorithm>

namespace console {

// Sorting by length first puts text numbers in numeric order: 2 comes before 10, which plain text
// order would reverse.
Recordset SiteTanks::open() const {
    return m_db.edit("SELECT * FROM SiteTanks WHERE SiteID = ? ORDER BY length(TankID), TankID", m_siteId);
}

QStringList SiteTanks::freeNumbers(const QString &own) const {
    QStringList taken;
    for (const Row &tank : m_db.read("SELECT TankID FROM SiteTanks WHERE SiteID = ?", m_siteId))
        taken << tank[0].toString();
    // A tank's own number has to stay on offer: with 1, 2 and 3 taken and own 2, the list begins
    // 2, 4, 5.
    taken.removeAll(own);
    QStringList numbers;
    for (int number = 1; number <= Most; ++number)
        if (const QString text = QString::number(number); !taken.contains(text)) numbers << text;
    return numbers;
}

QStringList SiteTanks::numbersOf(const std::vector<TankType> &types) const {
    QStringList numbers;
    const char *tanks =
        "SELECT TankID, Ttype FROM SiteTanks WHERE SiteID = ? ORDER BY length(TankID), TankID";
    for (const Row &tank : m_db.read(tanks, m_siteId))
        if (std::find(types.begin(), types.end(), TankType(tank[1].toInt())) != types.end())
            numbers << tank[0].toString();
    return numbers;
}

bool SiteTanks::hasGroups() const {
    constexpr int levelguard2 = 5, levelguard3 = 6;  // in `GaugeTypes`
    const int gauge = m_db.value("SELECT GaugeType FROM SiteGauge WHERE SiteID = ?", m_siteId).toInt();
    return gauge == levelguard2 || gauge == levelguard3;
}

// In each statement ?1 is the new number, ?2 the site and ?3 the old number, so the values must
// stay in this order. The new number has to be free at the site, or moved hoses could no longer be
// told from those already there.
void SiteTanks::renumber(Workspace &workspace, const QString &tank, const QString &number) const {
    const auto change = [](const QString &field) {
        return QString("SET %1 = ?1 WHERE SiteID = ?2 AND %1 = ?3").arg(field);
    };
    const std::vector<Value> values = {number, m_siteId, tank};
    Database db = m_db;
    for (int hose = 1; hose <= Pump::Hoses; ++hose)
        db.executeWith("UPDATE SitePumps " + change("Hose" + QString::number(hose)), values);
    for (const char *field : {"PrimaryTankId", "SecondaryTankId"})
        db.executeWith("UPDATE SiteTanks " + change(field) + " AND TankID <> ?3", values);
    renumberArchived(workspace, db, {"SiteTankDeliveries", "SiteTankInventory"}, change("TankID"), values);
}

void SiteTanks::freeHoses(const QString &tank) const {
    SitePumps pumps(m_db, m_siteId);
    for (Pump pump : pumps.all()) {
        std::ranges::replace(pump.tanks, tank, QString(""));
        pumps.change(pump.number, pump);
    }
}

// The rows follow the order of TankType, so 5 gives the master's text and then the primary's. A
// value outside the table reads as a standard tank.
QString TankTypeText(int type) {
    constexpr TextEntry texts[][2] = {{Text::StandardTank},
                                      {Text::StandardTank, Text::AsPrimary},
                                      {Text::StandardTank, Text::AsSecondary},
                                      {Text::ManifoldMaster},
                                      {Text::ManifoldSlave},
                                      {Text::ManifoldMaster, Text::AsPrimary},
                                      {Text::ManifoldMaster, Text::AsSecondary},
                                      {Text::BlendedTank}};
    if (type < 0 || type >= int(std::size(texts))) type = 0;
    return text(texts[type][0]) + text(texts[type][1]);
}

}  // namespace console
