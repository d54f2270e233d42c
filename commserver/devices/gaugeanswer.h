#pragma once

#include <QByteArrayList>

namespace commserver {

/// The bytes that frame a gauge's requests and answers.
inline constexpr char startOfHeading = 1, endOfText = 3;

/// The requests for all tanks; their first four characters are the kinds of the gauge report's entries.
inline constexpr char inventoryRequest[] = "i20100", deliveriesRequest[] = "i20200",
                      adjustedDeliveriesRequest[] = "i20B00";

/// The entries of the gauge report for the answer to a request, from SOH to ETX and without parity bits.
/// ERR_GAUGE_CHECKSUM where it was damaged on its way, ERR_UNKNOWN_RESPONSE for a refusal or nonsense.
QByteArrayList reportEntries(const QByteArray &request, const QByteArray &answer);

}  // namespace commserver
