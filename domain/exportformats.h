#pragma once

/// The types of file that transactions are exported to: each with its name in the Save As dialog, and in
/// the scheduler's description of an event. Stored parameters know a type by its place here, counted from
/// 1: a new one goes to the end.
#define HALCYON_EXPORT_FORMATS(FORMAT)                              \
    FORMAT(Csv, "ASCII CSV (*.csv)", "ASCII CSV")                   \
    FORMAT(Sdf, "ASCII SDF (*.sdf)", "ASCII SDF")                   \
    FORMAT(Html, "HTML (*.html;*.htm)", "HTML")                     \
    FORMAT(LongCsv, "Extended ASCII CSV (*.csv)", "Extd ASCII CSV") \
    FORMAT(LongSdf, "Extended ASCII SDF (*.sdf)", "Extd ASCII SDF") \
    FORMAT(LongHtml, "Extended HTML (*.html;*.htm)", "Extd HTML")   \
    FORMAT(DBase, "dBASE IV (*.dbf)", "dBASE IV")                   \
    FORMAT(FoxPro, "FoxPro 2.5 (*.dbf)", "FoxPro 2.5")              \
    FORMAT(Dru, "R5600/DRU (*.txt)", "R5600")                       \
    FORMAT(M4, "R5600/M4 Fleet Maint (*.txt)", "R5600/M4 Fleet")    \
    FORMAT(Lotus, "Lotus 1-2-3 WK3 (*.wk3)", "Lotus 1-2-3 WK3")     \
    FORMAT(Excel, "MS Excel 5.0 (*.xls)", "MS Excel 5.0")           \
    FORMAT(Paradox, "Paradox 4.x (*.db)", "Paradox 4.x")            \
    FORMAT(Postman, "Postman/VMAS (*.)", "Postman/VMAS")            \
    FORMAT(Norland, "Norland Freight (*.txt)", "Norland Frieght")   \
    FORMAT(Brisco, "Brisco/Esso (*.txt)", "Brisco (Esso)")

enum class ExportType {
#define HALCYON_FORMAT(type, name, shortName) type,
    HALCYON_EXPORT_FORMATS(HALCYON_FORMAT)
#undef HALCYON_FORMAT
};

struct ExportFormat {
    ExportType type;
    const char *name;  // with its patterns
    const char *shortName;
};

inline constexpr ExportFormat ExportFormats[] = {
#define HALCYON_FORMAT(type, name, shortName) {ExportType::type, name, shortName},
    HALCYON_EXPORT_FORMATS(HALCYON_FORMAT)
#undef HALCYON_FORMAT
};

/// By the number that parameters store; none for another number.
inline const ExportFormat *findExportFormat(int number) {
    for (const ExportFormat &format : ExportFormats)
        if (int(format.type) + 1 == number) return &format;
    return nullptr;
}
