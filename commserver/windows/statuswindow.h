#pragma once

#include "commserver/core/logs.h"
#include "commserver/core/status.h"
#include "platform/system/settings.h"

#include <QLabel>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QWidget>

namespace commserver {

/// Shows the operator what the server is doing at the moment, and lets him cancel it. It comes up by
/// itself, unless the work belongs to a client in batch mode.
class StatusWindow : public QWidget {
    Q_OBJECT
public:
    StatusWindow(const Status &status, clsErrorLog &errors);  // remembers whether the details are shown

    void ForceShow();

signals:
    void cancelled();

private:
    void comeForward();
    void saveDetailState(bool shown);
    void setShowable(bool showable);
    void tell(const QString &headline, const QString &detail, bool working);

    clsErrorLog &m_errors;
    Settings m_settings;
    QLabel *const m_headline, *const m_detail;
    QProgressBar *const m_activity;
    QPlainTextEdit *const m_details;  // everything that was told, with its time
    QPushButton *const m_detailsButton, *const m_cancel;
    bool m_batchMode = false, m_showable = false;
    QString m_site, m_connection;
};

}  // namespace commserver
