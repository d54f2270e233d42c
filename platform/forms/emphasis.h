#pragma once

#include <QStyledItemDelegate>

/// Has a list or one of its columns show these texts in bold and red, in dark colours too.
class Emphasis : public QStyledItemDelegate {
public:
    Emphasis(const QStringList &texts, QObject *list) : QStyledItemDelegate(list), m_texts(texts) {}

protected:
    void initStyleOption(QStyleOptionViewItem *item, const QModelIndex &index) const override;

private:
    QStringList m_texts;
};
