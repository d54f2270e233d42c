#include "commands.h"

#include "menus.h"
#include "platform/forms/operation.h"
#include "platform/forms/steps.h"
#include "texts/console/menus.h"

#include <QAction>
#include <QIcon>
#include <QMenu>
#include <QMenuBar>
#include <QToolBar>
#include <stdexcept>

namespace console {

Commands::Commands(QMenuBar *menus, QToolBar *tools) {
    addMenus(menus);
    addTools(tools);
    for (const auto &[name, command] : m_commands) update(command);
}

void Commands::addMenus(QMenuBar *bar) {
    std::vector<QMenu *> open;  // the menus around the next item
    for (const MenuItem &item : menuItems()) {
        open.resize(item.level);
        QAction *action;
        if (item.flags & MenuItem::Submenu) {
            auto *menu = open.empty() ? bar->addMenu(text(item.text)) : open.back()->addMenu(text(item.text));
            connect(menu, &QMenu::hovered, this, [this](const QAction *hovered) {
                emit highlighted(hovered->menu() ? QString() : hovered->text());
            });
            connect(menu, &QMenu::aboutToHide, this, [this] { emit highlighted({}); });
            menu->setObjectName(item.name);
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
        if (!*button.key) {
            if (!tools->actions().isEmpty()) tools->addSeparator();
            continue;
        }
        QAction *action = tools->addAction(text(button.text));
        if (*button.icon) action->setIcon(QIcon(QString(":/icons/%1.svg").arg(button.icon)));
        action->setCheckable(button.flags & ToolButton::Checkable);
        action->setVisible(!(button.flags & ToolButton::Hidden));
        add(button.key, action, !(button.flags & ToolButton::Disabled));
    }
}

void Commands::add(const QString &name, QAction *action, bool enabled) {
    action->setObjectName(name);
    m_commands[name].action = action;
    m_commands[name].enabled = enabled;
    connect(action, &QAction::triggered, this, [this, name] {
        Command &clicked = command(name);
        clicked.action->setChecked(clicked.checked);
        this->run(name);
    });
}

void Commands::provide(const QString &name, std::function<void()> run) {
    command(name).run = std::move(run);
    for (const ToolButton &button : toolButtons()) {
        if (name == button.item) provide(button.key, [this, name] { this->run(name); });
    }
}

void Commands::run(const QString &name) {
    const Operation operation;
    if (const auto run = command(name).run) showErrors("frmMain/" + name, run);
}

bool Commands::isEnabled(const QString &name) const {
    return command(name).action->isEnabled();
}

void Commands::setEnabled(const QString &name, bool enabled) {
    command(name).enabled = enabled;
    update(command(name));
}

void Commands::setEnabled(const QStringList &names, bool enabled) {
    for (const QString &name : names) setEnabled(name, enabled);
}

void Commands::setLocked(const QStringList &names, bool locked) {
    for (const QString &name : names) {
        command(name).locked = locked;
        update(command(name));
    }
}

void Commands::update(const Command &command) {
    const QMenu *menu = command.action->menu();
    const bool isEmpty = menu && menu->isEmpty();
    command.action->setEnabled(command.enabled && !command.locked && !isEmpty);
}

bool Commands::isChecked(const QString &name) const {
    return command(name).checked;
}

void Commands::setChecked(const QString &name, bool checked) {
    Command &changed = command(name);
    changed.checked = checked;
    changed.action->setChecked(checked);
}

void Commands::setVisible(const QString &name, bool visible) {
    command(name).action->setVisible(visible);
}

QAction *Commands::action(const QString &name) const {
    return command(name).action;
}

QMenu *Commands::menu(const QString &name) const {
    return command(name).action->menu();
}

Commands::Command &Commands::command(const QString &name) {
    return const_cast<Command &>(std::as_const(*this).command(name));
}

const Commands::Command &Commands::command(const QString &name) const {
    const auto found = m_commands.find(name);
    if (found == m_commands.end()) throw std::out_of_range("no command " + name.toStdString());
    return found->second;
}

QString menuHelp(const QString &caption) {
    if (caption.isEmpty()) return {};
    constexpr int firstItem = 1001, lastItem = 1610, toHelp = 1000;
    for (const TextEntry &item : Text::menusTable) {
        const bool isItem = item.number >= firstItem && item.number <= lastItem;
        if (isItem && caption.contains(text(item), Qt::CaseInsensitive))
            return text(findText(Text::menusTable, item.number + toHelp));
    }
    return {};
}

}  // namespace console
