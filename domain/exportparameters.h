#pragma once

#include "platform/database/value.h"

#include <QStringList>

/// Which transactions an export takes: a condition on their table.
struct ExportSelection {
    QString condition;  // empty: all
    std::vector<Value> args = {};
};

/// The choices of the export wizard, which the scheduler keeps as a text of nine fields.
struct ExportParameters {
    bool all = true;  // else those from `begin` to `end`
    Moment begin, end;
    bool skipManual = true;
    bool skipNetwork = true;
    bool skipFlagged = true;
    bool markExported = true;
    int type = 1;  // from 1 on, in the order of ExportFormats
    QString file;

    enum Field { All, Begin, End, SkipManual, SkipNetwork, SkipFlagged, MarkExported, FileType, File };
    static QStringList fieldsOf(const QString &text);  // none where the text has too few

    static ExportParameters thisMonth();

    /// Takes over every field that can be read, and tells the first that can't; empty: all were read.
    QString read(const QString &text);
    QString toString() const;

    ExportSelection selection() const;
};
