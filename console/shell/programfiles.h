#pragma once

#include <QDate>
#include <vector>

namespace console {

/// One of the system's programs and components, as its file beside the console is.
struct ProgramFile {
    QString wholeName;
    QString fileName;
    QString version;  // empty: the file is missing
    QString type;     // "Executable" or "DLL"
    QDate date;       // of its last change
};
std::vector<ProgramFile> programFiles(const QString &folder);

}  // namespace console
