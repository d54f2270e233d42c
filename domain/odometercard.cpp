/*
 * Keeps the moment of a typed odometer reading as a database property whose name holds the card
 * number; a missing property reads as Null.
 */
#include "odometercard.h"

#include "platform/database/schema.h"

// The table Card has no field for it.
static QString typedAt(const QString &cardNumber) {
    return "OdometerTypedAt " + cardNumber;
}

Value odometerTypedAt(const Database &db, const QString &cardNumber) {
    return Schema(db).findProperty(typedAt(cardNumber)).value_or(Value());
}

void setOdometerTypedAt(const Database &db, const QString &cardNumber, const Moment &moment) {
    Schema(db).setProperty(typedAt(cardNumber), moment);
}
