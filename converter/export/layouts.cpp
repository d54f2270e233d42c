/*
 * Turns transactions into lines of fixed width. Each layout is a function that takes the fields of
 * one row and returns the pieces of its line in order; LayoutWriter joins them, converts the text
 * and ends the line. The functions at the end pair a layout with the columns and the order it
 * needs from the query, so a field read by name in a layout must be among those columns. Nothing
 * is kept from one row to the next.
 */
#include "converter/core/exportcodes.h"
#include "formats.h"
#include "pictures.h"
#include "platform/system/files.h"

#include <cmath>

namespace converter {

namespace {
/// A transaction as the layouts ask for its fields.
struct Fields {
    // Only borrowed: the fields live no longer than the call that formats the row.
    const Row &row;

    QString operator[](const char *name) const { return row[name].toString(); }
    double number(const char *name) const { return row[name].toDouble(); }
    // An invalid date gives an empty text. Padding to the length of the picture keeps the later
    // fields in place: "yyMMdd" then gives six blanks.
    QString day(const char *picture) const {
        return row["Date"].toDate().toString(picture).leftJustified(qsizetype(qstrlen(picture)));
    }
    // Without a valid time the field shows midnight, so "HHmm" gives 0000.
    QString time(const char *picture, const char *name = "Time") const {
        const QTime time = row[name].toTime();
        return (time.isValid() ? time : QTime(0, 0)).toString(picture);
    }
};

QString zeros(int count) {
    return QString(count, '0');
}

/// The first or last characters of a value in a field of that width; `otherwise` fills it where it is empty.
QString first(const QString &value, int width, QChar otherwise = {}) {
    return value.isEmpty() && !otherwise.isNull() ? QString(width, otherwise)
                                                  : numberField(value.left(width), width);
}
// Cutting from the left keeps the end of a long value: of "123456789" in a width of 5, "56789"
// stays.
QString last(const QString &value, int width, QChar otherwise = {}) {
    return first(value.right(width), width, otherwise);
}

// Six characters count whatever the width is: "1234567" is cut to "234567" before the outer call
// sets the width. An empty entry becomes 000000.
QString odometer(const Fields &t, int width) {
    return numberField(last(t["Odometer"], 6, '0'), width);
}

QString typeAndDay(const Fields &t) {
    return ExportTransTypeCode(t["TermCode"]) + DayOfYear(t.row["Date"].toDate());
}

QStringList druLine(const Fields &t) {
    // A driver that reads as a number goes to its field uncut, other text is cut to 9 characters
    // first, and a missing one becomes nine question marks. The quantity is passed on in
    // hundredths, 12.34 as 1234.
    const QString driver = t["DrvrName"];
    const QStringList line = {
        typeAndDay(t),
        t.time("HHmm"),
        "1",
        last(t["Card1"], 5),
        last(t["Card2"], 5, '?'),
        driver.isEmpty() ? QString(9, '?') : numberField(readsAsNumber(driver) ? driver : driver.left(9), 9),
        first(t["MiscKB"], 9, '?'),
        odometer(t, 6),
        first(t["TransNum"], 4),
        textField(t["Pump"].left(2), 2),
        textField(t["ProdId"].left(2), 2),
        amountField(t.number("Qty") * 100, 7),
    };
    // The check code is made from all the fields before it, so it has to be added last, after they
    // have their final widths.
    return line + QStringList{DigitSumCode(line.join(""))};
}

// The end of Card2 is turned into a number and back, which drops its leading zeros before the
// field is filled. The driver is filled with zeros from the left and cut after 9 characters:
// "12345" becomes 000012345.
QStringList m4Line(const Fields &t) {
    return {
        typeAndDay(t),
        t.time(" HH mm"),
        "2",
        last(t["Card1"], 5),
        "0 ",
        numberField(QString::number(leadingNumber(t["Card2"].right(4).toLatin1())), 4),
        t["DrvrName"].rightJustified(9, '0', true) + ' ',
        first(t["MiscKB"], 9, '0') + ' ',
        odometer(t, 6),
        first(t["TransNum"], 4) + ' ',
        textField(t["Pump"].left(2), 2),
        textField(t["ProdId"].left(2), 2) + ' ',
        amountField(t.number("Qty"), 8, 2),
        QString(20, ' '),
        numberField(t["SiteID"], 3),
    };
}

// A null CardName means that no card was found, as the query of briscoWriter() turns the missing
// name of an existing card into an empty one. The site code is filled up on the right: "1234"
// becomes 123400000.
QStringList briscoLine(const Fields &t) {
    return {
        t.day("ddMMyyyy   "),
        t.time("HHmm   "),
        textField(t["CardNumber"], 19) + ' ',
        (t.row["CardName"].isNull() ? "CARD NOT FOUND" : t["CardName"].left(16)).leftJustified(18),
        t["SiteCode"].leftJustified(9, '0', true) + "  ",
        first(t["ProductCode"], 3) + "  ",
        amountField(t.number("Qty"), 10, 2) + "  ",
        odometer(t, 8) + "  ",
        numberField(t["TransNum"], 11),
    };
}

// The amount is formatted one character wider, as removing the point takes one away: 1.234 with
// width 4 and 3 decimals is made as "1.234" and leaves "1234".
QString withoutPoint(double amount, int width, int decimals) {
    return amountField(amount, width + 1, decimals).remove('.');
}

// Both quantity fields are in each line, and the one that doesn't apply holds zeros. Other
// products go out in tenths, 12.3 as the digits 123; product 16 goes out in whole units. A vehicle
// that is no number becomes seven zeros.
QStringList postmanLine(const Fields &t) {
    const bool inUnits = t["ProdId"] == "16";  // this product has a field of its own
    const double quantity = t.number("Qty");
    return {
        numberField(t["AcctNum"].trimmed(), 6),
        inUnits ? "00" : numberField(t["ProdId"].trimmed(), 2),
        readsAsNumber(t["Vehic"]) ? numberField(t["Vehic"], 7) : zeros(7),
        "0",
        inUnits ? "0000" : withoutPoint(quantity, 4, 1),
        inUnits ? amountField(std::nearbyint(quantity), 2) : "00",
        zeros(7),
    };
}

// The runs of zeros are part of the layout and hold the later fields in their columns. The time
// comes from Date here, not from Time as in the other layouts that have one.
QStringList norlandLine(const Fields &t) {
    // A name that the query didn't find is empty and becomes 20 blanks; a longer one is cut.
    const auto name = [&](const char *field) { return t[field].trimmed().leftJustified(20, ' ', true); };
    return {
        "00",
        numberField(t["TransNum"], 4),
        withoutPoint(t.number("PPG"), 4, 3),
        withoutPoint(t.number("Qty"), 6, 3) + zeros(5),
        odometer(t, 7),
        last(t["Card1"], 15) + zeros(3),
        first(t["MiscKB"], 10, '0'),
        last(t["Card2"], 16, '0') + zeros(4),
        first(t["ProdId"], 2),
        textField(t["Pump"], 3) + zeros(3),
        t.day("yyMMdd") + t.time("HHmm", "Date") + zeros(5),
        numberField(t["SiteID"], 5) + '0',
        name("DriverName"),
        name("VehicleName"),
        name("AcctNum"),
        name("ActName") + zeros(4),
        withoutPoint(t.number("TransTotal"), 10, 2),
        zeros(57),
    };
}

class LayoutWriter : public ExportWriter {
public:
    using Layout = QStringList (*)(const Fields &);
    LayoutWriter(Layout layout, const Needs &needs) : m_layout(layout), m_needs(needs) {}

