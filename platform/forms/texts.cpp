/*
 * Parses a built-in resource of numbered lines into a hash, which later lookups read.
 */
#include "texts.h"

#include <QFile>

Texts::Texts(const QString &name) {
    QFile file(":/texts/" + name + ".txt");
    if (!file.open(QIODevice::ReadOnly)) qFatal("no texts are built in for %s", qPrintable(name));
    for (const QString &line : QString::fromUtf8(file.readAll()).split('\n')) {
        const qsizetype tab = line.indexOf('\t');
        // Empty lines and lines without a number before the tab are skipped; a repeated number
        // keeps its last text.
        if (tab > 0) m_texts.insert(line.left(tab).toInt(), line.mid(tab + 1).replace("\\n", "\n"));
    }
}

QString withoutAccessKey(QString caption) {
    // The search goes on behind the character that moved up, so "A && B" keeps one ampersand and
    // becomes "A & B".
    for (qsizetype i = caption.indexOf('&'); i >= 0; i = caption.indexOf('&', i + 1)) caption.remove(i, 1);
    return caption;
}
