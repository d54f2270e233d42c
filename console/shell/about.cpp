#include "about.h"

#include "common.h"
#include "moduleinfo.h"
#include "platform/forms/systeminfo.h"
#include "texts/console/shell.h"

#include <QApplication>
#include <QIcon>
#include <QLabel>
#include <QPushButton>

namespace console {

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

frmAbout::frmAbout(const QString &TheVersionCaption, QWidget *parent)
    : Form("frmAbout", text(Text::AboutTitle), parent) {
    auto *picture = new QLabel;
    picture->setObjectName("Image1");
    picture->setPixmap(QIcon(":/icons/halcyon.svg").pixmap(72));
    QPushButton *ok;
    setContent(column({
        row({picture,
             column({wrapped("lblDescription", text(Text::AboutDescription)),
                     plainText("lblVersion", text(Text::Version) + ": " + TheVersionCaption + version())})}),
        separator(),
        wrapped("lblDisclaimer", text(Text::Copyright)),
        buttons({
            button("cmdSysInfo", text(Text::SystemInfo),
                   [this] {
                       if (!StartSysInfo())
                           showMessage(this, "System Information Is Unavailable At This Time");
                   }),
            button("cmdModules", text(Text::Modules), [this] { frmModuleInfo(this).exec(); }),
            cancelButton("cmdOK", text(Text::OK)).to(ok),
        }),
    }));
    ok->setFocus();
    setFixedSize(460, heightForWidth(460));
}

}  // namespace console