    Needs needs() const override { return m_needs; }

    void write(const Row &row, StagedFile &file) override {
        const QByteArray line = toAnsi(m_layout({row}).join(""));
        file.write(fixedField(line, int(line.size())) + "\r\n");
    }

private:
    const Layout m_layout;
    const Needs m_needs;
};

// By default the query gives all columns of the transaction, which is enough for layouts that look
// nothing up.
Writer layoutWriter(LayoutWriter::Layout layout, const ExportWriter::Needs &needs = {"*"}) {
    return std::make_unique<LayoutWriter>(layout, needs);
}
}  // namespace

Writer druWriter() {
    return layoutWriter(druLine);
}

Writer m4Writer() {
    return layoutWriter(m4Line);
}

/// First the vehicles without a number, backwards, then the others by their numbers.
Writer postmanWriter() {
    // True for a text that begins with a digit and has only digits and points, blanks around it
    // aside: "42" and "12.5" pass, "12A" and an empty one don't.
    const QString numeric = "(trim(Vehic) GLOB '[0-9]*' AND trim(Vehic) NOT GLOB '*[^0-9.]*')";
    // The first key is 0 for vehicles without a number, which puts them in front. The second is
    // empty for them and pads the others, 42 to 0000042, so that text sorts like numbers. DESC
    // belongs to the third key alone, which is empty for the numbers.
    return layoutWriter(
        postmanLine,
        {.columns = "AcctNum, ProdId, Qty, coalesce(MiscKB, VehcName, '') AS Vehic",
         .order =
             QString("%1, iif(%1, printf('%07d', round(Vehic)), ''), iif(%1, '', Vehic) COLLATE NOCASE DESC")
                 .replace("%1", numeric)});
}

// T is the name that the exporting query must give the transactions; the subqueries need it to
// tell their own columns from those of the row.
Writer norlandWriter() {
    return layoutWriter(norlandLine,
                        {"*, (SELECT Name FROM Account WHERE Account.AcctNum = T.AcctNum) AS ActName,"
                         " (SELECT Name FROM Card WHERE CardNumber = T.Card1) AS DriverName,"
                         " (SELECT Name FROM Card WHERE CardNumber = T.Card2) AS VehicleName"});
}

Writer briscoWriter() {
    // Card1 counts if it begins with one of these two prefixes; otherwise, and also when it is
    // null, Card2 does. The chosen card is put in twice below, so number and name belong together.
    const QString card = "iif(substr(T.Card1, 1, 4) IN ('7033', '7064'), T.Card1, T.Card2)";
    return layoutWriter(
        briscoLine, {QString("*, %1 AS CardNumber,"
                             " (SELECT coalesce(Name, '') FROM Card WHERE CardNumber = %1) AS CardName,"
                             " (SELECT EMail FROM Site WHERE Site.SiteId = T.SiteID) AS SiteCode,"
                             " (SELECT Short FROM Products WHERE Products.ProdId = T.ProdId) AS ProductCode")
                         .arg(card),
                     "ProdId IN (SELECT ProdId FROM Products)"});
}

}  // namespace converter
