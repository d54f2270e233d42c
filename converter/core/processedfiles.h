#pragma once

#include <QStringList>

namespace converter {

/// Makes an imported file its generation "001" and moves the earlier ones up, of which `keep` remain.
/// With 0 the file is deleted. An Error tells what went wrong, with number -1 for a missing file.
void RenameTransFiles(const QString &path, int keep);

/// The names of the files "Account?.dat" and then "Card?.dat" in a folder.
QStringList GetCardAccountFileList(const QString &folder);

}  // namespace converter
