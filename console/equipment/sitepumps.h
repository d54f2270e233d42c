#pragma once

#include "platform/database/database.h"

#include <array>

namespace console {

struct Pump {
    static constexpr int Hoses = 8;

    QString number;                         // "01" to "99"
    std::array<QString, Hoses> tanks = {};  // that the hoses draw from; empty: none
};

/// The pumps of a site.
class SitePumps {
public:
    struct Tank {
        QString id, product;
    };

    SitePumps(const Database &db, const QString &siteId) : m_db(db), m_siteId(siteId) {}

    static QStringList numbers();
    std::vector<Pump> all() const;
    bool has(const QString &number) const;
    QString FirstFreePump() const;    // empty: all are taken
    std::vector<Tank> tanks() const;  // that a hose can draw from

    void add(const Pump &pump);
    /// Where the pump gets another one's number, that one goes, in the same step.
    void change(const QString &number, const Pump &pump);
    void remove(const QString &number);

private:
    std::vector<Value> valuesOf(const Pump &pump) const;

    Database m_db;
    const QString m_siteId;
};

}  // namespace console
