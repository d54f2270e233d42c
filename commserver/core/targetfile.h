#pragma once

#include <QString>

namespace commserver {

/// Where a file that a client names is written. It is a regular file, and under whatever name never a
/// database or the settings: an Error otherwise.
QString targetPath(const QString &name);

/// The same for a copy of the traffic, which empties its file: an existing one must be named as such a
/// copy is, so that polled data, card updates and backups stay.
QString trafficCopyPath(const QString &name);

}  // namespace commserver
