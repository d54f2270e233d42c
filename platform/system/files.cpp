/*
 * Finds files by name without regard to case, and turns texts into code page 1252 and back.
 * actualPath() carries the first part: it settles the folders before the name, and fileExists()
 * asks through it. The functions that return a folder end with withSeparator(), so that a name can
 * be appended to their results directly. toAnsi() and fromAnsi() use the same table in opposite
 * directions.
 */
#include "files.h"

#include <dlfcn.h>

#include <algorithm>
#include <array>
#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

QString withSeparator(const QString &folder) {
    // An empty folder stays empty, or joinPath() would move a relative name to the root.
    if (folder.isEmpty() || folder.endsWith('/') || folder.endsWith(QDir::separator())) return folder;
    return folder + QDir::separator();
}

QString joinPath(const QString &folder, const QString &name) {
    return withSeparator(folder) + name;
}

QString actualPath(const QString &path) {
    const QFileInfo file(path);
    // The second test ends the recursion, as "/" and "." are their own folders.
    if (file.exists() || file.path() == path) return path;
    const QString folder = actualPath(file.path());
    // With QDir::System it follows no link, which may lead to a network drive that hangs.
    constexpr auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (const QString &name : QDir(folder).entryList(all))
        if (name.compare(file.fileName(), Qt::CaseInsensitive) == 0) return joinPath(folder, name);
    // Nothing matched, so the name keeps its spelling, but behind the folders as the disk spells
    // them: a new file lands in the existing folder.
    return folder == file.path() ? path : joinPath(folder, file.fileName());
}

bool fileExists(const QString &path) {
    return QFileInfo(actualPath(path)).isFile();
}

QString withHomeFolder(const QString &path) {
    return path == "~" || path.startsWith("~/") ? QDir::homePath() + path.mid(1) : path;
}

QString programFolder() {
    return withSeparator(QCoreApplication::applicationDirPath());
}

QString moduleFolder(const void *function) {
    Dl_info module;
    if (!dladdr(function, &module)) return programFolder();
    return withSeparator(QFileInfo(QFile::decodeName(module.dli_fname)).absolutePath());
}

namespace {
/// The characters of code page 1252 from 0x80 to 0x9F; all others are those of Latin-1.
constexpr std::array<char16_t, 32> codePage = {
    0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x8D,   0x017D, 0x8F,   0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};
}  // namespace

QByteArray toAnsi(const QString &text) {
    // Filled with "?" beforehand, so a character found neither directly nor in the table needs no
    // step of its own.
    QByteArray bytes(text.size(), '?');
    for (qsizetype i = 0; i < text.size(); ++i) {
        const char16_t character = text[i].unicode();
        if (character < 0x80 || (character >= 0xA0 && character <= 0xFF)) {
            bytes[i] = char(character);
            continue;
        }
        const auto special = std::find(codePage.begin(), codePage.end(), character);
        // The place in the table gives the byte: 0x201A stands at index 2 and becomes 0x82.
        if (special != codePage.end()) bytes[i] = char(0x80 + (special - codePage.begin()));
    }
    return bytes;
}

QString fromAnsi(const QByteArray &bytes) {
    QString text = QString::fromLatin1(bytes);
    for (QChar &character : text)
        if (character >= QChar(0x80) && character < QChar(0xA0))
            character = codePage[character.unicode() - 0x80];
    return text;
}
