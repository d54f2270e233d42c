/*
 * Reads and writes the SitePumps rows of a single site, each holding a pump number and the tanks
 * that its hoses draw from. Rows become Pump values in all, and valuesOf turns a Pump back into
 * the values that add and change bind. Each statement is limited to m_siteId.
 */
#include "sitepumps.h"

#include "console/sites/sitetanks.h"
#include "texts/console/equipment.h"

namespace console {

// The order matters: all reads the fields by index, and valuesOf lists its values to match.
// Another hose would also need a higher Pump::Hoses and more placeholders in add and change.
static const QString Columns = "Pump, Hose1, Hose2, Hose3, Hose4, Hose5, Hose6, Hose7, Hose8";

QStringList SitePumps::numbers() {
    QStringList numbers;
    // The padding makes 7 into "07", so that sorting the numbers as text also sorts them by value.
    for (int number = 1; number <= 99; ++number) numbers << QString::number(number).rightJustified(2, '0');
    return numbers;
}

std::vector<Pump> SitePumps::all() const {
    std::vector<Pump> pumps;
    for (const Row &row :
         m_db.read("SELECT " + Columns + " FROM SitePumps WHERE SiteId = ? ORDER BY Pump", m_siteId)) {
        pumps.push_back({row[0].toString()});
        for (int hose = 0; hose < Pump::Hoses; ++hose) pumps.back().tanks[hose] = row[hose + 1].toString();
    }
    return pumps;
}

bool SitePumps::has(const QString &number) const {
    return !m_db.value("SELECT 1 FROM SitePumps WHERE SiteId = ? AND Pump = ?", m_siteId, number).isNull();
}

QString SitePumps::FirstFreePump() const {
    // Asks the database once for each number up to the first gap: with 01, 02 and 04 taken, the
    // third query returns "03".
    for (const QString &number : numbers())
        if (!has(number)) return number;
    return {};
}

std::vector<SitePumps::Tank> SitePumps::tanks() const {
    // IS NOT also keeps tanks whose type is Null, which <> would drop. The cast puts tank "2"
    // before "10".
    const char *select =
        "SELECT TankID, Products.Description"
        " FROM SiteTanks JOIN Products ON SiteTanks.ProdID = Products.ProdId"
        " WHERE SiteID = ? AND Ttype IS NOT ? ORDER BY CAST(TankID AS INTEGER)";
    std::vector<Tank> tanks;
    for (const Row &row : m_db.read(select, m_siteId, int(TankType::ManifoldSlave)))
        tanks.push_back({row[0].toString(), row[1].toString()});
    return tanks;
}

/// The values for `Columns`, then the site. An unused hose is Null, except the first.
std::vector<Value> SitePumps::valuesOf(const Pump &pump) const {
    std::vector<Value> values = {pump.number, pump.tanks[0]};
    for (int hose = 1; hose < Pump::Hoses; ++hose)
        values.push_back(pump.tanks[hose].isEmpty() ? Value() : pump.tanks[hose]);
    // One number, eight hoses and the site make the ten values of the INSERT. The UPDATE takes the
    // same ten, the site falling to its WHERE, and change adds the old number as the eleventh.
    values.push_back(m_siteId);
    return values;
}

void SitePumps::add(const Pump &pump) {
    m_db.executeWith("INSERT INTO SitePumps (" + Columns + ", SiteId) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
                     valuesOf(pump));
}

void SitePumps::change(const QString &number, const Pump &pump) {
    std::vector<Value> values = valuesOf(pump);
    values.push_back(number);
    const QString update = "UPDATE OR REPLACE SitePumps SET (" + Columns + ") = (?, ?, ?, ?, ?, ?, ?, ?, ?)" +
                           " WHERE SiteId = ? AND Pump = ?";
    // No row changed means that the pump is no longer there, so the caller gets an error and not a
    // silent loss.
    if (!m_db.executeWith(update, values))
        throw Error(ErrorNumber::RecordDeleted, text(Text::PumpIsGone).arg(number));
}

void SitePumps::remove(const QString &number) {
    m_db.execute("DELETE FROM SitePumps WHERE SiteId = ? AND Pump = ?", m_siteId, number);
}

}  // namespace console
