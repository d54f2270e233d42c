/*
 * Shows items whose whole text is in m_texts in bold red, and leaves the others to the standard
 * delegate.
 */
#include "emphasis.h"

void Emphasis::initStyleOption(QStyleOptionViewItem *item, const QModelIndex &index) const {
    QStyledItemDelegate::initStyleOption(item, index);
    if (!m_texts.contains(item->text)) return;
    if (item->state.testFlag(QStyle::State_Selected)) {  // red can't be read on the colour of the selection
        item->state.setFlag(QStyle::State_Selected, false);
        item->backgroundBrush = item->palette.base();
    }
    item->font.setBold(true);
    // A base colour with a lightness under 128 counts as dark and gets the paler red.
    const bool isDark = item->palette.color(QPalette::Base).lightness() < 128;
    item->palette.setColor(QPalette::Text, isDark ? 0xff7070 : 0xc00000);
}
