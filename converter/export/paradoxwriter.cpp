/*
 * Writes rows as a Paradox table: a header of 2048 bytes, then blocks of 4096 bytes that hold
 * records of one fixed size. Records gather in memory until the next one no longer fits; then the
 * block goes out with the numbers of its neighbours. begin() writes a header to hold the place,
 * and end() writes the last block and then the header again, because the counts are known only
 * then. So the calls must come in the order begin(), write() for the rows, end().
 */
#include "formats.h"

#include <bit>

namespace converter {

namespace {
constexpr int HeaderSize = 2048, BlockSize = 4096, BlockHeaderSize = 6, MostBlocks = 65'535;

enum FieldType : quint8 { Alpha = 1, Day = 2, Real = 6 };

FieldType typeOf(const Column &column) {
    return column.kind == Column::Text ? Alpha : column.kind == Column::Date ? Day : Real;
}

// The field list in the header and the padding of the records both use this size, so that they
// agree. It is stored there in one byte, so a text column may have at most 255.
int sizeOf(const Column &column) {
    return column.kind == Column::Text ? column.size : column.kind == Column::Date ? 4 : 8;
}

/// Numbers are stored to sort as bytes do: the highest byte first, its top bit set unless they are negative.
template <class Bits>
QByteArray sortable(Bits bits, bool negative) {
    // Day 1 becomes the bytes 80 00 00 01. A negative number has all its bits turned over, which
    // clears the top bit and puts larger magnitudes first.
    constexpr Bits first = Bits(1) << (8 * sizeof(Bits) - 1);
    return littleEndian(qbswap<Bits>(negative ? ~bits : bits | first));
}

/// A table of Paradox 4 without a key: a header, and a chain of blocks of records.
class ParadoxWriter : public TableWriter {
public:
    ParadoxWriter() {
        for (const Column &column : m_columns) m_recordSize += sizeOf(column);
    }

    // Block numbers have 16 bits, and a record never spans two blocks. Records of 100 bytes go 40
    // to a block, since 4090 / 100 is 40, which allows 2,621,400 rows.
    qint64 mostRows() const override {
        return qint64(MostBlocks) * ((BlockSize - BlockHeaderSize) / m_recordSize);
    }

    void begin(StagedFile &file) override { file.write(header()); }

    void write(const Row &row, StagedFile &file) override {
        if (BlockHeaderSize + m_block.size() + m_recordSize > BlockSize) writeBlock(file, false);
        for (int i = 0; i < int(m_columns.size()); ++i)
            m_block += cell(row, i).leftJustified(sizeOf(m_columns[i]), 0, true);
        ++m_records;
    }

    void end(StagedFile &file) override {
        writeBlock(file, true);
        file.writeAt(0, header());
    }

private:
    // An empty date stays empty and is padded to four zero bytes, which no real date yields, since
    // sortable() sets its top bit. 1 January of the year 1 is day 1.
    QByteArray cell(const Row &row, int index) const {
        if (m_columns[index].kind == Column::Text) return textCell(row, index);
        if (m_columns[index].kind == Column::Date) {
            const QDate day = dateCell(row, index);
            return day.isValid() ? sortable(quint32(QDate(1, 1, 1).daysTo(day) + 1), false) : QByteArray();
        }
        const double number = numberCell(row, index, m_columns[index].decimals).toDouble();
        return sortable(std::bit_cast<quint64>(number), number < 0);
    }

    void writeBlock(StagedFile &file, bool isLast) {
        // Blocks count from 1, so the count before this one is also the number of the previous
        // block. The third gets previous 2 and next 4; 0 means that there is none.
        const quint16 previous = m_blocks++, next = isLast ? 0 : m_blocks + 1;
        // The last link is the offset of the last record, 3900 for 40 records of 100 bytes. It is
        // negative for a table without rows, whose single block is empty.
        const QByteArray links = littleEndian(next, previous, qint16(m_block.size() - m_recordSize));
        file.write((links + m_block).leftJustified(BlockSize, 0));
        m_block.clear();
    }

    QByteArray fields() const {
        QByteArray types, names, numbers;
        quint16 number = 0;
        for (const Column &column : m_columns) {
            types += littleEndian(quint8(typeOf(column)), quint8(sizeOf(column)));
            names += QByteArray(column.name) + '\0';
            numbers += littleEndian(++number);
        }
        const QByteArray pointers(4 * (number + 1), 0);  // Paradox fills them in when it loads the table
        return types + pointers + QByteArray("Export").leftJustified(79, 0) + names + numbers + "ascii" +
               '\0';
    }

    QByteArray header() const {
        using u16 = quint16;
        constexpr int fieldsAt = 0x78;
        constexpr quint8 withoutKey = 2, version4 = 9;
        const u16 count = u16(m_columns.size());
        const QByteArray fields = this->fields();
        const std::pair<int, QByteArray> parts[] = {
            {0x00,
             littleEndian(m_recordSize, u16(HeaderSize), withoutKey, quint8(BlockSize / 1024), m_records)},
            {0x0A, littleEndian(m_blocks, m_blocks, u16(1), m_blocks)},  // used, in the file, first, last
            {0x21, littleEndian(count, u16(0), quint32(0xFF00FF00))},    // no key, not encrypted
            {0x39, littleEndian(version4, m_blocks)},
            {0x3E, littleEndian(u16(0x0F1F))},
            {0x51, littleEndian(u16(fieldsAt + fields.size()))},
            {0x56, littleEndian(u16(0x20), u16(0x100 + version4), u16(0x100 + version4))},
            {0x64, littleEndian(u16(count + 1), u16(0), u16(0), u16(1252))},
            {fieldsAt, fields},
        };
        QByteArray header(HeaderSize, 0);
        // Each part replaces as many bytes as it has, so the header keeps its size and end() can
        // overwrite it without touching the first block.
        for (const auto &[at, bytes] : parts) header.replace(at, bytes.size(), bytes);
        return header;
    }

    quint16 m_recordSize = 0;
    quint32 m_records = 0;
    quint16 m_blocks = 0;
    QByteArray m_block;
};
}  // namespace

Writer paradoxWriter() {
    return std::make_unique<ParadoxWriter>();
}

}  // namespace converter
