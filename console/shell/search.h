#pragma once

#include "platform/database/fieldtype.h"

#include <vector>

namespace console {

enum class Match { WholeField, StartOfField, AnyPartOfField };

/// An SQL condition for a recordset, with its values.
struct Search {
    QString condition;
    std::vector<Value> values;

    /// The records whose field ("Name" or "Table.Name") matches what the operator has typed. WrongType
    /// where a field of that type can't hold it.
    static Search forText(const QString &typed, const QString &field, FieldType type, Match match);
};

}  // namespace console
