/*
 * Turns the fields of an export's parameter string into text for the operator: the period, the
 * exclusions, the target file and whether the transactions get marked.
 */
#include "exportdescription.h"

#include "domain/exportformats.h"
#include "domain/exportparameters.h"

namespace scheduler {

QString DescribeExportParams(const QString &parameters) {
    using enum ExportParameters::Field;
    const QStringList fields = ExportParameters::fieldsOf(parameters);
    // Must come before the fields are indexed below.
    if (fields.isEmpty()) return {};
    const ExportFormat *format = findExportFormat(fields[FileType].toInt());
    // An unknown format leaves the type blank, and the rest is still described.
    const QString type = format ? QString("'%1'").arg(format->shortName) : QString();
    const auto is = [&](int field) { return Value(fields[field]).toBool(); };

    QString words =
        is(All) ? "Export all transactions, regardless of date\n"
                : "Export all transactions made between\n" + fields[Begin] + "\n and \n" + fields[End] + '\n';
    // The heading appears once if at least one of the three exclusions is set, and each adds its
    // own line.
    if (is(SkipManual) || is(SkipNetwork) || is(SkipFlagged)) words += "\nExclude\n";
    if (is(SkipManual)) words += "\t- manual created transactions\n";
    if (is(SkipNetwork)) words += "\t- network authorized transactions\n";
    if (is(SkipFlagged)) words += "\t- exported to fleet transactions\n";
    words += "\nSave exported data in " + type + " file type called \n" + fields[File] + "\n\n";
    return words + (is(MarkExported)
                        ? "After successful export mark chosen transactions\nas 'Exported to Fleet'\n"
                        : "DO NOT mark chosen transactions 'Exported to Fleet' after exporting\n");
}

}  // namespace scheduler
