/*
 * Switches the start at login on and off by writing or removing a desktop entry. The constructor
 * settles the entry's path and its command line, and the other methods compare the stored file
 * with them or replace it.
 */
#include "autostart.h"

#include "platform/system/error.h"
#include "platform/system/wholefile.h"

#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>
#include <QStandardPaths>

namespace scheduler {

/// As one argument of a desktop entry's command, whose text is unescaped once more before that.
static QString quoted(QString argument) {
    // The quoting escapes come first, then the doubling for the file format: a$b becomes a\$b,
    // then a\\$b. A percent sign is doubled because a single one begins a field code.
    argument.replace(QRegularExpression(R"((["`$\\]))"), R"(\\1)");
    return '"' + argument.replace('\\', "\\\\").replace('\n', "\\n").replace('%', "%%") + '"';
}

Autostart::Autostart(const QString &program, const QString &settingsFile) {
    const QString settings = QFileInfo(settingsFile).absoluteFilePath();
    // The absolute path is hashed, so the same settings file leads to the same entry from whatever
    // folder the program is started.
    const QByteArray setUp = QCryptographicHash::hash(settings.toUtf8(), QCryptographicHash::Sha1).toHex();
    m_path = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
             "/autostart/tarnwell-scheduler-" + setUp.left(8) + ".desktop";
    m_execLine = ("Exec=env " + quoted("HALCYON_SETTINGS=" + settings) + ' ' + quoted(program) + " -hidden\n")
                     .toUtf8();
}

QByteArray Autostart::stored() const {
    // A missing or unreadable file gives empty bytes, which isOn() takes as off.
    QFile file(m_path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

/// The desktop's own settings switch an entry off with one of these lines.
bool Autostart::isOn() const {
    const QByteArray entry = stored();
    return !entry.isEmpty() && !entry.contains("\nHidden=true") &&
           !entry.contains("-Autostart-enabled=false");
}

void Autostart::turn(bool on) {
    if (on) {
        QDir().mkpath(QFileInfo(m_path).path());
        replaceWholeFile(m_path, "[Desktop Entry]\nType=Application\nName=Tarnwell Scheduler\n" + m_execLine);
    } else if (QFile::exists(m_path) && !QFile::remove(m_path)) {
        throw Error(ErrorNumber::PermissionDenied, m_path + " can't be changed.");
    }
}

void Autostart::followProgram() {
    // Testing isOn() first keeps an entry that was switched off from being revived by turn(true).
    if (isOn() && !stored().contains(m_execLine)) turn(true);
}

}  // namespace scheduler
