/*
 * Grabs an entry as it is painted and looks for a dot whose red exceeds both green and blue by at
 * least 100, which grey never does.
 */
#pragma once

#include <QAbstractItemView>

/// Whether a list shows this entry in red.
inline bool hasRedText(QAbstractItemView &list, const QModelIndex &entry) {
    const QImage shown = list.viewport()->grab(list.visualRect(entry)).toImage();
    for (int x = 0; x < shown.width(); ++x)
        for (int y = 0; y < shown.height(); ++y)
            if (const QColor dot = shown.pixelColor(x, y);
                dot.red() > dot.blue() + 99 && dot.red() > dot.green() + 99)
                return true;
    return false;
}
