#pragma once

/// What stands in one of a fuelling's two card fields.
enum class FuellingCard { None, Vehicles, Others };

/// Whose the odometer entry is: that of the second card, unless there is none or only the first is a
/// vehicle's. The fuel economy and the reports follow the same rule, and apply it to former holders of a
/// number too.
constexpr bool isOdometerOfFirstCard(FuellingCard first, FuellingCard second) {
    using enum FuellingCard;
    return second == None || (first == Vehicles && second != Vehicles);
}
