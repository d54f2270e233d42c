/*
 * Writes rows as text in three forms: values separated by commas, lines of fixed width, and an
 * HTML table. Each write() builds one line in memory, ends it with CR and LF and hands it to the
 * file. The first two forms need no begin() or end(), while the HTML table opens its tags in
 * begin() and closes them in end().
 */
#include "formats.h"

namespace converter {

namespace {
/// "yyyymmdd", straight from the stored text.
void appendDay(QByteArray &line, QByteArrayView iso) {
    // An empty date adds nothing, and sliced() must not reach past the end. Of "2003-07-15 08:30"
    // the parts at 0, 5 and 8 make 20030715.
    if (iso.size() < 10) return;
    line.append(iso.sliced(0, 4)).append(iso.sliced(5, 2)).append(iso.sliced(8, 2));
}

/// Texts stand in quotes, so that card "0012" is no number. There is no line of headings.
class CsvWriter : public TableWriter {
public:
    explicit CsvWriter(Columns columns) : TableWriter(columns, BlankUnit) {}

    void write(const Row &row, StagedFile &file) override {
        // Unlike clear(), this keeps the memory for the next row.
        m_line.resize(0);
        for (int i = 0; i < int(m_columns.size()); ++i) {
            // An empty value still gets its comma, so the later columns keep their places.
            if (i) m_line += ',';
            if (m_columns[i].kind == Column::Number)
                appendNumber(m_line, row.number(i), m_columns[i].decimals);
            else if (m_columns[i].kind == Column::Date)
                appendDay(m_line, textCell(row, i, m_converted));
            else
                appendQuoted(textCell(row, i, m_converted));
        }
        file.write(m_line += "\r\n");
    }

private:
    // Doubles the quotes inside the text and makes room for everything at once. The three
    // characters a"b need 3 + 1 + 2 = 6 bytes; the loop must write exactly as many as were
    // counted.
    void appendQuoted(QByteArrayView text) {
        const qsizetype start = m_line.size();
        m_line.resize(start + text.size() + std::count(text.begin(), text.end(), '"') + 2);
        char *next = m_line.data() + start;
        *next++ = '"';
        for (const char character : text) {
            if (character == '"') *next++ = '"';
            *next++ = character;
        }
        *next = '"';
    }

    QByteArray m_line, m_converted;
};

// Columns are told apart by their position alone, so each field must fill its width even when its
// value is empty.
class SdfWriter : public TableWriter {
public:
    explicit SdfWriter(Columns columns) : TableWriter(columns, BlankUnit) {}

    void write(const Row &row, StagedFile &file) override {
        QByteArray line;
        for (int i = 0; i < int(m_columns.size()); ++i) {
            const QByteArray text = cell(row, i);
            const int width = m_columns[i].fixedWidth;
            // An account or odometer number that is too long is passed on as empty text; other
            // values may lose their end.
            line += fixedField(text.size() > width && !canBeCut(m_columns[i]) ? "" : text, width);
        }
        file.write(line + "\r\n");
    }

private:
    /// The beginning of an account's or an odometer's number would be another one.
    static bool canBeCut(const Column &column) {
        // Goes by the exact column names, as does the test for Quantity in cell(), so renaming a
        // column changes how it is written.
        return qstrcmp(column.name, "Account") != 0 && qstrcmp(column.name, "Odom") != 0;
    }

    QByteArray cell(const Row &row, int index) const {
        const Column &column = m_columns[index];
        if (column.kind == Column::Text) return textCell(row, index);
        if (column.kind == Column::Date) {
            QByteArray day;
            appendDay(day, textCell(row, index));
            return day;
        }
        // Money has five decimals in twelve places, of which the total's field takes the first nine.
        const bool isMoney = column.decimals && qstrcmp(column.name, "Quantity") != 0;
        // 12.5 becomes four blanks and 12.50000. The first nine characters of that are four blanks
        // and 12.50, so the cut leaves two decimals.
        if (isMoney) return numberCell(row, index, 5).rightJustified(12);
        return numberCell(row, index, column.decimals).rightJustified(column.fixedWidth);
    }
};

class HtmlWriter : public TableWriter {
public:
    explicit HtmlWriter(Columns columns) : TableWriter(columns) {}

    void begin(StagedFile &file) override {
        QByteArray head =
            "<!DOCTYPE html>\r\n<HTML>\r\n<HEAD>\r\n<META "
            "CHARSET=\"windows-1252\">\r\n<TITLE>Export</TITLE>\r\n"
            "</HEAD>\r\n<BODY>\r\n<TABLE BORDER=\"1\">\r\n<CAPTION>Export</CAPTION>\r\n<TR>";
        for (const Column &column : m_columns) head += "<TH>" + QByteArray(column.name) + "</TH>";
        file.write(head + "</TR>\r\n");
    }

    // The ampersand is replaced before the angle brackets; otherwise the one in "&lt;" would be
    // replaced again. A missing date gives an empty cell, as an invalid QDate has no text.
    void write(const Row &row, StagedFile &file) override {
        QByteArray line = "<TR>";
        for (int i = 0; i < int(m_columns.size()); ++i) {
            if (m_columns[i].kind == Column::Number)
                line += "<TD ALIGN=\"RIGHT\">" + numberCell(row, i, m_columns[i].decimals);
            else if (m_columns[i].kind == Column::Date)
                line += "<TD>" + dateCell(row, i).toString("M/d/yyyy").toLatin1();
            else
                line +=
                    "<TD>" + textCell(row, i).replace('&', "&amp;").replace('<', "&lt;").replace('>', "&gt;");
            line += "</TD>";
        }
        file.write(line + "</TR>\r\n");
    }

    void end(StagedFile &file) override { file.write("</TABLE>\r\n</BODY>\r\n</HTML>\r\n"); }
};
}  // namespace

Writer csvWriter(TableWriter::Columns columns) {
    return std::make_unique<CsvWriter>(columns);
}

Writer sdfWriter(TableWriter::Columns columns) {
    return std::make_unique<SdfWriter>(columns);
}

Writer htmlWriter(TableWriter::Columns columns) {
    return std::make_unique<HtmlWriter>(columns);
}

}  // namespace converter
