#pragma once

#include "format.h"

#include <optional>
#include <QStringList>
#include <vector>

/// What a report shows. A layout file has a keyword on each line, with its cells after it; indented
/// lines continue the one above:
///
///     # a comment
///     title   Activity by Account
///     paper   landscape
///     range   accounts
///     query   SELECT * FROM Fuelings WHERE AcctNum BETWEEN :first AND :last
///             ORDER BY AcctNum, Date
///     group   AcctNum | {AcctNum}  {AcctName} | Total for {AcctNum}
///     column  Date    | Date   | 50 | date
///     column  Qty     | {Unit} | 60 | 0.000 | sum
///     column  PPG     | Price  | 40 | 0.000 | Amount / Qty
///     total   Total of {# transaction}
///     recap   ProdId  | Totals by product | {Product}
///     note    Prices include tax.
///     use     amounts | Gallons
///
/// `range` names what the criteria's range is of. A group begins where its field changes, and has a
/// heading and, if it is to have totals, their label. A column has its field, caption, share of the width,
/// format and total: the sum, or one field's sum divided by another's. `recap` shows the totals once more
/// at the end, for each value of a field. Lines `label` in place of columns make mailing labels.
///
/// In texts, {Name} is a field of the row or one of the report's words, {Name date} the same in a format,
/// and {# delivery deliveries} the number of rows. `use` reads the file amounts.vsi beside the layout, with
/// its further cells in place of $1, $2 and so on. Of two titles, ranges or queries the later holds.
struct ReportLayout {
    struct Column {
        QString field, caption;
        float width;
        Format format;
        bool summed = false;
        QString dividend = {}, divisor = {};

        bool hasTotal() const { return summed || !divisor.isEmpty(); }
    };
    struct Group {
        QString field, heading, label;
    };

    QString title, range, query, total, note;
    bool landscape = false;
    std::vector<Column> columns;
    std::vector<Group> groups;
    std::optional<Group> recap;
    QStringList label;

    static ReportLayout load(const QString &path);  // an Error names the file and line
};
