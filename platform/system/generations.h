#pragma once

#include <QDateTime>
#include <QString>

/// Turns a log into its newest numbered generation: "debug.log" becomes "debug.001", the earlier
/// "debug.001" becomes "debug.002" and so on, without gaps. Generations last written at or before
/// `cutoff` go, and so do the oldest beyond `keep`. Does nothing where there is no such file.
void RotateLogFile(const QString &path, const QDateTime &cutoff, int keep);
