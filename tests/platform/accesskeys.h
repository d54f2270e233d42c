#pragma once

#include <QKeySequence>
#include <QTabBar>

/// The captions in a window, as it is now, whose access key belongs to another one too.
inline QStringList ambiguousCaptions(const QWidget &window, bool withDisabled = false) {
    QStringList captions, ambiguous;
    for (const QWidget *part : window.findChildren<QWidget *>()) {
        if (!part->isVisibleTo(&window) || !(withDisabled || part->isEnabled())) continue;
        captions += part->property("text").toString();
        if (const auto *tabs = qobject_cast<const QTabBar *>(part))
            for (int tab = 0; tab < tabs->count(); ++tab) captions += tabs->tabText(tab);
    }
    QList<QKeySequence> keys;
    for (const QString &caption : captions) {
        const QKeySequence key = QKeySequence::mnemonic(caption);
        if (keys.contains(key)) ambiguous += caption;
        if (!key.isEmpty()) keys += key;
    }
    return ambiguous;
}
