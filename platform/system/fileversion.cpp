/*
 * Searches a file's bytes for the mark and returns the text between it and the next zero byte.
 */
#include "fileversion.h"

#include <QByteArrayMatcher>
#include <QFile>

QString fileVersion(const QString &path) {
    static const QByteArrayMatcher mark("Halcyon version ");
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) return {};
    const uchar *bytes = file.map(0, file.size());
    // Borrows the mapped bytes without a copy; where mapping fails, the content is empty and no
    // mark is found.
    const QByteArray content =
        QByteArray::fromRawData(reinterpret_cast<const char *>(bytes), bytes ? file.size() : 0);
    const qsizetype start = mark.indexIn(content);
    if (start < 0) return {};
    const qsizetype version = start + mark.pattern().size();
    return QString::fromLatin1(content.mid(version, content.indexOf('\0', version) - version));
}
