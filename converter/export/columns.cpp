/*
 * Defines the columns that the table formats share and turns database cells into their bytes.
 * needs() joins the SQL of the chosen columns in table order into one select list. The cell
 * functions take a row and an index and give text in the files' code page, dates, or numbers with
 * fixed decimals.
 */
#include "columns.h"

#include "platform/system/files.h"

#include <charconv>
#include <cmath>

namespace converter {

namespace {
// needs() finds the unit column by comparing with this text, so the column must go on using this
// constant.
constexpr char UnitOfMeasure[] = "(SELECT iif(UOM, ' ', '1') FROM SystemSettings)";

// The first 23 entries make up the Base table. A column added to it must stand among them and
// raise this count; those after them come with Extended only.
constexpr int BaseColumns = 23;
// A Time of just 10 characters, the length of an ISO date, gives "00:00". Otherwise five
// characters are taken from the eighth before the end: "2024-05-01 13:45:10" gives "13:45".
constexpr Column AllColumns[] = {
    {"Single/Driver", "Card1", 50, 19},
    {"Vehicle", "Card2", 50, 19},
    {"TransDate", "Date", 8, 8, Column::Date},
    {"TransTime", "iif(length(Time) = 10, '00:00', substr(Time, -8, 5))", 5, 5},
    {"TransNum", "TransNum", 10, 4},
    {"SeqNum", "SeqNum", 10, 3},
    {"SiteId", "SiteID", 3, 3},
    {"Pump", "Pump", 3, 2},
    {"ProdId", "ProdId", 2, 2},
    {"Quantity", "Qty", 16, 10, Column::Number, 3},
    {"Price", "PPG", 16, 12, Column::Number, 3},
    {"Odom", "Odometer", 20, 6, Column::Number},
    {"MiscKeyboard", "MiscKB", 50, 10},
    {"Account", "iif(BasicAcctNum <> '', BasicAcctNum, AcctNum)", 50, 9},
    {"AcctName", "AcctName", 50, 9},
    {"DrvrName", "DrvrName", 50, 9},
    {"VehcName", "VehcName", 50, 9},
    {"ConvType", "'         '", 9, 9},
    {"DtConv", "'        '", 8, 8},
    {"RcptPrn", "iif(Receipt, '1', '0')", 1, 1},
    {"Manual", "iif(ManualEntry, '1', '')", 1, 2},
    {"UMeas", UnitOfMeasure, 1, 2},
    {"TCode", "TermCode", 1, 1},

    {"Site", "(SELECT ShortName FROM Site WHERE Site.SiteId = T.SiteID)", 50, 12},
    {"Total", "TransTotal", 16, 9, Column::Number, 2},
    {"User1", "UserEntry1", 255, 30},
    {"User2", "UserEntry2", 255, 30},
    {"User3", "UserEntry3", 255, 30},
    {"User4", "UserEntry4", 255, 30},
    {"User5", "UserEntry5", 255, 30},
    {"User6", "UserEntry6", 255, 30},
    {"User7", "UserEntry7", 255, 30},
    {"User8", "UserEntry8", 255, 30},
    {"User9", "UserEntry9", 255, 30},
    {"NetTrans", "iif(NetworkTrans, '1', '0')", 1, 1},
};
}  // namespace

TableWriter::TableWriter(Columns columns, Units units)
    : m_columns(AllColumns, columns == Extended ? std::size(AllColumns) : BaseColumns),
      m_kind(columns),
      m_units(units) {}

ExportWriter::Needs TableWriter::needs() const {
    QStringList values;
    // For BlankUnit a constant blank replaces the query for the unit, so the later columns keep
    // their places.
    for (const Column &column : m_columns)
        values += m_units == BlankUnit && qstrcmp(column.value, UnitOfMeasure) == 0 ? "' '" : column.value;
    // Extended leaves out fuellings whose site isn't on file, for which the Site column would be
    // null.
    return {values.join(", "), m_kind == Extended ? "SiteID IN (SELECT SiteId FROM Site)" : ""};
}

QByteArrayView textCell(const Row &row, int index, QByteArray &converted) {
    const QUtf8StringView text = row.text(index);
    // ASCII is the same in UTF-8 and in the code page, so such text is passed on without a copy.
    if (std::none_of(text.begin(), text.end(), [](char byte) { return byte & 0x80; }))
        return {text.data(), text.size()};
    return converted = toAnsi(text.toString());
}

QByteArray textCell(const Row &row, int index) {
    QByteArray converted;
    // The copy is needed, as the view may point into the local buffer.
    return textCell(row, index, converted).toByteArray();
}

QDate dateCell(const Row &row, int index) {
    const QUtf8StringView text = row.text(index);
    return Moment::fromIso({text.data(), text.size()}).value_or(Moment()).date;
}

// Counts in units of the last decimal and sets the point by hand: -1.005 with 2 decimals is 101
// units and gives "-1.01". `decimals` must be 0 to 5, the range of the scales.
void appendNumber(QByteArray &line, double number, int decimals) {
    constexpr double scales[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5};
    constexpr double nudge = 1 + 1e-15;  // so that 1.005 rounds as it was written, not as it is stored
    const double units = std::round(std::abs(number) * scales[decimals] * nudge);
    // Negated so that NaN, which fails every comparison, is refused too. Below 1e18 the units fit
    // into qint64 and into the 20 characters.
    if (!(units < 1e18))
        throw Error(ErrorNumber::Overflow, "Number is too large: " + QString::number(number));

    char digits[20];
    const int length = int(std::to_chars(digits, std::end(digits), qint64(units)).ptr - digits);
    // 0.05 with 2 decimals is 5 units, one digit. So `whole` is 0, a '0' goes before the point and
    // another fills up after it.
    const int whole = std::max(length - decimals, 0);
    // What rounds to zero gets no sign: -0.001 with 2 decimals gives "0.00".
    if (number < 0 && units > 0) line += '-';
    if (whole)
        line.append(digits, whole);
    else
        line += '0';
    if (!decimals) return;
    line += '.';
    if (length < decimals) line.append(decimals - length, '0');
    line.append(digits + whole, length - whole);
}

QByteArray numberCell(const Row &row, int index, int decimals) {
    QByteArray text;
    appendNumber(text, row.number(index), decimals);
    return text;
}

QByteArray fixedField(QByteArray text, int width) {
    // Line ends and tabs become blanks, so that the record stays on one line. As uchar, bytes from
    // 0x80 up don't turn negative and count as control characters.
    std::replace_if(
        text.begin(), text.end(), [](uchar byte) { return byte < ' '; }, ' ');
    // The last argument cuts a longer text to the width.
    return text.leftJustified(width, ' ', true);
}

double serialDay(QDate date) {
    // With 30 December 1899 as day 0, 1 March 1900 is day 61, as in spreadsheets that count a 29
    // February 1900.
    return double(QDate(1899, 12, 30).daysTo(date));
}

}  // namespace converter
