/*
 * Holds a fixed table of what the tab lists and allows in each mode, and gives a query the order
 * that was chosen. The table is built at the first call and stays, so that the references from
 * viewOf() remain valid.
 */
#include "transactionviews.h"

#include "console/editor/recordtab.h"
#include "texts/console/editor.h"

#include <map>

namespace console {

const TransactionView &viewOf(TransactionMode mode) {
    using enum TransactionView::Edits;
    // Browsing and Editing share this one, which lets the tab go between them without loading the
    // rows again.
    static const Query local = {"Transactions", "NetworkTrans = FALSE", "SiteID"};
    static const std::map<TransactionMode, TransactionView> views = {
        {TransactionMode::Browsing, {.query = local, .adds = true, .status = Text::BrowsingTransactions}},
        {TransactionMode::Editing,
         {.query = local, .edits = Everything, .status = Text::EditingTransactions}},
        {TransactionMode::Network,
         {.query = {"Transactions", "NetworkTrans = TRUE"}, .status = Text::BrowsingNetworkTransactions}},
        {TransactionMode::Incomplete,
         {.query = {"TransIncomplete"},
          .edits = Everything,
          .status = Text::EditingIncomplete,
          .reason = "Reason"}},
        {TransactionMode::BadOdometers,
         {.query = {.table = "Transactions",
                    .where = "BadOD = TRUE",
                    .shown = {{"ReasonText",
                               "SELECT ReasonText FROM ODReason WHERE ODReason = Transactions.ODReason"}}},
          .edits = Odometer,
          .status = Text::EditingBadOdometers,
          .reason = "ReasonText"}},
    };
    // Throws for a mode that has no entry above.
    return views.at(mode);
}

Query sorted(Query query, const QString &field, Qt::SortOrder order) {
    QStringList fields = {field, "Date", "Time"};
    // Sorted by Date, the list becomes Date, Time and doesn't name the date twice.
    fields.removeDuplicates();
    for (QString &name : fields) name = orderBy(name, order);
    query.order = fields.join(", ");
    return query;
}

}  // namespace console
