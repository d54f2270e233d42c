#pragma once

#include "platform/system/progress.h"

#include <functional>
#include <QWidget>

class QLabel;
class QProgressBar;

namespace console {

/// The part of a dialog that shows how its long work goes. It keeps its room while it is hidden.
class WorkPanel : public QWidget {
public:
    WorkPanel();

    /// Does the work with runOnThread(), and is shown meanwhile.
    void run(const QString &firstStatus, const std::function<void(Progress &)> &work);
    void showOutcome(const QString &status);

    bool isRunning() const { return m_progress; }
    void cancel();  // asks the work to end

private:
    void showStatus(const QString &status);

    QLabel *m_status;
    QProgressBar *m_bar;
    Progress *m_progress = nullptr;
};

}  // namespace console
