#pragma once

#include "command.h"

#include <functional>
#include <map>
#include <QList>
#include <QObject>

class QAction;
class QMenu;
class QMenuBar;
class QToolBar;

namespace console {

/// The main window's commands: its menu items and toolbar buttons. The console's parts tell with
/// provide() what each does.
class Commands : public QObject {
    Q_OBJECT
public:
    Commands(QMenuBar *menus, QToolBar *tools);

    void provide(Command command, std::function<void()> run);
    /// Runs a command as a click on it would, also while it is disabled.
    void run(Command command);

    bool isEnabled(Command command) const;
    void setEnabled(Command command, bool enabled);
    void setEnabled(const QList<Command> &commands, bool enabled);
    /// Keeps commands from being chosen for a while, whatever setEnabled() says of them.
    void setLocked(const QList<Command> &commands, bool locked);
    /// A check mark, or a button's pressed look. A click leaves both as they are; the command sets them.
    bool isChecked(Command command) const;
    void setChecked(Command command, bool checked);

    QAction *action(Command command) const;
    QMenu *menu(Command command) const;  // a submenu, to add items to

signals:
    void highlighted(const QString &caption);  // of the item under the pointer; empty: none

private:
    struct Entry {
        QAction *action = nullptr;
        std::function<void()> run;
        bool enabled = true;
        bool locked = false;
        bool checked = false;
    };
    void addMenus(QMenuBar *menus);
    void addTools(QToolBar *tools);
    void add(Command command, QAction *action, bool enabled);
    void update(const Entry &entry);

    std::map<Command, Entry> m_entries;
};

/// The help line for a menu item, found by its caption; empty when there is none.
QString menuHelp(const QString &caption);

}  // namespace console
