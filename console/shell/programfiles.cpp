/*
 * Lists the system's eight modules with version, type and date, each read from the file that
 * stands for the module in the given folder.
 */
#include "programfiles.h"

#include "common.h"
#include "platform/system/files.h"
#include "platform/system/fileversion.h"
#include "texts/console/shell.h"

#include <QFileInfo>

namespace console {

static ProgramFile programFile(const QString &folder, const QString &wholeName, const QString &fileName) {
    // The listed name is only a label with a Windows ending. The file looked up is derived from
    // it: "abc.exe" becomes "abc", and "abc.dll" becomes "libabc.so".
    const QFileInfo named(fileName);
    const bool isProgram = named.suffix().compare("exe", Qt::CaseInsensitive) == 0;
    const QString name = named.completeBaseName();
    const QFileInfo file(actualPath(joinPath(folder, isProgram ? name : "lib" + name + ".so")));
    // A missing file has no valid time of change, so its date is null, but its row is listed all
    // the same.
    return {wholeName, fileName, fileVersion(file.filePath()), isProgram ? "Executable" : "DLL",
            file.lastModified().date()};
}

std::vector<ProgramFile> programFiles(const QString &folder) {
    constexpr std::pair<TextEntry, TextEntry> modules[] = {
        {Text::ConsoleModule, Text::ConsoleModuleFile},   {Text::SchedulerModule, Text::SchedulerModuleFile},
        {Text::ReporterModule, Text::ReporterModuleFile}, {Text::ClientModule, Text::ClientModuleFile},
        {Text::CriteriaModule, Text::CriteriaModuleFile}, {Text::ConverterModule, Text::ConverterModuleFile},
        {Text::ServerModule, Text::ServerModuleFile},     {Text::UpdaterModule, Text::UpdaterModuleFile}};
    std::vector<ProgramFile> files;
    for (const auto &[name, file] : modules) files.push_back(programFile(folder, text(name), text(file)));
    return files;
}

}  // namespace console
