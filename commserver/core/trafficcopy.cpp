/*
 * Accepts a path for a traffic copy if targetPath() does and the file is missing, empty or has the
 * suffix cap, txt or log.
 */
#include "trafficcopy.h"

#include "domain/targetfile.h"
#include "platform/system/error.h"

#include <QFileInfo>

namespace commserver {

QString trafficCopyPath(const QString &name) {
    const QString path = targetPath(name);
    const QFileInfo target(path);
    if (target.size() > 0 && !QStringList{"cap", "txt", "log"}.contains(target.suffix().toLower()))
        throw Error(ErrorNumber::PermissionDenied, "This file exists and is no capture file: " + name);
    return path;
}

}  // namespace commserver
