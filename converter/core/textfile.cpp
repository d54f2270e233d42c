/*
 * Reads and appends lines in the files' code page. next() calls readLine() until a line has
 * content, and readLine() takes its bytes from a buffer that fill() replaces block by block.
 * m_used tells how far that buffer is consumed, m_position how far the file is. Reader and writer
 * open through one helper, which turns a failure into a numbered Error.
 */
#include "textfile.h"

#include "platform/system/error.h"
#include "platform/system/files.h"

#include <QDir>

namespace converter {

namespace {
constexpr qint64 blockSize = 64 * 1024;
constexpr qsizetype longestLine = 64 * 1024;
constexpr char endOfFileMark = 0x1A;  // Ctrl-Z, with which DOS ends a text

void open(QFile &file, QIODevice::OpenMode mode) {
    if (file.open(mode)) return;
    // The cause is looked for only after the failure, folder before file; whatever is left counts
    // as denied permission.
    const QFileInfo info(file.fileName());
    if (!info.absoluteDir().exists()) throw Error(ErrorNumber::PathNotFound, "Path not found");
    if (!info.exists()) throw Error(ErrorNumber::FileNotFound, "File not found");
    throw Error(ErrorNumber::PermissionDenied, "Permission denied");
}

QByteArray withoutSpaces(const QByteArray &line) {
    qsizetype first = 0, last = line.size();
    while (first < last && line[first] == ' ') ++first;
    while (last > first && line[last - 1] == ' ') --last;
    return line.mid(first, last - first);
}
}  // namespace

LineReader::LineReader(const QString &path) : m_file(actualPath(path)) {
    // Unbuffered, as m_buffer does that work already.
    open(m_file, QIODevice::ReadOnly | QIODevice::Unbuffered);
}

QString LineReader::text() const {
    return fromAnsi(m_line);
}

bool LineReader::next() {
    // End marks are cut before blanks, so that a last line with only Ctrl-Z becomes empty and is
    // skipped.
    while (readLine()) {
        while (m_line.endsWith(endOfFileMark)) m_line.chop(1);
        const QByteArray trimmed = withoutSpaces(m_line);
        if (trimmed.isEmpty()) continue;
        // Needs the untrimmed m_line, so it comes before the assignment. Two blanks, "AB" and
        // three blanks give 7 - 2 - 2 = 3.
        m_trailingSpaces = int(m_line.size() - m_line.indexOf(trimmed) - trimmed.size());
        m_line = trimmed;
        return true;
    }
    return false;
}

bool LineReader::readLine() {
    m_line.clear();
    m_isCut = false;
    // A line end at the very end of the file thus starts no further line.
    if (m_used == m_buffer.size() && !fill()) return false;
    ++m_lineNumber;
    for (;;) {
        const char *begin = m_buffer.constData() + m_used, *end = m_buffer.constData() + m_buffer.size();
        const char *stop = std::find_if(begin, end, [](char c) { return c == '\r' || c == '\n'; });
        // Checked before appending, so that a file without line ends can't fill the memory.
        if (m_line.size() + (stop - begin) > longestLine)
            throw Error(ErrorNumber::Overflow, QStringLiteral("Line %1 is too long").arg(m_lineNumber));
        m_line.append(begin, stop - begin);
        m_used += stop - begin;
        m_position += stop - begin;
        if (stop != end) break;
        // The line runs past the block and goes on in the next. If there is none, the file ended
        // within the line, which still counts as read: the assignment returns true.
        if (!fill()) return m_isCut = true;
    }
    const bool carriageReturn = m_buffer[m_used] == '\r';
    ++m_used, ++m_position;
    // CR and LF may fall into two blocks, so the next one may have to be fetched to see the LF.
    // Left there, it would be counted as a blank line.
    if (carriageReturn && (m_used < m_buffer.size() || fill()) && m_buffer[m_used] == '\n')
        ++m_used, ++m_position;
    return true;
}

bool LineReader::fill() {
    m_buffer = m_file.read(blockSize);
    m_used = 0;
    // An empty block is also what a failed read gives, so only the error state tells it from the
    // end of the file.
    if (m_buffer.isEmpty() && m_file.error() != QFile::NoError) throw Error(57, m_file.errorString());
    return !m_buffer.isEmpty();
}

LineWriter::LineWriter(const QString &path) : m_file(actualPath(path)) {
    open(m_file, QIODevice::WriteOnly | QIODevice::Append);
}

void LineWriter::write(const QString &line) {
    const QByteArray bytes = toAnsi(line) + "\r\n";
    // Without the flush a full disk could stay unnoticed in the buffer until after this call.
    if (m_file.write(bytes) != bytes.size() || !m_file.flush())
        throw Error(ErrorNumber::DiskFull, m_file.errorString());
}

}  // namespace converter
