#pragma once

#include <QString>

/// The file that is really written when an operator or a client gives this name: as it is spelled on the
/// disk, and past all links. It is a regular file, and under whatever name never a database, one of its
/// side files or the settings: an Error otherwise.
QString targetPath(const QString &name);
