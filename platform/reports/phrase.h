#pragma once

#include "format.h"

#include <map>
#include <vector>

/// Where a field stands in the rows of a query; an Error where the query doesn't have it.
int fieldIndex(const Row &row, const QString &name);

/// A text of a layout with its places for fields, words and the number of rows.
class Phrase {
public:
    Phrase(const QString &text, const std::map<QString, QString> &words, const Row &row);

    /// The text with everything filled in but the number of rows, which is known only later.
    QByteArray of(const Row &row) const;
    QByteArray counted(QByteArray text, qint64 rows) const;

private:
    struct Piece {
        QByteArray text;
        int field = -1;
        Format format = {};
    };
    std::vector<Piece> m_pieces;
    QByteArray m_one, m_many;  // what the rows are called
};
