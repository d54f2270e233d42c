/*
 * Shows help pages out of a resource file, which has to be registered before a window can load any
 * of them. A page opens either in a modal window, which returns when it is closed, or in one
 * shared window that is raised and turned to the new page. The search reads every page anew and
 * lists the matches on a page of its own.
 */
#include "help.h"

#include "platform/forms/messages.h"
#include "platform/system/files.h"

#include <algorithm>
#include <QDialogButtonBox>
#include <QDir>
#include <QIcon>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QResource>
#include <QTextBrowser>
#include <QVBoxLayout>

static const QString HelpFile = "HALCYON FOR WINDOWS.HLP";

static bool openHelpFile(QWidget *parent) {
    if (QResource::registerResource(programFolder() + HelpFile)) return true;
    showMessage(parent, "Unable to display Help Contents. Help file cannot be found");
    return false;
}

void readHelp(const QString &page) {
    if (openHelpFile(nullptr)) HelpWindow(page).exec();
}

void showFailureWithHelp(QWidget *parent, const QString &failure, const QString &page, const QString &title) {
    // Asks again after each reading of the help, until the answer is something other than Help.
    while (ask(parent, failure, QMessageBox::Ok | QMessageBox::Help, QMessageBox::Critical, title,
               QMessageBox::Ok) == QMessageBox::Help)
        readHelp(page);
}

static HelpWindow *raisedWindow(const QString &page, QWidget *parent) {
    if (!openHelpFile(parent)) return nullptr;
    // QPointer turns null by itself when the window is deleted, so the next call makes a new one.
    // The parent serves only for the failure message; the window has none and can outlive the
    // dialog that asked for it.
    static QPointer<HelpWindow> window;
    if (!window || window->isHidden()) {  // a closed one may still wait to be deleted
        window = new HelpWindow(page);
        window->setAttribute(Qt::WA_DeleteOnClose);
    }
    window->turnTo(page);
    window->show();
    window->raise();
    window->activateWindow();
    return window;
}

void showHelp(const QString &page, QWidget *parent) {
    raisedWindow(page, parent);
}

void searchHelp(QWidget *parent) {
    if (HelpWindow *window = raisedWindow("contents", parent)) window->beginSearch();
}

HelpWindow::HelpWindow(const QString &page, QWidget *parent)
    : QDialog(parent), m_search(new QLineEdit(this)), m_pages(new QTextBrowser(this)) {
    setObjectName("frmHelp");
    setWindowTitle("Halcyon Help");
    setWindowIcon(QIcon(":/icons/help.svg"));
    m_pages->setObjectName("pages");
    m_pages->document()->setDocumentMargin(16);
    m_pages->setFocus();
    m_search->setObjectName("txtSearch");
    m_search->setPlaceholderText("Search for help on...");
    m_search->setClearButtonEnabled(true);
    connect(m_search, &QLineEdit::textEdited, this, &HelpWindow::search);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Close, this);
    QPushButton *contents = buttons->addButton("C&ontents", QDialogButtonBox::ActionRole);
    QPushButton *back = buttons->addButton("&Back", QDialogButtonBox::ActionRole);
    back->setEnabled(false);
    // Otherwise Enter in the search field would press one of these buttons.
    for (QAbstractButton *button : buttons->buttons())
        static_cast<QPushButton *>(button)->setAutoDefault(false);
    connect(contents, &QPushButton::clicked, this, [this] { turnTo("contents"); });
    connect(back, &QPushButton::clicked, m_pages, &QTextBrowser::backward);
    connect(m_pages, &QTextBrowser::backwardAvailable, back, &QPushButton::setEnabled);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_search);
    layout->addWidget(m_pages);
    layout->addWidget(buttons);
    resize(640, 560);
    turnTo(page);
}

void HelpWindow::turnTo(const QString &page) {
    QUrl place("qrc:/help/" + page);
    // Changes the path alone, so a place in the page stays behind it: "archive#repricing" becomes
    // /help/archive.html with the fragment repricing.
    place.setPath(place.path() + ".html");
    m_pages->setSource(place);
}

void HelpWindow::beginSearch() {
    m_search->setFocus();
    m_search->selectAll();
}

/// Lists the pages that have all of the words.
void HelpWindow::search(const QString &words) {
    QString found;
    for (const QString &name : QDir(":/help").entryList({"*.html"})) {
        QFile file(":/help/" + name);
        if (name == "search.html" || name == "contents.html" || !file.open(QFile::ReadOnly)) continue;
        QTextDocument page;
        page.setHtml(QString::fromUtf8(file.readAll()));
        // Takes the plain text once for all words, so tags and attributes don't count as matches.
        const auto has = [text = page.toPlainText()](const QString &word) {
            return text.contains(word, Qt::CaseInsensitive);
        };
        // A space at the end gives an empty word, which every text contains: "fuel " finds the
        // same as "fuel", and an empty field lists all pages.
        if (std::ranges::all_of(words.split(' '), has))
            found += QString("<p><a href='%1'>%2</a></p>")
                         .arg(name, page.metaInformation(QTextDocument::DocumentTitle).toHtmlEscaped());
    }
    turnTo("search");
    // While the search page already shows, turnTo doesn't load it again. Without this the new
    // results would be added below those of the last keystroke.
    m_pages->reload();
    m_pages->append(found.isEmpty() ? "<p>No page has these words.</p>" : found);
    m_pages->moveCursor(QTextCursor::Start);  // appending scrolls to the end
}
