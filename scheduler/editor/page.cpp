#include "page.h"

#include <QLayout>
#include <QTreeWidget>

namespace scheduler {

void Page::setContent(const LayoutItem &content) {
    Fields *fields = layOut(this, content);
    fields->letEnterPressOK();
    connect(fields, &Fields::edited, this, &Page::changed);
    layout()->setContentsMargins({});
}

QTreeWidget *Page::newList(const QString &name, const QStringList &columns) {
    auto *list = new QTreeWidget;
    list->setObjectName(name);
    list->setHeaderLabels(columns);
    list->setRootIsDecorated(false);
    list->setSelectionMode(QTreeWidget::ExtendedSelection);
    return list;
}

}  // namespace scheduler
