#include "trayicon.h"

#include "texts/commserver/windows.h"

#include <QIcon>

namespace commserver {

TrayIcon::TrayIcon(const Status &status) : m_icon(QIcon(":/icons/halcyon.svg"), this) {
    connect(&m_icon, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
        if (reason == QSystemTrayIcon::Trigger || reason == QSystemTrayIcon::DoubleClick) emit clicked();
    });
    connect(&status, &Status::opened, this, [this](const QString &site) {
        setTip(text(Text::ConnectingToSite) + ' ' + site);
        m_icon.show();
    });
    connect(&status, &Status::dialing, this,
            [this](const QString &phone) { setTip(text(Text::Dialing) + ' ' + phone); });
    connect(&status, &Status::online, this,
            [this](const QString &site, const QString &settings, const QString &modemPort) {
                const QString line = modemPort.isEmpty() ? settings : modemPort + ':' + settings;
                m_connected = text(Text::ConnectedToSite) + ' ' + site + "  [" + line + ']';
                setTip(m_connected);
            });
    connect(&status, &Status::progress, this, &TrayIcon::setTip);
    connect(&status, &Status::done, this, [this] { setTip(m_connected); });
    connect(&status, &Status::closed, &m_icon, &QSystemTrayIcon::hide);
}

/// The notification area has room for 63 characters.
void TrayIcon::setTip(const QString &tip) {
    m_icon.setToolTip(tip.left(63));
}

}  // namespace commserver
