/*
 * Writes rows as a dBASE or FoxPro table: a header that describes the columns, records of fixed
 * length and an end mark. begin() writes the header with a count of 0, write() counts the records,
 * and end() writes the header once more with the final count. Its length depends on the columns
 * alone, so it covers the first one exactly.
 */
#include "formats.h"

namespace converter {

namespace {
/// A table of dBASE or FoxPro. Without memo fields the two differ only in how they name the code page.
class XbaseWriter : public TableWriter {
public:
    explicit XbaseWriter(Xbase dialect) : m_codePage(dialect == Xbase::DBase ? 0x57 : 0x03) {}

    void begin(StagedFile &file) override { file.write(header()); }

    void write(const Row &row, StagedFile &file) override {
        QByteArray record = " ";  // not deleted
        for (int i = 0; i < int(m_columns.size()); ++i) record += fixedField(cell(row, i), m_columns[i].size);
        file.write(record);
        ++m_records;
    }

    void end(StagedFile &file) override {
        file.write("\x1a");
        file.writeAt(0, header());
    }

private:
    QByteArray cell(const Row &row, int index) const {
        const Column &column = m_columns[index];
        if (column.kind == Column::Text) return textCell(row, index);
        if (column.kind == Column::Date) return dateCell(row, index).toString("yyyyMMdd").toLatin1();
        const QByteArray number = numberCell(row, index, column.decimals);
        // A number cut to its field would be another number, so the export fails instead.
        if (number.size() > column.size) throw Error(ErrorNumber::Overflow, "Number is too large: " + number);
        return number.rightJustified(column.size);
    }

    QByteArray header() const {
        QByteArray fields;
        // Starts at 1 for the deletion mark. In the loop it is the offset of the next field, and
        // afterwards the length of a record: fields of 8 and 10 bytes lie at 1 and 9, and the
        // record has 19.
        quint16 recordSize = 1;
        for (const Column &column : m_columns) {
            // Ten characters at most, so that at least one zero byte ends the name in its eleven.
            const QByteArray name = QByteArray(column.name).replace('/', '_').toUpper().left(10);
            const char type = column.kind == Column::Text ? 'C' : column.kind == Column::Date ? 'D' : 'N';
            const QByteArray field =
                name.leftJustified(11, 0) + type +
                littleEndian(quint32(recordSize), quint8(column.size), quint8(column.decimals));
            fields += field.leftJustified(32, 0);
            recordSize += column.size;
        }
        const QDate today = QDate::currentDate();
        constexpr quint8 withoutMemo = 3;
        const QByteArray table =
            littleEndian(withoutMemo, quint8(today.year() - 1900), quint8(today.month()), quint8(today.day()),
                         m_records, quint16(32 + fields.size() + 1), recordSize);
        // The code page belongs at byte 29 of the first 32. Ten columns make a header of 32 + 320
        // + 1 = 353 bytes, the last of them the '\r'.
        return (table.leftJustified(29, 0) + m_codePage).leftJustified(32, 0) + fields + '\r';
    }

    const char m_codePage;
    quint32 m_records = 0;
};
}  // namespace

Writer xbaseWriter(Xbase dialect) {
    return std::make_unique<XbaseWriter>(dialect);
}

}  // namespace converter
