#pragma once

#include <QDialog>

class QTextBrowser;

namespace console {

/// The pages of the help file, by the numbers under which the programs open them.
enum class HelpContext { StartUp = 3, Contents = 4, DosUsers = 29 };

/// Opens the help window at a page, or turns to it there.
void showHelp(HelpContext context, QWidget *parent);
void readHelp(HelpContext context);  // and waits until the operator has closed it

class HelpWindow : public QDialog {
    Q_OBJECT
public:
    explicit HelpWindow(HelpContext context, QWidget *parent = nullptr);
    void turnTo(HelpContext context);

private:
    QTextBrowser *m_pages;
};

}  // namespace console
