#include "exportdescription.h"

#include "platform/database/value.h"

#include <QStringList>

namespace scheduler {

QString DescribeExportParams(const QString &parameters) {
    enum { All, From, To, NoManual, NoNetwork, NoExported, Mark, FileType, File };
    static const QStringList types = {
        "'ASCII CSV'",       "'ASCII SDF'",    "'HTML'",        "'Extd ASCII CSV'", "'Extd ASCII SDF'",
        "'Extd HTML'",       "'dBASE IV'",     "'FoxPro 2.5'",  "'R5600'",          "'R5600/M4 Fleet'",
        "'Lotus 1-2-3 WK3'", "'MS Excel 5.0'", "'Paradox 4.x'", "'Postman/VMAS'",   "'Norland Frieght'",
        "'Brisco (Esso)'"};
    const QStringList fields = parameters.split(';');
    if (fields.size() <= File) return {};
    const auto is = [&](int field) { return Value(fields[field]).toBool(); };

    QString words =
        is(All) ? "Export all transactions, regardless of date\n"
                : "Export all transactions made between\n" + fields[From] + "\n and \n" + fields[To] + '\n';
    if (is(NoManual) || is(NoNetwork) || is(NoExported)) words += "\nExclude\n";
    if (is(NoManual)) words += "\t- manual created transactions\n";
    if (is(NoNetwork)) words += "\t- network authorized transactions\n";
    if (is(NoExported)) words += "\t- exported to fleet transactions\n";
    words += "\nSave exported data in " + types.value(fields[FileType].toInt() - 1) + " file type called \n" +
             parameters.section(';', File) + "\n\n";
    return words + (is(Mark) ? "After successful export mark chosen transactions\nas 'Exported to Fleet'\n"
                             : "DO NOT mark chosen transactions 'Exported to Fleet' after exporting\n");
}

}  // namespace scheduler
