/*
 * Shows pages of the help resource in a small browser window. Both showHelp and readHelp first
 * register the resource file from the program folder, and give up after a message when that fails.
 * showHelp keeps one window and turns it to the page asked for; readHelp runs a window of its own
 * and returns when that is closed. Either way the page comes from pageOf.
 */
#include "help.h"

#include "platform/forms/messages.h"
#include "platform/system/files.h"

#include <QDialogButtonBox>
#include <QIcon>
#include <QPointer>
#include <QPushButton>
#include <QResource>
#include <QTextBrowser>
#include <QVBoxLayout>

namespace console {

static const QString HelpFile = "HALCYON FOR WINDOWS.HLP";

static QUrl pageOf(HelpContext context) {
    switch (context) {
        case HelpContext::StartUp:
            return QUrl("qrc:/help/startup.html");
        case HelpContext::DosUsers:
            return QUrl("qrc:/help/dosusers.html");
        case HelpContext::Contents:
            break;
    }
    // Contents arrives here through its break, and so would a number outside the enumeration.
    return QUrl("qrc:/help/contents.html");
}

static bool openHelpFile(QWidget *parent) {
    if (QResource::registerResource(programFolder() + HelpFile)) return true;
    showMessage(parent, "Unable to display Help Contents. Help file cannot be found");
    return false;
}

void readHelp(HelpContext context) {
    if (openHelpFile(nullptr)) HelpWindow(context).exec();
}

void showHelp(HelpContext context, QWidget *parent) {
    if (!openHelpFile(parent)) return;
    // The window deletes itself on closing, which sets this QPointer to null, so the next call
    // makes a new one instead of using a dead pointer.
    static QPointer<HelpWindow> window;
    if (!window) {
        window = new HelpWindow(context);
        window->setAttribute(Qt::WA_DeleteOnClose);
    }
    window->turnTo(context);
    window->show();
    window->raise();
    window->activateWindow();
}

HelpWindow::HelpWindow(HelpContext context, QWidget *parent)
    : QDialog(parent), m_pages(new QTextBrowser(this)) {
    setObjectName("frmHelp");
    setWindowTitle("Halcyon Help");
    setWindowIcon(QIcon(":/icons/help.svg"));
    m_pages->setObjectName("pages");
    m_pages->document()->setDocumentMargin(16);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Close, this);
    QPushButton *contents = buttons->addButton("C&ontents", QDialogButtonBox::ActionRole);
    QPushButton *back = buttons->addButton("&Back", QDialogButtonBox::ActionRole);
    // No page has been left yet; from here on the browser's history switches the button.
    back->setEnabled(false);
    connect(contents, &QPushButton::clicked, this, [this] { turnTo(HelpContext::Contents); });
    connect(back, &QPushButton::clicked, m_pages, &QTextBrowser::backward);
    connect(m_pages, &QTextBrowser::backwardAvailable, back, &QPushButton::setEnabled);
    // The Close button has the reject role, so its click arrives as rejected.
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_pages);
    layout->addWidget(buttons);
    resize(640, 560);
    turnTo(context);
}

void HelpWindow::turnTo(HelpContext context) {
    m_pages->setSource(pageOf(context));
}

}  // namespace console
