#pragma once

#include "commserver/core/status.h"

#include <QSystemTrayIcon>

namespace commserver {

/// Stands in the notification area for as long as there is a link to a site, and tells about it.
class TrayIcon : public QObject {
    Q_OBJECT
public:
    explicit TrayIcon(const Status &status);

signals:
    void clicked();

private:
    void setTip(const QString &tip);

    QSystemTrayIcon m_icon;
    QString m_connected;  // the tip between two operations
};

}  // namespace commserver
