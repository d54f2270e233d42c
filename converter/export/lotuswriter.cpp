/*
 * Writes a table as a worksheet made of binary records. addLabel() and addNumber() only collect
 * cells in m_cells; end() writes the file in one go, because the opening record states the last
 * row and column, which are known only then. Widths and formats follow it, then the cells and the
 * closing record.
 */
#include "formats.h"
#include "platform/system/files.h"
#include "sheetwriter.h"

#include <cmath>

namespace converter {

namespace {
enum Code : quint16 {
    Begin = 0x00,
    End = 0x01,
    ColumnWidths = 0x07,
    RowFormats = 0x13,
    Label = 0x16,
    Number = 0x17
};

/// Labels are in code page 850; bytes below the blank would switch to another one.
QByteArray labelText(const QByteArray &ansi) {
    // The place in this text is the code less 0x80, so no character may be added, dropped or
    // moved: "é" stands at 2 and becomes 0x82.
    static constexpr QStringView upperHalf =
        u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐"
        u"└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00AD±‗¾¶§÷¸°¨·¹³²■\u00A0";
    QByteArray label;
    for (const QChar character : fromAnsi(ansi)) {
        // Control characters such as a tab become blanks. What the code page lacks, such as the
        // euro sign, becomes a question mark.
        if (character.unicode() < 0x80)
            label += std::max(character.toLatin1(), ' ');
        else
            label += upperHalf.contains(character) ? char(0x80 + upperHalf.indexOf(character)) : '?';
    }
    return label;
}

/// The floating-point number of 80 bits.
QByteArray extended(double number) {
    // frexp gives a fraction from 0.5 up to but not including 1, so its highest bit is always set
    // after scaling by 2^64. For 1.0 it gives 0.5 and exponent 1: the bias makes 16383, and the
    // fraction 2^63. Zero has no such form and gets exponent 0; the sign is the top bit.
    int exponent;
    const double fraction = std::frexp(std::abs(number), &exponent);
    const quint16 biased = number == 0 ? 0 : quint16(exponent + 16382);
    return littleEndian(quint64(std::ldexp(fraction, 64)), quint16(number < 0 ? biased | 0x8000 : biased));
}

// The number of decimals is added to the code, so two decimals give 0x82.
quint8 formatOf(const Column &column) {
    constexpr quint8 fixed = 0x80, date = 0xF9, preset = 0xFF;
    if (column.kind == Column::Number) return fixed + quint8(column.decimals);
    return column.kind == Column::Date ? date : preset;
}

/// A worksheet of Lotus 1-2-3 Release 3.
class LotusWriter : public SheetWriter {
public:
    qint64 mostRows() const override { return 8'192 - 1; }

    void end(StagedFile &file) override {
        // Columns are numbered in one byte and the loop below includes the last one, so there must
        // be 1 to 255 of them.
        const quint8 lastColumn = quint8(m_columns.size() - 1);
        constexpr quint16 release3 = 0x1000, worksheet = 4;
        constexpr quint8 codePage850 = 1;
        // The type of each value sets how many bytes it takes, so the casts and the types of the
        // constants are part of the format.
        const QByteArray begin = littleEndian(release3, worksheet, quint32(0), m_row, quint8(0), lastColumn,
                                              quint32(1), codePage850);
        file.write(record(Begin, begin.leftJustified(26, 0)));

        QByteArray widths, formats;
        for (quint8 i = 0; i <= lastColumn; ++i) {
            widths += littleEndian(i, quint8(13));
            formats += littleEndian(quint32(formatOf(m_columns[i])));
        }
        file.write(record(ColumnWidths, littleEndian(quint32(0)) + widths));
        // The same formats are repeated for each row from 1 on; row 0 gets none.
        for (quint16 row = 1; row <= m_row; ++row)
            file.write(record(RowFormats, littleEndian(quint16(0), row) + formats));
        file.write(m_cells + record(End));
    }

private:
    QByteArray place(int column) const { return littleEndian(m_row, quint8(0), quint8(column)); }

    // The apostrophe is the prefix of a left-aligned label in Lotus 1-2-3, and a zero byte ends
    // the text.
    void addLabel(int column, const QByteArray &text) override {
        m_cells += record(Label, place(column) + '\'' + labelText(text) + '\0');
    }

    void addNumber(int column, double number) override {
        m_cells += record(Number, place(column) + extended(number));
    }
};
}  // namespace

Writer lotusWriter() {
    return std::make_unique<LotusWriter>();
}

}  // namespace converter
