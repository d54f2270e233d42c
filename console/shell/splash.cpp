#include "splash.h"

#include "common.h"
#include "platform/forms/waits.h"
#include "texts/console/shell.h"

#include <QApplication>
#include <QIcon>
#include <QLabel>
#include <QScreen>
#include <QVBoxLayout>

namespace console {

// ---- The splash window ----

constexpr QSize LogoSize(500, 300);

frmSplash::frmSplash(const QString &TheVersionCaption) : QWidget(nullptr, Qt::SplashScreen) {
    setObjectName("frmSplash");
    setFixedSize(LogoSize);
    auto *logo = new QLabel(this);
    logo->setObjectName("picLogo");
    logo->setPixmap(QIcon(":/icons/splash.svg").pixmap(LogoSize));

    const QStringList numbers = QApplication::applicationVersion().split('.');
    auto *version = new QLabel(this);
    version->setObjectName("lblVersion");
    version->setText(text(Text::Version) + ": " + TheVersionCaption + ' ' + numbers.mid(0, 2).join('.'));
    version->setStyleSheet("color: #0a4a66");
    version->adjustSize();
    version->move(LogoSize.width() - 24 - version->width(), 92);

    move(screen()->availableGeometry().center() - rect().center());
    showNow(this);
    m_shown.start();
}

void frmSplash::staySeen() {
    waitFor(3000 - int(m_shown.elapsed()));
}

// ---- The wait window ----

static QLabel *line(const char *name, const QString &text, bool stressed) {
    auto *label = new QLabel(text);
    label->setObjectName(name);
    label->setAlignment(Qt::AlignCenter);
    QFont font = label->font();
    if (stressed) {
        font.setPointSize(12);
        font.setBold(true);
    }
    label->setFont(font);
    return label;
}

MsgSplash::MsgSplash(const QString &work, bool AppGoingToExit)
    : QDialog(nullptr, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint),
      m_lowerLine(line("lblLabel1", "Please Wait ...", !AppGoingToExit)) {
    setObjectName("MsgSplash");
    setModal(true);
    auto *lines = new QVBoxLayout(this);
    lines->setContentsMargins(36, 20, 36, 20);
    lines->setSpacing(10);
    lines->addWidget(line("lblLabel0", work, AppGoingToExit));
    lines->addWidget(m_lowerLine);
    setFixedSize(sizeHint().expandedTo({300, 0}));
    show();
}

void MsgSplash::run(const std::function<void()> &work) {
    runOnThread(work);
}

void MsgSplash::AppChangeText(const QString &text) {
    m_lowerLine->setText(text);
}

}  // namespace console
