/*
 * Turns the lines of a capture file into records. A CaptureLayout learns from the letters of a
 * block's header which field holds what, and ParseRecordLine reads a split line by it.
 * SplitR410CaptureLine cuts a line of fixed columns into the same kind of fields, in the order of
 * R410Record::layout, so that both sorts go through ParseRecordLine. There an empty result means a
 * record to skip, while a malformed one is thrown as an error.
 */
#include "capturerecord.h"

#include "domain/r410line.h"
#include "domain/sale.h"
#include "messages.h"
#include "numbers.h"

#include <cmath>

namespace converter {

namespace {
constexpr qsizetype shortLine = R410Line::Short, longLine = R410Line::Long;

Error unrecognized(const QString &line) {
    return failure(Text::UnrecognizedLine, line);
}

/// From "mmddyyyy" and "hhmm".
Moment momentOf(QStringView date, QStringView time) {
    // "07042024" is taken as the number 7042024: month 7, day 4, year 2024. Digits that make no
    // real date or time, such as "2400", are refused below.
    const qint64 day = date.size() == 8 ? digits(date) : -1, minute = time.size() == 4 ? digits(time) : -1;
    const Moment moment{QDate(int(day % 10'000), int(day / 1'000'000), int(day / 10'000 % 100)),
                        QTime(int(minute / 100), int(minute % 100))};
    if (day < 0 || minute < 0 || !moment.date.isValid() || !moment.time.isValid())
        throw Error(ErrorNumber::TypeMismatch, QString("Not a date and time: %1 %2").arg(date, time));
    return moment;
}

bool hasDigit(const QString &text) {
    return std::any_of(text.begin(), text.end(), [](QChar c) { return c >= '0' && c <= '9'; });
}

/// An amount in thousandths. One without any digit counts as 0.
qint64 amountOf(const QString &text) {
    if (!hasDigit(text)) return 0;
    const double number = numberOf(text);
    // Up to this limit a double still holds whole numbers exactly.
    if (number > 1e15) throw Error(ErrorNumber::Overflow, "Amount is too large: " + text);
    return std::llround(number);
}

bool flagOf(const QString &text) {
    if (text.compare("true", Qt::CaseInsensitive) == 0) return true;
    if (text.compare("false", Qt::CaseInsensitive) == 0) return false;
    return text == "-1" || numberOf(text) != 0;
}
}  // namespace

CaptureLayout::CaptureLayout(const QString &header)
    : m_letters(header.mid(header.lastIndexOf('/') + 1).trimmed()) {
    // Letter a may only stand first, b only first or right behind a, and p only last.
    const qsizetype a = m_letters.indexOf('a'), b = m_letters.indexOf('b'), p = m_letters.indexOf('p');
    const bool inOrder = a <= 0 && (b < 0 || b == a + 1) && (p < 0 || p == m_letters.size() - 1);
    // Digits in a header mean that a broken poll cut it short and the next site's line follows.
    if (!header.contains('/') || !inOrder || hasDigit(m_letters)) throw unrecognized(header);

    m_fields.fill(-1);
    // For "/bcd", b gets field 2, with the time in 3, c gets 4 and d gets 5. The least number of
    // fields is then 7, one more than the letters reach. A repeated letter keeps its first place
    // but still takes up a field.
    int next = 2;  // behind the sequence number and the type
    for (const QChar letter : m_letters) {
        const int index = letter.unicode() - 'a';
        if (index >= 0 && index < int(m_fields.size()) && m_fields[index] < 0) m_fields[index] = next;
        next += letter == 'a' ? 3 : letter == 'b' ? 2 : 1;  // three names; a date and a time
    }
    m_leastFields = next + 1;
}

TextEntry CaptureLayout::missing() const {
    constexpr std::pair<char, TextEntry> required[] = {{'b', Text::MissingDate},
                                                       {'c', Text::MissingTransNum},
                                                       {'d', Text::MissingCard1},
                                                       {'f', Text::MissingProduct},
                                                       {'h', Text::MissingQuantity}};
    for (const auto &[letter, reason] : required)
        if (!has(letter)) return reason;
    return {};
}

/// The keyboard entry is the only free text in front of the prompts, so a "/" too many belongs to it.
static void joinKeyboardEntry(const CaptureLayout &layout, const QStringList &line, QStringList &fields) {
    constexpr int messages = 3;
    // Counts the fields beyond those of the letters, the closing one and, behind p, the messages.
    // Without p, an entry "12/34" makes one surplus field; it is joined again below, and the
    // fields behind it move back to their places.
    const qsizetype surplus = line.size() - layout.leastFields() - (layout.has('p') ? messages : 0);
    if (!layout.has('m') || surplus <= 0) return;
    if (layout.has('p')) {
        if (fields[layout.field('p')].contains('|')) return;  // it stands behind the entry
        throw failure(Text::SlashInEntry, layout.has('c') ? fields[layout.field('c')] : QString());
    }
    const int entry = layout.field('m');
    fields.remove(entry, surplus);
    fields[entry] = line.mid(entry, surplus + 1).join('/').trimmed();
}

std::optional<CaptureRecord> ParseRecordLine(const CaptureLayout &layout, const QStringList &line) {
    QStringList fields = line;
    for (QString &field : fields) field = field.trimmed();
    // Another site's header, whose site line went into a record that a broken poll had cut short.
    const bool isShort = fields.size() < layout.leastFields();
    if (layout.isHeader(fields) || (isShort && hasDigit(fields.value(1)))) throw unrecognized(line.join('/'));
    // A type without a capital letter, so an empty one too, marks a record to skip. This comes
    // before the check for short lines, so a short record of that kind is dropped and not refused.
    if (fields.size() >= 2 && fields[1] == fields[1].toLower()) return {};
    if (isShort) throw unrecognized(line.join('/'));
    joinKeyboardEntry(layout, line, fields);

    const auto text = [&](char letter) {
        return layout.has(letter) ? fields[layout.field(letter)] : QString();
    };
    CaptureRecord record;
    record.seqNum = fields[0];
    record.termCode = fields[1];
    if (const int names = layout.field('a'); names >= 0) {
        record.acctName = fields[names];
        record.drvrName = fields[names + 1];
        record.vehcName = fields[names + 2];
    }
    if (const int date = layout.field('b'); date >= 0)
        record.moment = momentOf(fields[date], fields[date + 1]);
    record.transNum = text('c');
    record.card1 = text('d');
    record.card2 = text('e');
    record.account = text('o');
    record.prodId = text('f');
    record.pump = text('g');
    if (record.pump.size() == 2) record.pump.prepend('1');
    record.odometer = text('k');
    record.miscKB = text('m');

    const qint64 quantity = amountOf(text('h'));
    // Skips a zero quantity only where the layout has that field; without it the record is kept,
    // and missing() can name the lack.
    if (layout.has('h') && quantity == 0) return {};
    const Sale sale = saleOf(quantity, amountOf(text('i')));
    record.qty = sale.qty;
    record.ppg = sale.ppg;
    record.transTotal = sale.transTotal;

    if (const int prompts = layout.field('p'); prompts >= 0) {
        const QStringList entries = fields[prompts].split('|');
        // Both checks must come before entries and messages are taken by index. Entries beyond the
        // ninth are dropped.
        if (entries.size() < 9 || fields.size() < prompts + 4) throw unrecognized(line.join('/'));
        for (int i = 0; i < 9; ++i) record.userEntries[i] = entries[i].trimmed();
        record.drvrMsg = fields[prompts + 1];
        record.vehcMsg = fields[prompts + 2];
        record.cardMsg = fields[prompts + 3];
    }
    if (layout.has('n')) record.receipt = flagOf(text('n'));
    record.r410 = fields.last() == u"R410";
    return record;
}

// The leading slash makes it a valid header. By its letters the date is field 2, the cards are 6
// and 7 and the quantity is 12; with "R410" at the end a record has just the 16 fields that this
// layout requires.
const CaptureLayout &R410Record::layout() {
    static const CaptureLayout layout("/bcodekmgfhij");
    return layout;
}

std::optional<R410Record> SplitR410CaptureLine(const QString &line) {
    const bool isLong = line.size() == longLine;
    // Positions count from 1 and include both ends.
    const auto cut = [&](int from, int to) { return line.mid(from - 1, to - from + 1); };
    const int date = int(digits(line.left(6)));
    // Any other length: a record that was cut short, maybe with the next one behind it.
    if ((!isLong && line.size() != shortLine) || date < 0 || (isLong && digits(cut(60, 60)) < 0)) return {};

    const QDate day = dayOf(date / 10'000, date / 100 % 100, date % 100);
    const auto card = [&](int from, int to) {
        const QString number = cut(from, to);
        return digits(number.trimmed()) < 0 ? QString("    ") : number;
    };
    QString odometer = cut(27, 32);
    const bool isMark = odometer == u"======" || odometer == u"<<<<<<" || odometer == u">>>>>>";
    // "012345" becomes "0012345", and a mark gets a blank in front instead of the zero. Question
    // marks turn into blanks, which ParseRecordLine trims to an empty odometer.
    odometer = odometer == u"??????" ? QString("       ") : (isMark ? ' ' : '0') + odometer;
    QString entry = cut(33, 42);
    if (entry == u"??????????") entry = "          ";
    // The digit picks a letter below: 0 gives I, 3 gives F. A 9 or no digit at all gives an empty
    // type, for which ParseRecordLine skips the record.
    const qint64 type = digits(cut(15, 15));

    // Site "12" becomes "012", with three digits like those from a site line. The date is put
    // together as month, day and year, the order that momentOf takes apart.
    return R410Record{'0' + (isLong ? cut(71, 72) : cut(65, 66)),
                      {QStringLiteral("000"), type < 0 ? QString() : QStringLiteral("IKEFNMJOO").mid(type, 1),
                       padded(day.month() * 1'000'000 + day.day() * 10'000 + day.year(), 8), cut(7, 10),
                       cut(11, 14), '0' + cut(16, 18), card(19, 22), card(23, 26), odometer, entry,
                       cut(43, 44), cut(45, 46), cut(47, 54), isLong ? cut(55, 59) : cut(55, 58),
                       isLong ? cut(61, 70) : cut(59, 64), QStringLiteral("R410")}};
}

}  // namespace converter
