#pragma once

#include <QString>

/// Our programs that serve others. Each has the name of its message socket, ends when nobody needs it,
/// and is started again by the next message that asks for that.

bool startsProgram(const QString &socketName, const QString &message);  // a closing request starts nobody
bool isOpeningRequest(const QString &message);                          // saying it twice does no harm

/// Starts it from this program's folder, to outlive this one. The process, or 0 where that failed.
qint64 startProgram(const QString &socketName);
bool isRunning(qint64 process);
