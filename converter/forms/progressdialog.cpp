/*
 * Shows the text, the bar and the remaining time of a running conversion, read from a Progress
 * that it doesn't own. refresh() brings the text and bar up to date, while a timer renews the
 * estimate every two seconds from the bar. Closing and logout become signals, and whoever receives
 * them decides what happens to the work.
 */
#include "progressdialog.h"

#include "animation.h"
#include "converter/core/messages.h"
#include "platform/forms/desktop.h"
#include "platform/system/files.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>

namespace converter {

ProgressDialog::ProgressDialog(const QString &caption, const Progress &progress)
    : Form("frmProgressDialog", caption), m_progress(progress), m_bar(new QProgressBar) {
    // Closing this window, even as the last one, doesn't end the application.
    setAttribute(Qt::WA_QuitOnClose, false);
    m_bar->setRange(0, 1000);
    m_bar->setMinimumWidth(fontMetrics().horizontalAdvance('0') * 50);
    setContent(column({
        new Animation(actualPath(moduleFolder(reinterpret_cast<const void *>(&failure)) + "Filemove.avi")),
        plainText("lblFromTo", "").to(m_fromTo),
        row({m_bar, cancelButton("CancelButton", text(Text::Cancel), [this] { close(); }).to(m_cancel)}),
        plainText("lblTimeRemaining", "").to(m_remaining),
    }));
    m_cancel->setDefault(true);
    m_fromTo->setTextFormat(Qt::PlainText);
    m_fromTo->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);  // a long name doesn't move the window
    setFixedSize(sizeHint());

    auto *timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &ProgressDialog::showRemainingTime);
    timer->start(2000);
    m_elapsed.start();

    onLogout(this, [this] {
        bool keep = false;
        // The receiver answers through the reference, so it must be called directly and not
        // through a queue. A hidden dialog doesn't object to the logout.
        if (isVisible()) emit Terminated(keep);
        return !keep;
    });
}

void ProgressDialog::refresh() {
    m_fromTo->setText(m_progress.fromTo().replace("&&", "&"));
    const qint64 value = m_progress.value(), maximum = m_progress.maximum();
    // In thousandths, so that large counts fit the bar's int: 250 of 2000 gives 125. An unknown
    // maximum shows as 0.
    m_bar->setValue(maximum > 0 ? int(1000 * std::min(value, maximum) / maximum) : 0);
    if (value > 0) return;
    m_elapsed.restart();  // the work begins, maybe once more
    m_remaining->clear();
}

void ProgressDialog::showRemainingTime() {
    const float done = float(m_bar->value()) / float(m_bar->maximum());
    m_remaining->setText(m_estimate.text(int(m_elapsed.elapsed() / 1000), done));
}

bool ProgressDialog::mayClose(Closing) {
    emit CancelPressed();
    return true;
}

}  // namespace converter
