#pragma once

#include <QDialog>

class QLineEdit;
class QTextBrowser;

/// Opens the help window at a page of data/help/, or at a place in it such as "export#economy".
void showHelp(const QString &page, QWidget *parent);
void readHelp(const QString &page);  // and waits until the operator has closed it
void searchHelp(QWidget *parent);    // with the cursor in its search field

/// A box for a failure, with a button that opens the page which tells what to do about it.
void showFailureWithHelp(QWidget *parent, const QString &failure, const QString &page,
                         const QString &title = {});

class HelpWindow : public QDialog {
    Q_OBJECT
public:
    explicit HelpWindow(const QString &page, QWidget *parent = nullptr);
    void turnTo(const QString &page);
    void beginSearch();

private:
    void search(const QString &words);

    QLineEdit *m_search;
    QTextBrowser *m_pages;
};
