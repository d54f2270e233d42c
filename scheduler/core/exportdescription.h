#pragma once

#include <QString>

namespace scheduler {

/// An export's parameter string in words; empty where the string isn't complete.
QString DescribeExportParams(const QString &parameters);

}  // namespace scheduler
