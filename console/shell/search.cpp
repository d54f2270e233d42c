/*
 * Turns what the operator typed into an SQL condition with bound values, after converting it to
 * the field's type.
 */
#include "search.h"

#include "platform/database/schema.h"
#include "platform/forms/controls.h"

#include <QLocale>

namespace console {

/// Dates are typed as the windows show them, numbers as their fields take them.
static Value typedValue(const QString &typed, FieldType type) {
    if (type == FieldType::Double)
        return converted(QString(typed).replace(QLocale().decimalPoint(), "."), type);
    const QDate date =
        type == FieldType::DateTime ? QLocale().toDate(typed.trimmed(), dateFormat()) : QDate();
    return date.isValid() ? Value(date) : converted(typed, type);
}

Search Search::forText(const QString &typed, const QString &field, FieldType type, Match match) {
    QStringList names;
    // Table and field are quoted one by one, so the dot between them remains a separator.
    for (const QString &name : field.split('.')) names += quotedName(name);
    const QString column = names.join('.');

    const Value value = typedValue(typed, type);
    const auto *moment = std::get_if<Moment>(&value.data());
    // Stored moments may carry a time, so the 5th matches from its start up to, but not including,
    // the 6th.
    if (match == Match::WholeField && moment && !moment->time.isValid())  // a day, at whatever time
        return {column + " >= ? AND " + column + " < ?", {moment->date, moment->date.addDays(1)}};
    const bool isText = type == FieldType::Text || type == FieldType::Memo;
    if (type == FieldType::YesNo || (match == Match::WholeField && !isText))
        return {column + " = ?", {value}};
    // The typed text is case-folded to compare with the folded column. instr counts from 1, so 1
    // means the start and anything above 0 means anywhere.
    const QString stored = "folded(" + column + ')', text = value.toString().toCaseFolded();
    if (match == Match::WholeField) return {stored + " = ?", {text}};
    return {"instr(" + stored + ", ?)" + (match == Match::StartOfField ? " = 1" : " > 0"), {text}};
}

}  // namespace console
