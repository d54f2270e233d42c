#pragma once

#include "columns.h"

namespace converter {

/// What spreadsheets share: records of a code and a length, a row of headings, and dates that are numbers.
class SheetWriter : public TableWriter {
public:
    void write(const Row &row, StagedFile &) override {
        ++m_row;
        for (int i = 0; i < int(m_columns.size()); ++i) {
            if (m_columns[i].kind == Column::Number) {
                addNumber(i, numberCell(row, i, m_columns[i].decimals).toDouble());
            } else if (m_columns[i].kind == Column::Date) {
                if (const QDate day = dateCell(row, i); day.isValid()) addNumber(i, serialDay(day));
            } else if (const QByteArray text = textCell(row, i); !text.isEmpty()) {
                addLabel(i, text);
            }
        }
    }

    void begin(StagedFile &) override {
        for (int i = 0; i < int(m_columns.size()); ++i) addLabel(i, m_columns[i].name);
    }

protected:
    static QByteArray record(quint16 code, const QByteArray &content = {}) {
        return littleEndian(code, quint16(content.size())) + content;
    }

    virtual void addLabel(int column, const QByteArray &text) = 0;
    virtual void addNumber(int column, double number) = 0;

    quint16 m_row = 0;   // that is being written; the headings are row 0
    QByteArray m_cells;  // a sheet is small enough to wait here for its end
};

}  // namespace converter
