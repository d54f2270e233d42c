#pragma once

#include <functional>
#include <QLockFile>
#include <QString>

/// What programs need of the desktop that they run on.

/// Lets a program run only once for each set-up, for as long as the object lives.
class InstanceLock {
public:
    explicit InstanceLock(const QString &program);
    bool isHeldByAnother() const { return m_file.error() == QLockFile::LockFailedError; }

private:
    QLockFile m_file;
};

/// Calls `stop` from the event loop when the system asks the program to end.
void onTermination(const std::function<void()> &stop);
