#include "programfiles.h"

#include "common.h"
#include "platform/system/files.h"
#include "platform/system/fileversion.h"

#include <QFileInfo>

static ProgramFile programFile(const QString &folder, const QString &wholeName, const QString &fileName) {
    const QFileInfo named(fileName);
    const bool isProgram = named.suffix().compare("exe", Qt::CaseInsensitive) == 0;
    const QString name = named.completeBaseName();
    const QFileInfo file(actualPath(joinPath(folder, isProgram ? name : "lib" + name + ".so")));
    return {wholeName, fileName, fileVersion(file.filePath()), isProgram ? "Executable" : "DLL",
            file.lastModified().date()};
}

std::vector<ProgramFile> programFiles(const QString &folder) {
    std::vector<ProgramFile> files;
    for (int i = 0; i < 8; ++i) files.push_back(programFile(folder, text(3401 + i), text(3409 + i)));
    return files;
}
