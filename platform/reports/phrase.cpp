/*
 * Splits a layout's text once into pieces, each a fixed text or a field with its format, and fills
 * them in for one row after another. of() leaves a mark byte where the number of rows belongs, and
 * counted() replaces it once that is known.
 */
#include "phrase.h"

#include "platform/database/database.h"

#include <QRegularExpression>

namespace {
constexpr char countMark = '\xff';  // no UTF-8 text has it
}

int fieldIndex(const Row &row, const QString &name) {
    for (int index = 0; index < row.size(); ++index)
        if (row.name(index).compare(name, Qt::CaseInsensitive) == 0) return index;
    throw Error(ErrorNumber::ItemNotFound, QString("The report's query has no field %1.").arg(name));
}

Phrase::Phrase(const QString &text, const std::map<QString, QString> &words, const Row &row) {
    // Pieces with an odd index stood between braces: "Due {Date}" gives "Due ", "Date" and "".
    const QStringList parts = text.split(QRegularExpression("[{}]"));
    for (qsizetype i = 0; i < parts.size(); ++i) {
        const QStringList place = parts[i].split(' ');
        if (i % 2 == 0) {
            m_pieces.push_back({parts[i].toUtf8()});
        } else if (place[0] == "#") {
            // "{# row}" makes the plural "rows" by itself; "{# entry entries}" names it.
            m_one = place.value(1).toUtf8();
            m_many = place.value(2, place.value(1) + 's').toUtf8();
            m_pieces.push_back({QByteArray(1, countMark)});
        } else if (const auto word = words.find(place[0]); word != words.end()) {
            m_pieces.push_back({word->second.toUtf8()});
        } else {
            // Comes last, so a word hides a field of the same name. An unknown name throws here,
            // before any row is laid out.
            m_pieces.push_back({{}, fieldIndex(row, place[0]), Format::named(place.value(1))});
        }
    }
}

QByteArray Phrase::of(const Row &row) const {
    QByteArray text, buffer;
    for (const Piece &piece : m_pieces)
        text.append(piece.field < 0 ? piece.text : piece.format.show(row, piece.field, buffer));
    return text.trimmed();
}

QByteArray Phrase::counted(QByteArray text, qint64 rows) const {
    QByteArray buffer;
    const QByteArray number = Format{Format::Number}.showUnits(rows, buffer).toByteArray();
    // One row gives "1 row", three give "3 rows"; a text without the mark stays as it is.
    return text.replace(countMark, number + ' ' + (rows == 1 ? m_one : m_many));
}
