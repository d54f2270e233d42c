/*
 * Walks all controls of a form and gives or takes their Tab stop, marking those it took in a
 * property so that a later call can give them back.
 */
#include "tabstops.h"

#include <QRadioButton>
#include <QTabWidget>

static bool isOnHiddenPage(const QWidget *control, const QList<QTabWidget *> &tabs) {
    for (const QTabWidget *pages : tabs)
        for (int page = 0; page < pages->count(); ++page)
            if (page != pages->currentIndex() && pages->widget(page)->isAncestorOf(control)) return true;
    return false;
}

void SetTabStops(QWidget *form) {
    constexpr char taken[] = "tabStopTaken";  // a control that never had a tab stop gets none
    const auto tabs = form->findChildren<QTabWidget *>();
    for (QWidget *control : form->findChildren<QWidget *>()) {
        // With a focus proxy the focus goes to another widget, which has its own turn in this
        // loop.
        if (control->parentWidget() == form || control->window() != form || control->focusProxy()) continue;
        const auto *option = qobject_cast<QRadioButton *>(control);
        const int policy = control->focusPolicy();
        if (!option && !(policy & Qt::TabFocus) && !control->property(taken).toBool()) continue;

        const bool isStop = !isOnHiddenPage(control, tabs) && (!option || option->isChecked());
        // Only the Tab bit changes, so a click still gives focus: StrongFocus, 11, becomes 10 and
        // later 11 again.
        control->setFocusPolicy(Qt::FocusPolicy(isStop ? policy | Qt::TabFocus : policy & ~Qt::TabFocus));
        control->setProperty(taken, !isStop);
    }
}
