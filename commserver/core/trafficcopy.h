#pragma once

#include <QString>

namespace commserver {

/// The targetPath() for a copy of the traffic, which empties its file: an existing one must be named as
/// such a copy is, so that polled data, card updates and backups stay.
QString trafficCopyPath(const QString &name);

}  // namespace commserver
