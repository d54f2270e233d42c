#pragma once

#include "platform/database/database.h"

namespace runner {

/// The report queries, linked read-only to a main database and, if asked, to its archive for the tables
/// that are archived. The link is this handle's own and ends with it. LinkFailed where it can't be made.
Database linkReportQueries(const QString &database, bool archive);

}  // namespace runner
