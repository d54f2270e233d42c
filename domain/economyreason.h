#pragma once

/// What the fuel economy leaves in a transaction's `ODReason`. Null there: it has yet to be calculated. The
/// codes 1 to 4 are the import's, for odometer entries that it doubts.
namespace EconomyReason {
inline constexpr int NoFuel = -1;  // the product doesn't count
inline constexpr int Calculated = 0;
inline constexpr int UnfitEconomy = 5;
inline constexpr int RunsBackwards = 6;
}  // namespace EconomyReason
