/*
 * Reads and writes the choices of an export as one text of fields split by semicolons, and turns
 * them into a condition for the database. `read` and `toString` share one order of fields, so a
 * change to it has to be made in both. A field that can't be read as a truth, a moment or a type
 * leaves its member as it was, so a caller can set defaults first.
 */
#include "exportparameters.h"

#include "formats.h"

#include <QLocale>

namespace converter {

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
    moment = {read->date, read->time.isValid() ? read->time : QTime(0, 0)};
    return true;
}

bool takeType(const QString &field, int &type) {
    const int number = field.toInt();
    if (number < 1 || number > int(exportFormats().size())) return false;
    type = number;
    return true;
}

QString textOf(bool truth) {
    return truth ? "True" : "False";
}

QString textOf(const Moment &moment) {
    // The C locale keeps the text the same for every user: 14:07:09 on March 5, 2024 becomes
    // "3/5/2024 02:07:09 PM".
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

QString ExportParameters::read(const QString &text) {
    const QStringList fields = text.split(';');
    if (fields.size() < Fields) return "fields";
    // An ending of "8;C:/out;may.csv" gives type 8 and the file "C:/out;may.csv".
    file = text.section(';', Fields - 1);  // a path may hold the separator
    // The list is evaluated from the top, so `all` is known before the dates are judged; with it
    // they may hold anything and are not read. A bad field doesn't stop those after it, and the
    // first bad one is named.
    const std::pair<bool, const char *> results[] = {
        {take(fields[0], all), "Export All"},
        {all || take(fields[1], begin), "Begin"},
        {all || take(fields[2], end), "End"},
        {take(fields[3], skipManual), "Manually Entered Transactions"},
        {take(fields[4], skipNetwork), "Network Transactions"},
        {take(fields[5], skipFlagged), "Flagged Transactions"},
        {take(fields[6], markExported), "Fleet Options"},
        {takeType(fields[7], type), "File Type"},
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

Selection ExportParameters::selection() const {
    QStringList conditions;
    if (!all) conditions += "Date >= ? AND Date <= ?";
    if (skipManual) conditions += "NOT ManualEntry";
    if (skipNetwork) conditions += "NOT NetworkTrans";
    if (skipFlagged) conditions += "NOT Exported2Fleet";
    // The values must match the question marks in number and order, so with `all` there are none.
    return {conditions.join(" AND "), all ? std::vector<Value>() : std::vector<Value>{begin, end}};
}

}  // namespace converter
