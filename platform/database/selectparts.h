#pragma once

#include <optional>
#include <QString>
#include <vector>

/// A SELECT taken apart at its clauses, so that the records behind its rows can be asked for.
struct SelectParts {
    struct Source {
        QString table;
        QString name;  // as the rest of the statement calls it
    };

    QString columns;
    QString from;
    std::vector<Source> sources;
    QString where;  // this and the following without their keyword; empty: none
    QString order;  // begins with BY
    QString limit;

    /// nullopt where a row has no records of its own: grouped, combined, distinct, from a subselect.
    static std::optional<SelectParts> of(const QString &select);
};

/// Numbers the "?" parameters from `first` on, so that the parts can stand in another order.
QString withNumberedParameters(const QString &sql, int first = 1);
