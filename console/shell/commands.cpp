/*
 * Builds the menus and the toolbar from two tables and keeps an entry for each command with its
 * action, handler and state. The constructor makes the entries; the other methods look them up
 * with at(), which throws for a command that is in neither table. A click ends in run(), which
 * calls the handler that provide() stored. Whether an action can be chosen is worked out in
 * update() alone, from the entry and the menu's content.
 */
#include "commands.h"

#include "menus.h"
#include "platform/forms/operation.h"
#include "platform/forms/steps.h"
#include "texts/console/menus.h"

#include <QAction>
#include <QIcon>
#include <QMenu>
#include <QMenuBar>
#include <QMetaEnum>
#include <QToolBar>

namespace console {

static QString nameOf(Command command) {
    return QMetaEnum::fromType<Command>().valueToKey(int(command));
}

Commands::Commands(QMenuBar *menus, QToolBar *tools) {
    addMenus(menus);
    addTools(tools);
    // Waits until the menus are filled, because update() greys a submenu that has no items.
    for (const auto &[command, entry] : m_entries) update(entry);
}

void Commands::addMenus(QMenuBar *bar) {
    std::vector<QMenu *> open;  // the menus around the next item
    for (const MenuItem &item : menuItems()) {
        // Cuts the list back to the item's depth: level 0 leaves none, so a submenu goes on the
        // bar, and level 2 puts the item into the second open menu. A submenu must therefore come
        // before its items in the table, and a plain item needs at least level 1.
        open.resize(item.level);
        QAction *action;
        if (item.flags & MenuItem::Submenu) {
            auto *menu = open.empty() ? bar->addMenu(text(item.text)) : open.back()->addMenu(text(item.text));
            connect(menu, &QMenu::hovered, this, [this](const QAction *hovered) {
                // Over a submenu the caption is empty, which clears the help line.
                emit highlighted(hovered->menu() ? QString() : hovered->text());
            });
            connect(menu, &QMenu::aboutToHide, this, [this] { emit highlighted({}); });
            menu->setObjectName(nameOf(item.name));
            action = menu->menuAction();
            open.push_back(menu);
        } else {
            action = item.text ? open.back()->addAction(text(item.text)) : open.back()->addSeparator();
            action->setShortcut(QKeySequence(item.shortcut));
            action->setCheckable(item.flags & MenuItem::Checkable);
        }
        action->setVisible(!(item.flags & MenuItem::Hidden));
        add(item.name, action, !(item.flags & MenuItem::Disabled));
    }
}

void Commands::addTools(QToolBar *tools) {
    for (const ToolButton &button : toolButtons()) {
        if (!button.key) {
            // No separator is put at the very start of the toolbar.
            if (!tools->actions().isEmpty()) tools->addSeparator();
            continue;
        }
        QAction *action = tools->addAction(text(button.text));
        if (*button.icon) action->setIcon(QIcon(QString(":/icons/%1.svg").arg(button.icon)));
        action->setCheckable(button.flags & ToolButton::Checkable);
        action->setVisible(!(button.flags & ToolButton::Hidden));
        tools->widgetForAction(action)->setProperty("takesOneClick", bool(button.flags & ToolButton::Switch));
        add(*button.key, action, !(button.flags & ToolButton::Disabled));
    }
}

void Commands::add(Command command, QAction *action, bool enabled) {
    action->setObjectName(nameOf(command));
    m_entries[command].action = action;
    m_entries[command].enabled = enabled;
    connect(action, &QAction::triggered, this, [this, command] {
        const Entry &clicked = m_entries.at(command);
        // Qt has already flipped a checkable action when this signal arrives. The stored state is
        // put back, and the handler changes it through setChecked() if it wants to.
        clicked.action->setChecked(clicked.checked);
        this->run(command);
    });
}

void Commands::provide(Command command, std::function<void()> run) {
    m_entries.at(command).run = std::move(run);
    for (const ToolButton &button : toolButtons()) {
        // The button gets a call of the menu item's command and not a copy of its handler, so it
        // follows a handler that is provided later.
        if (command == button.item) provide(*button.key, [this, command] { this->run(command); });
    }
}

void Commands::run(Command command) {
    const Operation operation;
    // The handler is copied out of the entry first, so it may be replaced while it runs. A command
    // without one does nothing.
    if (const auto run = m_entries.at(command).run) showErrors("frmMain/" + nameOf(command), run);
}

bool Commands::isEnabled(Command command) const {
    return m_entries.at(command).action->isEnabled();
}

void Commands::setEnabled(Command command, bool enabled) {
    m_entries.at(command).enabled = enabled;
    update(m_entries.at(command));
}

void Commands::setEnabled(const QList<Command> &commands, bool enabled) {
    for (const Command command : commands) setEnabled(command, enabled);
}

void Commands::setLocked(const QList<Command> &commands, bool locked) {
    for (const Command command : commands) {
        m_entries.at(command).locked = locked;
        update(m_entries.at(command));
    }
}

void Commands::update(const Entry &entry) {
    const QMenu *menu = entry.action->menu();
    // Hidden items don't count here. Adding items to a submenu doesn't bring it back by itself;
    // that takes another setEnabled() or setLocked().
    const bool isEmpty = menu && menu->isEmpty();
    entry.action->setEnabled(entry.enabled && !entry.locked && !isEmpty);
}

bool Commands::isChecked(Command command) const {
    return m_entries.at(command).checked;
}

void Commands::setChecked(Command command, bool checked) {
    Entry &changed = m_entries.at(command);
    changed.checked = checked;
    changed.action->setChecked(checked);
}

QAction *Commands::action(Command command) const {
    return m_entries.at(command).action;
}

QMenu *Commands::menu(Command command) const {
    return m_entries.at(command).action->menu();
}

QString menuHelp(const QString &caption) {
    if (caption.isEmpty()) return {};
    constexpr int firstItem = 1001, lastItem = 1610, toHelp = 1000;
    for (const TextEntry &item : Text::menusTable) {
        const bool isItem = item.number >= firstItem && item.number <= lastItem;
        // It is enough that the caption contains the item's text, and the first match in the table
        // wins. The help for item 1001 is text 2001.
        if (isItem && caption.contains(text(item), Qt::CaseInsensitive))
            return text(findText(Text::menusTable, item.number + toHelp));
    }
    return {};
}

}  // namespace console
