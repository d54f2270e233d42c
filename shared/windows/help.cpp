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

static const QString HelpFile = "HALCYON FOR WINDOWS.HLP";

static bool openHelpFile(QWidget *parent) {
    if (QResource::registerResource(programFolder() + HelpFile)) return true;
    showMessage(parent, "Unable to display Help Contents. Help file cannot be found");
    return false;
}

void readHelp(const QString &page) {
    if (openHelpFile(nullptr)) HelpWindow(page).exec();
}

void showHelp(const QString &page, QWidget *parent) {
    if (!openHelpFile(parent)) return;
    static QPointer<HelpWindow> window;
    if (!window) {
        window = new HelpWindow(page);
        window->setAttribute(Qt::WA_DeleteOnClose);
    }
    window->turnTo(page);
    window->show();
    window->raise();
    window->activateWindow();
}

HelpWindow::HelpWindow(const QString &page, QWidget *parent)
    : QDialog(parent), m_pages(new QTextBrowser(this)) {
    setObjectName("frmHelp");
    setWindowTitle("Halcyon Help");
    setWindowIcon(QIcon(":/icons/help.svg"));
    m_pages->setObjectName("pages");
    m_pages->document()->setDocumentMargin(16);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Close, this);
    QPushButton *contents = buttons->addButton("C&ontents", QDialogButtonBox::ActionRole);
    QPushButton *back = buttons->addButton("&Back", QDialogButtonBox::ActionRole);
    back->setEnabled(false);
    connect(contents, &QPushButton::clicked, this, [this] { turnTo("contents"); });
    connect(back, &QPushButton::clicked, m_pages, &QTextBrowser::backward);
    connect(m_pages, &QTextBrowser::backwardAvailable, back, &QPushButton::setEnabled);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_pages);
    layout->addWidget(buttons);
    resize(640, 560);
    turnTo(page);
}

void HelpWindow::turnTo(const QString &page) {
    m_pages->setSource(QUrl("qrc:/help/" + page + ".html"));
}
