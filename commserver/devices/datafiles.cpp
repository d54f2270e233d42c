/*
 * Moves lines between memory and the files of the dialogues. contentOf and linesOf convert between
 * lists of lines and bytes, and the writers always hand over the whole new content. File work runs
 * inside failingAs, which settles the error number that reaches the client.
 */
#include "datafiles.h"

#include "domain/polledcopy.h"
#include "domain/protocol.h"
#include "domain/targetfile.h"
#include "platform/system/error.h"
#include "platform/system/filelock.h"
#include "platform/system/files.h"
#include "platform/system/wholefile.h"

#include <algorithm>
#include <QFileInfo>

namespace commserver {

namespace {
bool endsInMidLine(const QByteArray &content) {
    return !content.isEmpty() && !content.endsWith('\n') && !content.endsWith('\r');
}
}  // namespace

void failingAs(int number, const std::function<void()> &work) {
    try {
        work();
    } catch (const Error &error) {
        // Whatever number the work threw is replaced, except that a missing file always counts as
        // ERR_FILE_OPEN. Only the text survives.
        throw Error(error.number() == ErrorNumber::FileNotFound ? ERR_FILE_OPEN : number, error.text());
    }
}

void checkWritable(const QString &path) {
    failingAs(ERR_FILE_OPEN, [&] {
        // A file that doesn't exist yet passes if its folder is writable.
        const QFileInfo file(targetPath(path)), folder(file.path());
        if (!folder.isDir() || !folder.isWritable() || (file.exists() && !file.isWritable()))
            throw Error(ERR_FILE_OPEN, "Cannot write " + path);
    });
}

void appendLines(const QString &path, const QByteArrayList &lines, Logs &logs) {
    failingAs(ERR_FILE_WRITE, [&] {
        // Taken before the old content is read, since a change between reading and replacing would
        // be lost.
        const FileLock lock(path);
        const PolledCopy copy(path);
        const QByteArray before = fileExists(path) ? readWholeFile(path) : QByteArray();
        // Without the extra line end, the first new record would be glued to an unfinished last
        // line.
        replaceWholeFile(path, before + (endsInMidLine(before) ? "\r\n" : "") + contentOf(lines));
        try {
            copy.renew();
        } catch (const Error &error) {
            // The records are in their file by now, so this must not look like a failure to store
            // them.
            logs.error.WriteError(error.number(), "appendLines",
                                  "No copy in the backup folder: " + error.text());
        }
    });
}

void writeBackup(const QString &path, const QByteArrayList &lines) {
    failingAs(ERR_FILE_WRITE, [&] { replaceWholeFile(path, contentOf(lines)); });
}

QByteArrayList readBackup(const QString &path) {
    QByteArray content;
    failingAs(ERR_FILE_READ, [&] { content = readWholeFile(path); });
    while (content.endsWith('\x1A')) content.chop(1);  // Ctrl-Z, with which DOS ends a text
    // Thrown outside failingAs, which would turn it into ERR_FILE_READ.
    if (content.trimmed().isEmpty()) throw Error(ERR_FILE_EMPTY, "File " + path + " is empty");
    // As uchar, letters above 0x7F don't count as negative and pass. A tab is refused.
    const auto isControl = [](uchar c) { return c < ' ' && c != '\r' && c != '\n'; };
    if (endsInMidLine(content) || std::any_of(content.cbegin(), content.cend(), isControl))
        throw Error(ERR_FILE_INVALID, "File " + path + " is damaged");
    return linesOf(content);
}

QByteArrayList linesOf(const QByteArray &content) {
    // "A\r\nB\r\n" becomes "A\r\rB\r\r"; the empty pieces between the CRs go in the next step.
    QByteArrayList lines = QByteArray(content).replace('\n', '\r').split('\r');
    lines.removeIf([](const QByteArray &line) { return line.trimmed().isEmpty(); });
    return lines;
}

QByteArray contentOf(const QByteArrayList &lines) {
    return lines.isEmpty() ? QByteArray() : lines.join("\r\n") + "\r\n";
}

}  // namespace commserver
