/*
 * Draws the start picture with the version on it and keeps it up for a minimum time, and runs work
 * behind a wait window.
 */
#include "splash.h"

#include "common.h"
#include "platform/forms/waits.h"
#include "texts/console/shell.h"

#include <QApplication>
#include <QIcon>
#include <QLabel>
#include <QScreen>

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
    // Only the first two parts of the version show: "4.2.1" appears as "4.2".
    version->setText(text(Text::Version) + ": " + TheVersionCaption + ' ' + numbers.mid(0, 2).join('.'));
    version->setStyleSheet("color: #0a4a66");
    version->adjustSize();
    // Needs the width that adjustSize() has just set: a label 100 wide starts at 376, which leaves
    // 24 free at the right.
    version->move(LogoSize.width() - 24 - version->width(), 92);

    move(screen()->availableGeometry().center() - rect().center());
    showNow(this);
    m_shown.start();
}

void frmSplash::staySeen() {
    // Waits only for what is left: 1200 ms after the picture appeared, another 1800.
    waitFor(3000 - int(m_shown.elapsed()));
}

// ---- The wait window ----

MsgSplash::MsgSplash(const QString &work, bool AppGoingToExit)
    : WaitWindow("MsgSplash", AppGoingToExit ? UpperLine : LowerLine), m_work(work) {
    tell(work);
}

void MsgSplash::run(const std::function<void()> &work) {
    runOnThread(work);
}

void MsgSplash::AppChangeText(const QString &text) {
    // The work is passed again, so only the second text changes.
    tell(m_work, text);
}

}  // namespace console
