#pragma once

#include "platform/database/database.h"

namespace console {

/// What a tank is for, as `SiteTanks.Ttype` holds it.
enum class TankType {
    Standard,
    StandardPrimary,  // feeds blended tanks
    StandardSecondary,
    ManifoldMaster,
    ManifoldSlave,  // names its master as its primary tank
    MasterPrimary,
    MasterSecondary,
    Blended  // from a primary and a secondary tank
};

/// The tanks of a site and what they are to each other.
class SiteTanks {
public:
    static constexpr int Most = 32;

    SiteTanks(const Database &db, const QString &siteId) : m_db(db), m_siteId(siteId) {}

    Recordset open() const;  // in the order of their numbers
    /// The numbers that a new tank can have, or the one with this number.
    QStringList freeNumbers(const QString &own = {}) const;
    QStringList numbersOf(const std::vector<TankType> &types) const;
    /// Some gauges report the tanks of a manifold as a group.
    bool hasGroups() const;

    /// Keeps a tank's hoses, its blends or slaves and its archived rows with it when it gets another number.
    /// It belongs inside a transaction of the workspace.
    void renumber(Workspace &workspace, const QString &tank, const QString &number) const;
    /// Frees a deleted tank's hoses, or the next tank with its number would be charged with their sales.
    void freeHoses(const QString &tank) const;

private:
    Database m_db;
    const QString m_siteId;
};

QString TankTypeText(int type);

}  // namespace console
