/*
 * Turns the signals of Status into a headline, a detail line, a busy bar and a log with times. The
 * signals about the work go through tell(), which also brings the window up when that is
 * permitted. The site and connection remembered when a call comes online serve the later progress
 * and done signals, which do not carry them. Whether Cancel is enabled doubles as the mark that
 * work is under way.
 */
#include "statuswindow.h"

#include "domain/protocol.h"
#include "domain/settingskeys.h"
#include "platform/system/error.h"
#include "texts/commserver/windows.h"

#include <QHBoxLayout>
#include <QTime>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

namespace commserver {

StatusWindow::StatusWindow(const Status &status, clsErrorLog &errors)
    : m_errors(errors),
      m_settings(SettingsKey::Server),
      m_headline(new QLabel),
      m_detail(new QLabel),
      m_activity(new QProgressBar),
      m_details(new QPlainTextEdit),
      m_detailsButton(new QPushButton(text(Text::Details))),
      m_cancel(new QPushButton(text(Text::Cancel))) {
    setWindowTitle(text(Text::ServerTitle));
    setWindowFlag(Qt::WindowDoesNotAcceptFocus);  // or it takes the focus when the console closes a dialog
    QFont bold = font();
    bold.setBold(true);
    bold.setPointSizeF(bold.pointSizeF() * 1.2);
    m_headline->setFont(bold);
    for (QLabel *label : {m_headline, m_detail}) label->setTextFormat(Qt::PlainText);  // may come from a site
    // An empty range makes the bar show movement instead of a percentage.
    m_activity->setRange(0, 0);
    m_activity->setTextVisible(false);
    m_activity->setMaximumHeight(8);
    QSizePolicy policy = m_activity->sizePolicy();
    // The layout fixes the window's size to its content, so without this the window would jump
    // whenever the bar goes.
    policy.setRetainSizeWhenHidden(true);
    m_activity->setSizePolicy(policy);
    m_details->setReadOnly(true);
    m_details->setFixedSize(420, 160);
    // Beyond 1000 lines the oldest are dropped, so a server that runs for long does not fill the
    // memory.
    m_details->setMaximumBlockCount(1000);
    m_detailsButton->setCheckable(true);

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(m_detailsButton);
    buttons->addStretch();
    buttons->addWidget(m_cancel);
    auto *layout = new QVBoxLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    // Keeps the width at 420 or more when the details are hidden; otherwise it would shrink with
    // short texts.
    layout->addStrut(420);
    layout->addWidget(m_headline);
    layout->addWidget(m_detail);
    layout->addWidget(m_activity);
    layout->addLayout(buttons);
    layout->addWidget(m_details);

    connect(m_cancel, &QPushButton::clicked, this, &StatusWindow::cancelled);
    connect(m_detailsButton, &QPushButton::toggled, m_details, &QWidget::setVisible);
    // Restored before saveDetailState() is connected, so that restoring does not write the setting
    // back.
    m_detailsButton->setChecked(m_settings.text("StatusDetail") == "SHOW");
    // Needed as well, since setChecked(false) on a button that is not checked emits no toggled
    // signal and the details would stay visible.
    m_details->setVisible(m_detailsButton->isChecked());
    connect(m_detailsButton, &QPushButton::toggled, this, &StatusWindow::saveDetailState);

    connect(&status, &Status::batchMode, this, [this](bool on) { m_batchMode = on; });
    connect(&status, &Status::showable, this, &StatusWindow::setShowable);
    connect(&status, &Status::calling, this, [this](const QString &site, bool direct, int attempt) {
        QStringList details;
        if (direct) details += text(Text::DirectLine);
        // Attempts count from 0: the first shows no number, and a value of 1 shows as 2.
        if (attempt > 0) details += text(Text::Attempt) + ' ' + QString::number(attempt + 1);
        tell(text(Text::ConnectingToSite) + ' ' + site, details.join(", "), true);
    });
    connect(&status, &Status::dialing, this,
            [this](const QString &phone) { tell(text(Text::Dialing) + ' ' + phone, {}, true); });
    connect(&status, &Status::online, this, [this](const QString &site, const QString &settings) {
        m_site = site;
        m_connection = settings;
        tell(text(Text::ConnectedToSite) + ' ' + site, settings, false);
    });
    connect(&status, &Status::progress, this, [this](const QString &progress) {
        tell(text(Text::ConnectedToSite) + ' ' + m_site, progress, true);
    });
    connect(&status, &Status::done, this, [this] {
        // Skipped when nothing is under way, so a second done adds no further line to the details.
        if (m_cancel->isEnabled()) tell(text(Text::ConnectedToSite) + ' ' + m_site, m_connection, false);
    });
}

void StatusWindow::saveDetailState(bool shown) {
    // Without existing settings the choice lasts as long as the window does.
    if (!m_settings.exists()) return;
    try {
        m_settings.set("StatusDetail", shown ? "SHOW" : "HIDE");
    } catch (const Error &) {
        m_errors.WriteError(ERR_SAVE_SETTINGS, "registry.RegSaveSettings", "Cannot save values to registry");
    }
}

void StatusWindow::ForceShow() {
    // Hidden first, because showing a window that is already visible would not bring it forward.
    // Batch mode does not matter here: the operator asked for it.
    hide();
    if (m_showable) comeForward();
}

/// KDE opens a window behind the others if its program's latest X event is older than the operator's last
/// click. Setting the title brings a new event, also where it stays the same.
void StatusWindow::comeForward() {
    // Without it windowHandle() could still be null.
    winId();  // makes the native window
    windowHandle()->setTitle(windowTitle());
    // Reads m_showable when the time is up, so a setShowable(false) within these 100 ms keeps the
    // window hidden.
    QTimer::singleShot(100, this, [this] { setVisible(m_showable); });
}

void StatusWindow::setShowable(bool showable) {
    m_showable = showable;
    if (!showable) hide();
}

void StatusWindow::tell(const QString &headline, const QString &detail, bool working) {
    m_headline->setText(headline);
    m_detail->setText(detail);
    m_activity->setVisible(working);
    m_cancel->setEnabled(working);
    m_details->appendPlainText(QTime::currentTime().toString("HH:mm:ss  ") + headline +
                               (detail.isEmpty() ? "" : ", " + detail));
    // A visible window is left where it is, so new messages do not keep pushing it in front of the
    // operator's work.
    if (m_showable && !m_batchMode && !isVisible()) comeForward();
}

}  // namespace commserver
