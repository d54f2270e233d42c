#pragma once

#include <functional>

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

/// Does long work on a thread of its own while the windows go on answering. Fails as the work does.
void runOnThread(const std::function<void()> &work);
