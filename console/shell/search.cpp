#include "search.h"

#include "platform/database/schema.h"
#include "platform/forms/controls.h"

#include <QLocale>

namespace console {

/// Dates are typed as the windows show them.
static Value typedValue(const QString &typed, FieldType type) {
    const QDate date =
        type == FieldType::DateTime ? QLocale().toDate(typed.trimmed(), dateFormat()) : QDate();
    return date.isValid() ? Value(date) : converted(typed, type);
}

Search Search::forText(const QString &typed, const QString &field, FieldType type, Match match) {
    QStringList names;
    for (const QString &name : field.split('.')) names += quotedName(name);
    const QString column = names.join('.');

    const Value value = typedValue(typed, type);
    if (match == Match::WholeField || type == FieldType::YesNo) return {column + " = ?", {value}};
    const QString text = value.toString();
    if (match == Match::StartOfField)
        return {"substr(" + column + ", 1, ?) = ? COLLATE NOCASE", {text.size(), text}};
    return {"instr(lower(" + column + "), lower(?)) > 0", {text}};
}

}  // namespace console
