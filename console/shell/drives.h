#pragma once

#include <QStringList>

namespace console {

/// Where the machine's own disk, its other disks and the network's begin: "/", "/media/usb".
QStringList drives();
/// The one on which a folder lies.
QString driveOf(const QString &folder, const QStringList &drives);

/// What the operator can do about a folder that can't be reached; empty: nothing special.
QString driveHint(const QString &folder);

}  // namespace console
