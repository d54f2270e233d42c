#include "desktop.h"

#include "messages.h"
#include "operation.h"
#include "platform/system/settings.h"
#include "texts/shared/entries.h"
#include "version.h"

#include <fcntl.h>
#include <unistd.h>
#include <csignal>
#include <QCryptographicHash>
#include <QFileInfo>
#include <QIcon>
#include <QPointer>
#include <QSessionManager>
#include <QSocketNotifier>

namespace {
struct LogoutQuestion {
    QPointer<QObject> owner;
    std::function<bool()> agrees;
};
std::vector<LogoutQuestion> logoutQuestions;
bool ending = false;

/// Prefers X, as under Wayland a window can't choose its place, nor open the menu of another window. A
/// QT_QPA_PLATFORM that the user has set holds; ours is not passed on to the programs that we start.
class PreferX {
public:
    PreferX() {
        if (m_chooses) qputenv(Platform, "xcb;wayland");
    }
    ~PreferX() {
        if (m_chooses) qunsetenv(Platform);
    }
    int &during(int &argc) const { return argc; }  // a temporary lives until QApplication is made

private:
    static constexpr char Platform[] = "QT_QPA_PLATFORM";
    const bool m_chooses = qEnvironmentVariableIsEmpty(Platform) && !qEnvironmentVariableIsEmpty("DISPLAY");
};

void neverRestart(QSessionManager &session) {
    session.setRestartHint(QSessionManager::RestartNever);
}

/// The desktop allows questions at a logout, but not when it only saves the session.
void askAboutLogout(QSessionManager &session) {
    neverRestart(session);
    if (logoutQuestions.empty() || !session.allowsInteraction()) return;
    if (mayLogOut())
        session.release();
    else
        session.cancel();
}
}  // namespace

/// The name differs from folder to folder: a copy that is made while the program runs has its lock file too.
static QString lockFile(const QString &program) {
    const QByteArray folder = QFileInfo(Settings::folder()).canonicalFilePath().toUtf8();
    const QByteArray place = QCryptographicHash::hash(folder, QCryptographicHash::Sha1).toHex().left(8);
    return Settings::folder() + QFileInfo(Settings::file()).fileName() + '.' + program + '.' + place;
}

InstanceLock::InstanceLock(const QString &program) : m_file(lockFile(program)) {
    // For a file that came with a copy of the folder from another machine; a running program keeps its lock.
    m_file.setStaleLockTime(1000);
    m_file.tryLock(0);
}

DesktopProgram::DesktopProgram(int &argc, char **argv, const QString &icon)
    : QApplication(PreferX().during(argc), argv) {
    setApplicationVersion(HALCYON_VERSION);
    setWindowIcon(QIcon(icon));
    setQuitOnLastWindowClosed(false);
    setQuitLockEnabled(false);  // some desktops hold a QEventLoopLocker while our tray icon is shown
    connect(this, &QGuiApplication::saveStateRequest, neverRestart);
    connect(this, &QGuiApplication::commitDataRequest, askAboutLogout);
}

void DesktopProgram::onTermination(const std::function<void()> &stop) {
    m_stop = stop;
    static int wake[2];
    if (pipe2(wake, O_CLOEXEC) != 0) return;
    auto *notifier = new QSocketNotifier(wake[0], QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, [=, this] {
        notifier->setEnabled(false);
        terminate();
    });
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        std::signal(signal, [](int) { [[maybe_unused]] const ssize_t written = write(wake[1], "", 1); });
}

bool DesktopProgram::showRefusal() const {
    if (arguments().value(1) != "-refused") return false;
    showMessage(nullptr, arguments().value(2), QMessageBox::Critical);
    return true;
}

/// Qt would close the windows one by one, whatever they are in the middle of.
bool DesktopProgram::event(QEvent *event) {
    if (event->type() != QEvent::Quit || !m_stop) return QApplication::event(event);
    QMetaObject::invokeMethod(this, &DesktopProgram::terminate, Qt::QueuedConnection);
    return true;
}

void DesktopProgram::terminate() {
    if (!std::exchange(ending, true)) m_stop();
}

bool isEnding() {
    return ending;
}

void onLogout(QObject *owner, std::function<bool()> agrees) {
    std::erase_if(logoutQuestions, [](const LogoutQuestion &question) { return !question.owner; });
    logoutQuestions.push_back({owner, std::move(agrees)});
}

bool mayLogOut() {
    const Operation operation;
    for (const LogoutQuestion &question : std::vector(logoutQuestions))
        if (question.owner && !question.agrees()) return false;
    return true;
}

bool mayLoseEdits(const QWidget *window) {
    return confirm(nullptr, text(shared::Text::LogoutLosesEdits).arg(window->windowTitle()),
                   QMessageBox::Warning);
}
