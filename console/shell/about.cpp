#include "about.h"

#include "common.h"
#include "moduleinfo.h"
#include "platform/forms/systeminfo.h"

#include <QApplication>
#include <QIcon>
#include <QLabel>
#include <QPushButton>

static QLabel *wrapped(const char *name, const QString &text) {
    auto *label = new QLabel(text);
    label->setObjectName(name);
    label->setWordWrap(true);
    return label;
}

static QFrame *separator() {
    auto *line = new QFrame;
    line->setFrameStyle(QFrame::HLine | QFrame::Sunken);
    return line;
}

/// Such as "3.1 (build: 53)".
static QString version() {
    const QStringList numbers = QApplication::applicationVersion().split('.');
    return QString("%1.%2 (build: %3)").arg(numbers.value(0), numbers.value(1), numbers.value(2));
}

frmAbout::frmAbout(const QString &TheVersionCaption, QWidget *parent) : Form("frmAbout", text(3100), parent) {
    auto *picture = new QLabel;
    picture->setObjectName("Image1");
    picture->setPixmap(QIcon(":/icons/halcyon.svg").pixmap(72));
    QPushButton *ok;
    setContent(column({
        row({picture, column({wrapped("lblDescription", text(401)),
                              plainText("lblVersion", text(400) + ": " + TheVersionCaption + version())})}),
        separator(),
        wrapped("lblDisclaimer", text(500)),
        buttons({
            button("cmdSysInfo", text(3101),
                   [this] {
                       if (!StartSysInfo())
                           showMessage(this, "System Information Is Unavailable At This Time");
                   }),
            button("cmdModules", text(3102), [this] { frmModuleInfo(this).exec(); }),
            cancelButton("cmdOK", text(501)).to(ok),
        }),
    }));
    ok->setFocus();
    setFixedSize(460, heightForWidth(460));
}
