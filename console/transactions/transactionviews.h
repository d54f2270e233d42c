#pragma once

#include "console/shell/recordeditor.h"
#include "platform/database/query.h"
#include "platform/system/texts.h"

namespace console {

/// What the Transactions tab lists in one of its modes, and what the operator may do there.
struct TransactionView {
    enum Edits { Nothing, Odometer, Everything };  // who may edit everything may delete too

    Query query;  // its condition limits an export as well
    Edits edits = Nothing;
    bool adds = false;
    TextEntry status;
    const char *reason = "";  // the field that tells why a transaction is listed
};

const TransactionView &viewOf(TransactionMode mode);

/// By a field, then by date and time.
Query sorted(Query query, const QString &field, Qt::SortOrder order);

}  // namespace console
