#pragma once

#include "datafolder.h"
#include "makereport.h"

namespace runner {

/// One report on its way to the screen or the printer. It carries all that it needs, so that nothing of
/// one run is left for the next.
struct Run {
    DataFolder data;
    QString layout;  // the file name
    bool print = false;
    bool archive = false;
    ReportCriteria criteria = {};
    QString errorLog = {};  // the file name of the log that an error-log report is about
    bool isOperators = false;

    /// How a run can end, apart from ERR_NO_REPORT_DATA and the failures of makeReport() and of the printer.
    enum : int { Aborted = 502 };
    using Done = std::function<void(const std::optional<Error> &failure)>;
};

}  // namespace runner
