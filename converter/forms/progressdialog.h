#pragma once

#include "platform/forms/form.h"
#include "platform/system/progress.h"
#include "remainingtime.h"

#include <QElapsedTimer>

class QLabel;
class QProgressBar;
class QPushButton;

namespace converter {

/// Shows how far a conversion has come. It ends nothing itself: it tells that the operator wants to
/// cancel, or that a logout begins.
class ProgressDialog : public Form {
    Q_OBJECT
public:
    ProgressDialog(const QString &caption, const Progress &progress);

    void refresh();

signals:
    void CancelPressed();
    void Terminated(bool &keep);

protected:
    bool mayClose(Closing closing) override;

private:
    void showRemainingTime();

    const Progress &m_progress;
    QLabel *m_fromTo;
    QProgressBar *m_bar;
    QPushButton *m_cancel;
    QLabel *m_remaining;
    QElapsedTimer m_elapsed;
    RemainingTime m_estimate;
};

}  // namespace converter
