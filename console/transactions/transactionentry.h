#pragma once

#include "console/shell/recordeditor.h"
#include "platform/database/database.h"
#include "platform/system/texts.h"

#include <optional>

namespace console {

/// The rules for a transaction that the operator enters or corrects.

/// Each gives what was typed as it is to be shown and stored, or an Error that tells why it is refused.
QString enteredPrice(const QString &typed);
QString enteredQuantity(const QString &typed);
QString enteredProduct(const QString &typed);
QString totalOf(const QString &quantity, const QString &price);

bool needsPump(const QString &siteId);

/// The entries that a transaction can't do without.
struct TransactionEntry {
    QString siteId, number, card1, pump, product, price, quantity;

    struct Refusal {
        QString TransactionEntry::*entry;
        TextEntry message;
    };
    std::optional<Refusal> refusal(TransactionMode mode) const;  // the first one
};

/// The cards of a transaction, and what follows from them. The vehicle's account comes first, else the
/// driver's, as in an import.
struct TransactionCards {
    QString card1, card2;
    QString driverName, vehicleName;
    QString account, accountName;
    bool takesSecondCard = true;

    void firstChosen(const Database &db, TransactionMode mode);
    void secondChosen(const Database &db);
};

/// "M001" is the first one that is entered by hand for a site and a day. Archived ones count too.
QString nextManualNumber(const Database &db, const QString &siteId, QDate day);
/// Whether the archive has another row with the same key, which would keep this one from moving there.
bool isInArchive(const Database &db, Recordset &transaction);

/// Sets the flags that tell how the row came to be as it is.
void markAsEntered(Recordset &transaction, TransactionMode mode);

}  // namespace console
