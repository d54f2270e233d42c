#pragma once

#include "converter/core/importjob.h"

#include <functional>
#include <QPointer>

namespace converter {

class ProgressDialog;

/// Runs a conversion on a thread of its own, so that the windows stay alive, with the progress dialog
/// and what the operator is asked before it is cancelled.
class Conversion {
public:
    Conversion(const QString &caption, const QString &logFolder, bool showDialog);
    ~Conversion();

    /// Returns when the work is done. An exception that the work lets through becomes its result.
    ImportResult run(const std::function<ImportResult(Progress &)> &work);

    /// Asked by the caller of the component while it runs. True: the operator wants to stay.
    bool Cancel();

private:
    void stopWork(const QString &why);

    QString m_caption;
    QString m_log;
    bool m_showDialog;
    Progress m_progress;
    std::unique_ptr<ProgressDialog> m_dialog;
};

}  // namespace converter
