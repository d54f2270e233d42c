#pragma once

#include <QObject>

/// While it lives, F1 in a dialog opens the help page that tells of it. The dialogs of the components are
/// among them, which know nothing of the help.
class DialogHelp : public QObject {
public:
    DialogHelp();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
};
