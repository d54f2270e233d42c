#pragma once

#include <QFile>
#include <QString>

namespace converter {

/// Reads an exchange file line by line in constant memory: lines end with CR LF, CR or LF, come
/// without the spaces around them, and blank ones are skipped.
class LineReader {
public:
    explicit LineReader(const QString &path);  // throws the Error that tells why it can't be opened

    bool next();  // False at the end of the file
    const QByteArray &line() const { return m_line; }
    QString text() const;                            // the line, from the files' code page
    int lineNumber() const { return m_lineNumber; }  // blank lines are counted
    bool isCut() const { return m_isCut; }           // the line ends with the file, not with a line end
    int trailingSpaces() const { return m_trailingSpaces; }  // that were trimmed
    qint64 size() const { return m_file.size(); }
    qint64 position() const { return m_position; }

private:
    bool readLine();
    bool fill();

    QFile m_file;
    QByteArray m_buffer;
    qsizetype m_used = 0;  // bytes of the buffer that are read
    qint64 m_position = 0;
    QByteArray m_line;
    int m_lineNumber = 0;
    int m_trailingSpaces = 0;
    bool m_isCut = false;
};

/// Appends lines to an exchange file, which is made where there is none.
class LineWriter {
public:
    explicit LineWriter(const QString &path);  // throws the Error that tells why it can't be opened
    void write(const QString &line);
    qint64 size() const { return m_file.size(); }

private:
    QFile m_file;
};

}  // namespace converter
