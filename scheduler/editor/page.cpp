#include "page.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QLayout>
#include <QTreeWidget>

namespace scheduler {

namespace {
/// Each click, or Space, adds one row to the choice or takes it out. Typing a name only leads to its row.
class ChoiceList : public QTreeWidget {
public:
    ChoiceList() { setSelectionMode(MultiSelection); }

    void keyboardSearch(const QString &typed) override {
        if (typed == " " && !isInName()) return;  // it was for the choice
        m_lastKey.start();
        QTreeWidget::keyboardSearch(typed);
    }

protected:
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index,
                                                         const QEvent *event) const override {
        const bool isTyped = !event || (event->type() == QEvent::KeyPress && isInName());
        return isTyped ? QItemSelectionModel::NoUpdate : QTreeWidget::selectionCommand(index, event);
    }

private:
    bool isInName() const {
        return m_lastKey.isValid() && !m_lastKey.hasExpired(QApplication::keyboardInputInterval());
    }

    QElapsedTimer m_lastKey;  // of a name
};
}  // namespace

void Page::setContent(const LayoutItem &content) {
    Fields *fields = layOut(this, content);
    fields->letEnterPressOK();
    connect(fields, &Fields::edited, this, &Page::changed);
    layout()->setContentsMargins({});
}

QTreeWidget *Page::newList(const QString &name, const QStringList &columns) {
    auto *list = new ChoiceList;
    list->setObjectName(name);
    list->setHeaderLabels(columns);
    list->setRootIsDecorated(false);
    return list;
}

}  // namespace scheduler
