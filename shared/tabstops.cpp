#include "tabstops.h"

#include <QRadioButton>

void SetTabStops(QWidget *form) {
    for (QWidget *control : form->findChildren<QWidget *>()) {
        if (control->parentWidget() == form || control->focusPolicy() == Qt::NoFocus) continue;
        const auto *option = qobject_cast<QRadioButton *>(control);
        const bool reachable = control->isVisibleTo(form) && (!option || option->isChecked());
        control->setFocusPolicy(Qt::FocusPolicy(reachable ? control->focusPolicy() | Qt::TabFocus
                                                          : control->focusPolicy() & ~Qt::TabFocus));
    }
}
