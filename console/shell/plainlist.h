#pragma once

#include <QTreeWidget>

namespace console {

/// A list of rows in titled columns, for the few rows that a dialog holds itself.
inline QTreeWidget *plainList(const QString &name, const QStringList &titles) {
    auto *list = new QTreeWidget;
    list->setObjectName(name);
    list->setHeaderLabels(titles);
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->setAllColumnsShowFocus(true);
    return list;
}

}  // namespace console
