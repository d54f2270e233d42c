/*
 * Reads and writes the export wizard's choices as text fields joined by semicolons, and turns them
 * into a condition on the transactions. The take() overloads and takeType() change their target
 * only when the field can be read, so a bad one leaves the old value standing. toString() must
 * keep to the order of the enum Field, by which read() finds its fields.
 */
#include "exportparameters.h"

#include "exportformats.h"

#include <QLocale>

namespace {
bool take(const QString &field, bool &truth) {
    const bool isTrue = field.compare("True", Qt::CaseInsensitive) == 0;
    if (!isTrue && field.compare("False", Qt::CaseInsensitive) != 0) return false;
    truth = isTrue;
    return true;
}

bool take(const QString &field, Moment &moment) {
    const std::optional<Moment> read = Moment::fromText(field);
    if (!read || !read->date.isValid()) return false;
    // A date without a time starts at midnight; a time without a date was refused above.
    moment = {read->date, read->time.isValid() ? read->time : QTime(0, 0)};
    return true;
}

bool takeType(const QString &field, int &type) {
    const int number = field.toInt();
    if (!findExportFormat(number)) return false;
    type = number;
    return true;
}

QString textOf(bool truth) {
    return truth ? "True" : "False";
}

QString textOf(const Moment &moment) {
    // The C locale keeps the text independent of the system's language: 14:30 on 5 January 2024 is
    // "1/5/2024 02:30:00 PM".
    const QLocale plain = QLocale::c();
    return plain.toString(moment.date, "M/d/yyyy ") + plain.toString(moment.time, "hh:mm:ss AP");
}
}  // namespace

ExportParameters ExportParameters::thisMonth() {
    const QDate today = QDate::currentDate();
    ExportParameters parameters;
    parameters.begin = {QDate(today.year(), today.month(), 1), QTime(0, 0)};
    parameters.end = {today, QTime(23, 59, 59)};
    return parameters;
}

QStringList ExportParameters::fieldsOf(const QString &text) {
    const QStringList fields = text.split(';');
    if (fields.size() <= File) return {};
    return fields.first(File) << text.section(';', File);  // a path may hold the separator
}

QString ExportParameters::read(const QString &text) {
    const QStringList fields = fieldsOf(text);
    if (fields.isEmpty()) return "fields";
    file = fields[File];
    // The whole list is evaluated before the loop looks at it, so fields after a bad one are still
    // taken over. With `all` set, the two dates are neither read nor judged.
    const std::pair<bool, const char *> results[] = {
        {take(fields[All], all), "Export All"},
        {all || take(fields[Begin], begin), "Begin"},
        {all || take(fields[End], end), "End"},
        {take(fields[SkipManual], skipManual), "Manually Entered Transactions"},
        {take(fields[SkipNetwork], skipNetwork), "Network Transactions"},
        {take(fields[SkipFlagged], skipFlagged), "Flagged Transactions"},
        {take(fields[MarkExported], markExported), "Fleet Options"},
        {takeType(fields[FileType], type), "File Type"},
        {!file.isEmpty(), "File Name"},
    };
    for (const auto &[good, name] : results)
        if (!good) return name;
    return {};
}

QString ExportParameters::toString() const {
    return QStringList{textOf(all),          textOf(begin),         textOf(end),
                       textOf(skipManual),   textOf(skipNetwork),   textOf(skipFlagged),
                       textOf(markExported), QString::number(type), file}
        .join(';');
}

ExportSelection ExportParameters::selection() const {
    QStringList conditions;
    if (!all) conditions += "Date >= ? AND Date <= ?";
    if (skipManual) conditions += "NOT ManualEntry";
    if (skipNetwork) conditions += "NOT NetworkTrans";
    if (skipFlagged) conditions += "NOT Exported2Fleet";
    // The two args fill the two question marks of the date condition, in their order; the other
    // conditions have none.
    return {conditions.join(" AND "), all ? std::vector<Value>() : std::vector<Value>{begin, end}};
}
