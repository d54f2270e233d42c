#pragma once

#include <functional>
#include <QApplication>
#include <QLockFile>

/// What programs need of the desktop that they run on.

/// Lets a program run only once for each set-up, for as long as the object lives.
class InstanceLock {
public:
    explicit InstanceLock(const QString &program);
    bool isHeldByAnother() const { return m_file.error() == QLockFile::LockFailedError; }

private:
    QLockFile m_file;
};

/// The application of each of our programs. It runs on X where there is one, ends only when it is told to,
/// and is not started again at the next login, where it would lack its data folder.
class DesktopProgram : public QApplication {
public:
    DesktopProgram(int &argc, char **argv, const QString &icon = ":/icons/halcyon.svg");

    /// Shows the REASON if the launcher has started the program with "-refused REASON", else returns false.
    bool showRefusal() const;

    /// Calls `stop`, once and from the event loop, when the program has to end: on a signal, at the end of a
    /// logout and on quit(). It must lead to exit(). A desktop that only saves its session stops nothing.
    void onTermination(const std::function<void()> &stop);

protected:
    bool event(QEvent *event) override;

private:
    void terminate();

    std::function<void()> m_stop;
};

/// The program has to end, and nobody is there to answer: boxes aren't shown, and long work is cancelled.
bool isEnding();

/// While its owner lives, `agrees` may ask the operator when a logout begins; False cancels the logout.
/// It must leave the program able to go on, as another program may still cancel.
void onLogout(QObject *owner, std::function<bool()> agrees);
bool mayLogOut();                          // asks them all, up to the first that refuses
bool mayLoseEdits(const QWidget *window);  // the question about one whose entries are not saved
