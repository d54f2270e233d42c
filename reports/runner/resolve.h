#pragma once

#include "makereport.h"

namespace runner {

/// What the criteria of a parameter string stand for at the given moment. They are told by their form:
///
///     from;to                 from;to;year            from;to;year;month      from;to;relative month
///     from;to;start;end       year                    start;end               start;end;basis
///
/// where a start and an end are dates or twice the same relative period. Error ERR_UNKNOWN_COMMAND
/// for anything else: a report is never run for another period than the one that was asked for.
ReportCriteria resolveCriteria(QStringList criteria, const QDateTime &now = QDateTime::currentDateTime());

}  // namespace runner
