#pragma once

#include <QString>

namespace commserver {

/// The targetPath() for a copy of the traffic. Writing it empties the file, so an existing file is taken only
/// if it is named like such a copy: polled data, card updates and backups must not be overwritten.
QString trafficCopyPath(const QString &name);

}  // namespace commserver
