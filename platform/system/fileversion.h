#pragma once

#include <QString>

/// The version of one of the system's programs or components, from the mark that the build puts into
/// each. Empty where there is no such file, or it isn't one of them.
QString fileVersion(const QString &path);
