// clang-format off
#include <gsf/gsf-outfile-msole.h>  // before Qt, whose macros clash with names there
#include <gsf/gsf-outfile.h>
#include <gsf/gsf-output-memory.h>
// clang-format on

#include "formats.h"
#include "sheetwriter.h"

namespace converter {

namespace {
enum Code : quint16 {
    End = 0x0A,
    Font = 0x31,
    Window = 0x3D,
    CodePage = 0x42,
    ColumnWidth = 0x7D,
    Sheet = 0x85,
    CellFormat = 0xE0,
    Dimensions = 0x200,
    Number = 0x203,
    Label = 0x204,
    SheetWindow = 0x23E,
    Style = 0x293,
    NumberFormat = 0x41E,
    Begin = 0x809,
};

/// The number formats of the cells: the program's own, and one that the file defines.
constexpr quint16 General = 0, Whole = 1, TwoDecimals = 2, ShortDate = 14, ThreeDecimals = 164;
constexpr quint16 CellFormats[] = {General, Whole, TwoDecimals, ThreeDecimals, ShortDate};
constexpr quint16 StyleFormats = 15;  // come first in every workbook

// Gives a position among the workbook's cell formats, which follow the 15 styles: whole numbers
// get 16, two decimals 17, three decimals 18 and dates 19. CellFormats must hold each format named
// here, in the order in which `globals` writes them.
quint16 formatOf(const Column &column) {
    const quint16 wanted = column.kind == Column::Date ? ShortDate
                           : column.decimals == 3      ? ThreeDecimals
                           : column.decimals == 2      ? TwoDecimals
                                                       : Whole;
    return StyleFormats + quint16(std::ranges::find(CellFormats, wanted) - CellFormats);
}

// One byte holds the length, so the text may have at most 255 bytes.
QByteArray shortText(const QByteArray &text) {
    return char(text.size()) + text;
}

/// The compound file around the workbook's one stream.
void writeContainer(const QByteArray &book, StagedFile &file) {
    using Object = std::unique_ptr<GsfOutput, decltype(&g_object_unref)>;
    // These are released in reverse order, so the stream goes first and the memory under both goes
    // last.
    const Object memory(gsf_output_memory_new(), g_object_unref);
    const Object container(GSF_OUTPUT(gsf_outfile_msole_new(memory.get())), g_object_unref);
    const Object stream(gsf_outfile_new_child(GSF_OUTFILE(container.get()), "Book", false), g_object_unref);
    // The stream is closed before its container, which completes the file on its own close; only
    // then are the bytes in memory whole. Everything goes to memory here, so a failure is reported
    // as a lack of it.
    if (!gsf_output_write(stream.get(), book.size(), reinterpret_cast<const guint8 *>(book.data())) ||
        !gsf_output_close(stream.get()) || !gsf_output_close(container.get()))
        throw std::bad_alloc();
    file.write({gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(memory.get())), gsf_output_size(memory.get())});
}

/// A workbook of Excel 5.0 with one sheet.
class ExcelWriter : public SheetWriter {
public:
    explicit ExcelWriter(const QString &sheet) : m_sheet(sheet.toLatin1()) {}

    // A sheet of Excel 5.0 has 16,384 rows. One of them is held back from the transactions, which
    // leaves 16,383.
    qint64 mostRows() const override { return 16'384 - 1; }

    void end(StagedFile &file) override {
        // The Sheet record names the offset at which the sheet begins, which is the size of the
        // globals themselves. A first pass with 0 measures them; this works because the value of
        // the offset doesn't change the length of its record.
        const quint32 sheetStart = quint32(globals(0).size());
        writeContainer(globals(sheetStart) + sheet(), file);
    }

private:
    using u16 = quint16;

    void addLabel(int column, const QByteArray &text) override {
        // Text takes position 15, the first one after the styles, which is General.
        m_cells += record(Label, littleEndian(m_row, u16(column), StyleFormats, u16(text.size())) + text);
    }

    void addNumber(int column, double number) override {
        m_cells += record(Number, littleEndian(m_row, u16(column), formatOf(m_columns[column]), number));
    }

    static QByteArray beginning(u16 kind) {
        return record(Begin, littleEndian(u16(0x500), kind, u16(0x96C), u16(1993)));
    }

    static QByteArray cellFormat(u16 numberFormat, bool isStyle) {
        return record(CellFormat, littleEndian(u16(0), numberFormat, u16(isStyle ? 0xFFF5 : 1), quint8(0x20),
                                               quint8(numberFormat ? 0x04 : 0), quint32(0x20C0), quint32(0)));
    }

    QByteArray globals(quint32 sheetStart) const {
        QByteArray records = beginning(0x05) + record(CodePage, littleEndian(u16(1252)));
        records += record(Window, littleEndian(u16(0), u16(0), u16(14000), u16(9000), u16(0x38), u16(0),
                                               u16(0), u16(1), u16(600)));
        const QByteArray font = littleEndian(u16(200), u16(0), u16(0x7FFF), u16(400), u16(0), quint32(0));
        records += record(Font, font + shortText("Arial")).repeated(5);
        records += record(NumberFormat, littleEndian(ThreeDecimals) + shortText("0.000"));
        // These fill the positions 0 to 14, so that the cell formats start at 15, where `formatOf`
        // and `addLabel` expect them.
        records += cellFormat(General, true).repeated(StyleFormats);
        for (const u16 format : CellFormats) records += cellFormat(format, false);
        records += record(Style, littleEndian(u16(0x8000), u16(0xFF00)));
        return records + record(Sheet, littleEndian(sheetStart, u16(0)) + shortText(m_sheet)) + record(End);
    }

    // The cells were collected while the rows came in and are framed only now, as Dimensions
    // stands ahead of them and needs the final counts. There must be at least one column, or
    // `columns - 1` would wrap around to 65535.
    QByteArray sheet() const {
        const u16 columns = u16(m_columns.size());
        return beginning(0x10) +
               record(ColumnWidth,
                      littleEndian(u16(0), u16(columns - 1), u16(13 * 256), StyleFormats, quint32(0))) +
               record(Dimensions, littleEndian(u16(0), u16(m_row + 1), u16(0), columns, u16(0))) + m_cells +
               record(SheetWindow, littleEndian(u16(0x6B6), u16(0), u16(0), quint32(0))) + record(End);
    }

    const QByteArray m_sheet;
};
}  // namespace

Writer excelWriter(const QString &sheet) {
    return std::make_unique<ExcelWriter>(sheet);
}

}  // namespace converter
