#pragma once

#include "platform/database/database.h"

namespace sample {

/// Adds a row from its fields' names and values. An empty text is Null.
inline void addRow(Database &db, const QString &table, const std::vector<std::pair<QString, Value>> &fields) {
    QStringList names, marks;
    std::vector<Value> values;
    for (const auto &[name, value] : fields) {
        names << '"' + name + '"';
        marks << "nullif(?, '')";
        values.push_back(value);
    }
    db.executeWith(QString("INSERT INTO %1 (%2) VALUES (%3)").arg(table, names.join(", "), marks.join(", ")),
                   values);
}

}  // namespace sample
