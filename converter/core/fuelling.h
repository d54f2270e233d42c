#pragma once

#include "capturerecord.h"
#include "domain/systemsettings.h"
#include "fleet.h"

#include <optional>
#include <span>

namespace converter {

/// A polled transaction as its table holds it.
struct Fuelling : CaptureRecord {
    explicit Fuelling(CaptureRecord record) : CaptureRecord(std::move(record)) {}

    QString siteId;
    QString importSource;  // "S" letter-coded block, "R" R410
    Moment importDate;
    QString acctNum, basicAcctNum, fltLkUserID;
    bool badOd = false;
    std::optional<int> odReason;
    bool networkTrans = false;

    QString reason;   // why it is incomplete; empty for a complete one
    QString textRec;  // the record as it came, to find it again
    Moment pollDate;
};

/// A field of Transactions and TransIncomplete that the import fills.
struct FuellingField {
    const char *name;
    Value (*value)(const Fuelling &);
};
std::span<const FuellingField> fuellingFields();

/// The products, by id, whose fuel counts for fuel economy.
class ProductFlags {
public:
    explicit ProductFlags(const Database &db);  // NoCurrentRecord where the products 01 to 32 aren't there
    bool affectsMPG(const QString &prodId) const;

private:
    std::array<bool, 33> m_affectsMPG{};
};

/// Why the cards or the account aren't those of the fleet; empty where they are. The account is "?"
/// where none is known for `givenAccount`.
QString unknownOwner(Fleet &fleet, const QString &card1, const QString &card2, const QString &account,
                     const QString &givenAccount);

/// What decides whether a record is complete and valid, and to whom it belongs.
struct FuellingRules {
    Fleet &fleet;
    const ProductFlags &products;
    const SystemSettings &settings;
    bool ignoreCardAccountChecking = false;

    /// Fills in what the record itself doesn't say, with the reason where it is incomplete.
    /// `hasUserIds`: the site's single cards come with a user id in place of a second card.
    void apply(Fuelling &fuelling, const CaptureLayout &layout, bool hasUserIds) const;

private:
    QString reasonFor(const Fuelling &fuelling, const CaptureLayout &layout, const QString &account) const;
    void checkOdometer(Fuelling &fuelling) const;
};

}  // namespace converter
