#pragma once

/// The files in the database's folder that the communication server fills and the converter imports.
namespace ExchangeFile {
inline constexpr char R410Capture[] = "r410.trn";
inline constexpr char R7300Capture[] = "r7300.trn";
inline constexpr char GaugeReport[] = "Gauge.dat";
inline constexpr const char *All[] = {R410Capture, R7300Capture, GaugeReport};

/// The line that ends a site's block in an R7300's capture file and in the gauge report.
inline constexpr char BlockEnd[] = "***END***";
}  // namespace ExchangeFile
