#include "formats.h"

namespace converter {

std::span<const ExportFormat> exportFormats() {
    using Table = const QString &;
    static constexpr ExportFormat formats[] = {
        {"ASCII CSV (*.csv)", [](Table) { return csvWriter(TableWriter::Base); }},
        {"ASCII SDF (*.sdf)", [](Table) { return sdfWriter(TableWriter::Base); }},
        {"HTML (*.html;*.htm)", [](Table) { return htmlWriter(TableWriter::Base); }},
        {"Extended ASCII CSV (*.csv)", [](Table) { return csvWriter(TableWriter::Extended); }},
        {"Extended ASCII SDF (*.sdf)", [](Table) { return sdfWriter(TableWriter::Extended); }},
        {"Extended HTML (*.html;*.htm)", [](Table) { return htmlWriter(TableWriter::Extended); }},
        {"dBASE IV (*.dbf)", [](Table) { return xbaseWriter(Xbase::DBase); }},
        {"FoxPro 2.5 (*.dbf)", [](Table) { return xbaseWriter(Xbase::FoxPro); }},
        {"R5600/DRU (*.txt)", [](Table) { return druWriter(); }},
        {"R5600/M4 Fleet Maint (*.txt)", [](Table) { return m4Writer(); }},
        {"Lotus 1-2-3 WK3 (*.wk3)", [](Table) { return lotusWriter(); }},
        {"MS Excel 5.0 (*.xls)", excelWriter},
        {"Paradox 4.x (*.db)", [](Table) { return paradoxWriter(); }},
        {"Postman/VMAS (*.)", [](Table) { return postmanWriter(); }},
        {"Norland Freight (*.txt)", [](Table) { return norlandWriter(); }},
        {"Brisco/Esso (*.txt)", [](Table) { return briscoWriter(); }},
    };
    return formats;
}

}  // namespace converter
