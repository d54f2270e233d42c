#pragma once

#include <QString>

/// What has to stand on the disk before the next step may rely on it. Both fail with PermissionDenied.

void flushToDisk(const QString &fileOrFolder);
/// Keeps a file as it is now under a second name, for when another takes its place.
void keepFileAs(const QString &file, const QString &secondName);
