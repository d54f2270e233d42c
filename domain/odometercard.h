#pragma once

#include "platform/database/value.h"

class Database;

/// What stands in one of a fuelling's two card fields.
enum class FuellingCard { None, Vehicles, Others };

/// Whose the odometer entry is: that of the second card, unless there is none or only the first is a
/// vehicle's. The fuel economy and the reports follow the same rule, and apply it to former holders of a
/// number too.
constexpr bool isOdometerOfFirstCard(FuellingCard first, FuellingCard second) {
    using enum FuellingCard;
    return second == None || (first == Vehicles && second != Vehicles);
}

/// When an operator last typed the odometer reading of a card; Null if never. An import keeps that reading
/// until a later fuelling has one.
Value odometerTypedAt(const Database &db, const QString &cardNumber);
void setOdometerTypedAt(const Database &db, const QString &cardNumber, const Moment &moment);
