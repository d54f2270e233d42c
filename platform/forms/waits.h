#pragma once

#include <functional>

class Progress;
class QWidget;

/// Shows the busy pointer for the length of a scope. Message boxes show the normal one meanwhile.
class BusyPointer {
public:
    BusyPointer();
    ~BusyPointer();
    BusyPointer(const BusyPointer &) = delete;
    BusyPointer &operator=(const BusyPointer &) = delete;
};

/// Shows a window and goes on when it is painted: work that follows would keep it from that.
void showNow(QWidget *window);

/// Short waits that keep windows, timers and sockets alive.
void waitFor(int milliseconds);
bool waitUntil(const std::function<bool()> &condition, int milliseconds);  // False: the time ran out

/// Does long work on a thread of its own, as an Operation: windows, timers and messages are served meanwhile.
/// Fails as the work does.
void runOnThread(const std::function<void()> &work);
/// The same for work that tells its progress, which `show` displays ten times a second. It is cancelled when
/// the program has to end meanwhile.
void runOnThread(const std::function<void()> &work, Progress &progress, const std::function<void()> &show);
bool isLongWorkRunning();  // which may have the database to itself
