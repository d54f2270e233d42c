/*
 * Finds a use for a key among another window's menus: first a menu whose access key it is, then,
 * depth first, a command with that shortcut. A menu opens at once, but a command is only queued,
 * so True says that it was found, not that it has run.
 */
#include "menukeys.h"

#include <QKeyEvent>
#include <QMenuBar>

static bool canBeChosen(const QAction *item) {
    return item->isEnabled() && item->isVisible();
}

static QAction *withShortcut(const QList<QAction *> &items, const QKeySequence &keys) {
    for (QAction *item : items) {
        // A disabled or hidden menu hides its whole contents from the search, too.
        if (!canBeChosen(item)) continue;
        if (item->shortcuts().contains(keys)) return item;
        if (QAction *inner = item->menu() ? withShortcut(item->menu()->actions(), keys) : nullptr)
            return inner;
    }
    return nullptr;
}

bool offerKey(QMenuBar &menus, const QKeyEvent &key) {
    const QKeySequence keys(key.keyCombination());
    for (QAction *menu : menus.actions()) {
        if (!canBeChosen(menu) || QKeySequence::mnemonic(menu->text()) != keys) continue;
        menus.setActiveAction(menu);
        return true;
    }
    QAction *command = withShortcut(menus.actions(), keys);
    // The command may close the window that has the key.
    if (command) QMetaObject::invokeMethod(command, &QAction::trigger, Qt::QueuedConnection);
    return command;
}
