#include "workpanel.h"

#include "platform/forms/waits.h"

#include <QLabel>
#include <QProgressBar>
#include <QScopedValueRollback>
#include <QVBoxLayout>

namespace console {

constexpr int Steps = 1000;

WorkPanel::WorkPanel() : m_status(new QLabel), m_bar(new QProgressBar) {
    setObjectName("picProcess");
    m_status->setObjectName("lblProcess");
    m_status->setTextFormat(Qt::PlainText);
    m_status->setSizePolicy(QSizePolicy::Ignored,
                            QSizePolicy::Fixed);  // a long text doesn't widen the dialog
    m_status->setMinimumHeight(2 * fontMetrics().lineSpacing());
    m_status->setAlignment(Qt::AlignBottom);
    m_bar->setObjectName("pgbProcess");
    m_bar->setRange(0, Steps);

    auto *lines = new QVBoxLayout(this);
    lines->setContentsMargins({});
    lines->addWidget(m_status);
    lines->addWidget(m_bar);
    QSizePolicy room(QSizePolicy::Expanding, QSizePolicy::Fixed);
    room.setRetainSizeWhenHidden(true);
    setSizePolicy(room);
    hide();
}

void WorkPanel::run(const QString &firstStatus, const std::function<void(Progress &)> &work) {
    Progress progress;
    progress.setFromTo(firstStatus);
    const QScopedValueRollback running(m_progress, &progress);
    const auto refresh = [&] {
        showStatus(progress.fromTo());
        m_bar->setValue(progress.maximum() > 0 ? int(Steps * progress.value() / progress.maximum()) : 0);
    };
    refresh();
    show();
    try {
        runOnThread([&] { work(progress); }, progress, refresh);
    } catch (...) {
        hide();
        throw;
    }
    hide();
}

void WorkPanel::showOutcome(const QString &status) {
    m_bar->setValue(Steps);
    show();
    showStatus(status);
}

void WorkPanel::showStatus(const QString &status) {
    QStringList lines = status.split('\n');
    for (QString &line : lines) line = fontMetrics().elidedText(line, Qt::ElideRight, width());
    m_status->setText(lines.join('\n'));
}

void WorkPanel::cancel() {
    if (m_progress) m_progress->requestCancel();
}

}  // namespace console
