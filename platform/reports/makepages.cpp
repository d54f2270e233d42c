/*
 * Runs a layout's query and lays out its rows in one pass. The first row is fetched ahead, as it
 * shows whether there are pages at all and sets up the report; a layout without columns gives
 * labels, one with columns a table.
 */
#include "makepages.h"

#include "labels.h"
#include "platform/database/interruption.h"
#include "table.h"

#include <QRegularExpression>

namespace {
Rows rowsOf(QString query, const ReportInput &input) {
    std::vector<Value> values;
    for (const auto &[name, value] : input.parameters) {
        values.push_back(value);
        // The word boundary keeps ":from" out of ":fromDate". Numbered places let a name that
        // occurs twice share one value.
        query.replace(QRegularExpression(':' + name + "\\b"), '?' + QString::number(values.size()));
    }
    return Rows(input.database, query, values);
}

template <class Report>
Pages layOut(Report &&report, Rows &rows, const Progress &progress) {
    // The caller has already stepped to the first row, so it is added before next() is asked.
    do {
        stopIfCancelled(progress);
        report.add(rows.row());
    } while (rows.next());
    return report.finish();
}
}  // namespace

Pages makePages(const ReportLayout &layout, const ReportInput &input, const Progress &progress,
                const PageNews &news) {
    const Interruption interruption(input.database, progress);
    Rows rows = rowsOf(layout.query, input);
    if (!rows.next()) return {};
    if (layout.columns.empty()) return layOut(Labels(layout, input, rows.row(), news), rows, progress);
    return layOut(Table(layout, input, rows.row(), news), rows, progress);
}
