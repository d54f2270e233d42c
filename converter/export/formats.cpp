/*
 * Makes the writer for a type of export file; the long types use the same writers as their short
 * counterparts, but ask for the extended table.
 */
#include "formats.h"

namespace converter {

Writer makeWriter(ExportType type, const QString &table) {
    switch (type) {
        case ExportType::Csv:
            return csvWriter(TableWriter::Base);
        case ExportType::Sdf:
            return sdfWriter(TableWriter::Base);
        case ExportType::Html:
            return htmlWriter(TableWriter::Base);
        case ExportType::LongCsv:
            return csvWriter(TableWriter::Extended);
        case ExportType::LongSdf:
            return sdfWriter(TableWriter::Extended);
        case ExportType::LongHtml:
            return htmlWriter(TableWriter::Extended);
        case ExportType::DBase:
            return xbaseWriter(Xbase::DBase);
        case ExportType::FoxPro:
            return xbaseWriter(Xbase::FoxPro);
        case ExportType::Dru:
            return druWriter();
        case ExportType::M4:
            return m4Writer();
        case ExportType::Lotus:
            return lotusWriter();
        case ExportType::Excel:
            // Only this writer is given the table's name, which becomes the name of the sheet.
            return excelWriter(table);
        case ExportType::Paradox:
            return paradoxWriter();
        case ExportType::Postman:
            return postmanWriter();
        case ExportType::Norland:
            return norlandWriter();
        case ExportType::Brisco:
            return briscoWriter();
    }
    // The switch has no default, so a value that names none of these types is undefined behaviour
    // here; the caller has to rule it out before the call.
    Q_UNREACHABLE();
}

}  // namespace converter
