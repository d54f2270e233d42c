/*
 * Decides by the first field of a message whether its receiver may be started for it, and starts
 * such programs as detached processes. The socket name is also the program's file name.
 */
#include "programs.h"

#include "platform/system/files.h"

#include <QFile>
#include <QProcess>

namespace {
const QStringList programs = {"Gantry", "Tallix"};
const QStringList openingCodes = {"001", "003", "200"};
constexpr char closingCode[] = "149";
}  // namespace

bool startsProgram(const QString &socketName, const QString &message) {
    // "149;x" to "Gantry" gives false, "001;x" gives true, and a name outside the list gives false
    // for every message.
    return programs.contains(socketName) && message.section(';', 0, 0) != closingCode;
}

bool isOpeningRequest(const QString &message) {
    return openingCodes.contains(message.section(';', 0, 0));
}

qint64 startProgram(const QString &socketName) {
    QProcess program;
    program.setProgram(programFolder() + socketName);
    program.setStandardInputFile(QProcess::nullDevice());
    program.setStandardOutputFile(QProcess::nullDevice());  // or a pipe from us stays open until it ends
    program.setStandardErrorFile(QProcess::nullDevice());
    qint64 process = 0;
    return program.startDetached(&process) ? process : 0;
}

bool isRunning(qint64 process) {
    return QFile::exists(QStringLiteral("/proc/%1/exe").arg(process));  // missing for a zombie too
}
