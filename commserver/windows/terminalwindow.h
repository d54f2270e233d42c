#pragma once

#include "commserver/core/port.h"
#include "platform/system/settings.h"
#include "terminalscreen.h"

#include <QActionGroup>
#include <QMainWindow>

namespace commserver {

/// The window in which an operator talks to a site by hand. While it is open the link is his.
class TerminalWindow : public QMainWindow {
    Q_OBJECT
public:
    explicit TerminalWindow(Port &port);
    ~TerminalWindow() override;  // remembers the look for the next time

protected:
    void closeEvent(QCloseEvent *event) override;
    void focusInEvent(QFocusEvent *) override { m_screen->setFocus(); }

private:
    void createMenus();
    QActionGroup *addChoices(QMenu *menu, const QStringList &names, const std::function<void(int)> &choose);
    void open(const QByteArray &held);
    void closeTerminal();
    void chooseCaptureFile();
    void setFontSize(int index);
    void setBackColor(int color);
    void setForeColor(int color);

    Port &m_port;
    Settings m_settings;
    TerminalScreen *const m_screen;
    QAction *m_openCapture, *m_closeCapture;
    QActionGroup *m_sizes, *m_backColors, *m_foreColors;
    int m_backColor = 0, m_foreColor = 0xFFFFFF;
};

}  // namespace commserver
