#pragma once

#include "writer.h"

#include <span>

namespace converter {

/// A column of the formats that are tables.
struct Column {
    enum Kind { Text, Number, Date };

    const char *name;
    const char *value;  // in SQL
    int size;           // the most characters that it can have
    int fixedWidth;     // its place in an SDF file
    Kind kind = Text;
    int decimals = 0;
};

/// What the formats that are tables share: their columns, and the cells of a row.
class TableWriter : public ExportWriter {
public:
    enum Columns { Base, Extended };
    enum Units { TellsUnit, BlankUnit };

    Needs needs() const override;

protected:
    explicit TableWriter(Columns columns = Base, Units units = TellsUnit);

    const std::span<const Column> m_columns;

private:
    const Columns m_kind;
    const Units m_units;
};

/// In the files' code page. The view holds until the next row is read or `converted` is used again.
QByteArrayView textCell(const Row &row, int index, QByteArray &converted);
QByteArray textCell(const Row &row, int index);
QDate dateCell(const Row &row, int index);  // invalid where there is none
void appendNumber(QByteArray &line, double number, int decimals);
QByteArray numberCell(const Row &row, int index, int decimals);

/// Exactly so many characters of one line, filled with blanks.
QByteArray fixedField(QByteArray text, int width);
/// Days as spreadsheets count them.
double serialDay(QDate date);

}  // namespace converter
