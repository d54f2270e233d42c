#pragma once

#include <functional>
#include <map>
#include <QObject>
#include <QStringList>

class QAction;
class QMenu;
class QMenuBar;
class QToolBar;

namespace console {

/// The main window's commands: its menu items and toolbar buttons, addressed by their names
/// ("mnuEditFind", "twFind"). The console's parts tell with provide() what each does.
class Commands : public QObject {
    Q_OBJECT
public:
    Commands(QMenuBar *menus, QToolBar *tools);

    void provide(const QString &name, std::function<void()> run);
    /// Runs a command as a click on it would, also while it is disabled.
    void run(const QString &name);

    bool isEnabled(const QString &name) const;
    void setEnabled(const QString &name, bool enabled);
    void setEnabled(const QStringList &names, bool enabled);
    /// Keeps commands from being chosen for a while, whatever setEnabled() says of them.
    void setLocked(const QStringList &names, bool locked);
    /// A check mark, or a button's pressed look. A click leaves both as they are; the command sets them.
    bool isChecked(const QString &name) const;
    void setChecked(const QString &name, bool checked);
    void setVisible(const QString &name, bool visible);

    QAction *action(const QString &name) const;
    QMenu *menu(const QString &name) const;  // a submenu, to add items to

signals:
    void highlighted(const QString &caption);  // of the item under the pointer; empty: none

private:
    struct Command {
        QAction *action = nullptr;
        std::function<void()> run;
        bool enabled = true;
        bool locked = false;
        bool checked = false;
    };
    Command &command(const QString &name);
    const Command &command(const QString &name) const;
    void addMenus(QMenuBar *menus);
    void addTools(QToolBar *tools);
    void add(const QString &name, QAction *action, bool enabled);
    void update(const Command &command);

    std::map<QString, Command> m_commands;
};

/// The help line for a menu item, found by its caption; empty when there is none.
QString menuHelp(const QString &caption);

}  // namespace console
