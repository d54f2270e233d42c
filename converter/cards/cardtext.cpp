/*
 * Turns a line of a card and account text file into field values for the database. The header
 * gives a template of letters, and a letter's place in it is the place of its piece between the
 * slashes of a line. The flags under 'b' decide whether the line is a card or an account, so
 * kind() should be asked before the fields are built. Tables tie most letters to a field and its
 * conversion, while card() and accountCard() handle those with rules of their own.
 */
#include "cardtext.h"

#include "converter/core/numbers.h"
#include "platform/system/error.h"

#include <cmath>

namespace converter {

namespace {
constexpr int SubscriptOutOfRange = 9;

std::optional<double> numberIn(QStringView text) {
    if (const qint64 number = digits(text); number >= 0) return double(number);
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

int smallNumber(QStringView text) {
    const auto number = numberIn(text);
    if (!number) throw Error(ErrorNumber::TypeMismatch, "Type mismatch");
    // The half makes the limits uneven, as in 16 bits: 32767 gives 32767.5 and passes, 32768 gives
    // 32768.5 and fails, while -32768 passes and -32769 fails. Halves round to the even number, so
    // "2.5" is 2.
    if (std::abs(std::nearbyint(*number) + 0.5) > 32768) throw Error(ErrorNumber::Overflow, "Overflow");
    return int(std::nearbyint(*number));
}

Value plain(const QString &piece) {
    return piece;
}

Value code(const QString &piece) {
    // A single digit gets a leading zero, "5" becoming "05"; other pieces stay as they are.
    return piece.size() == 1 && piece[0].isDigit() ? '0' + piece : piece;
}

Value lastSix(const QString &piece) {
    return piece.right(6);
}

Value allocation(const QString &piece) {
    const auto number = numberIn(piece);
    // Text that is no number is kept as written, as is one too large to be rounded safely into 64
    // bits.
    if (!number || std::abs(*number) > 1e18) return piece;
    const qint64 whole = std::llround(*number);
    // Zero becomes an empty text, also after rounding: "0.4" is stored empty, "12.5" as "13".
    return whole == 0 ? QString() : QString::number(whole);
}

/// "MMDDYYYY"; a month or day out of range rolls over.
Value date(const QString &piece) {
    const QStringView text = piece;
    const int month = smallNumber(text.left(2)), day = smallNumber(text.mid(2, 2));
    const int year = smallNumber(text.right(4));
    QDate date(year, month, day);
    // Years below 100 are left to dayOf. Otherwise an invalid date is counted on from January 1st:
    // "02302023" becomes March 2nd, 2023, and "13312024" January 31st, 2025.
    if (year >= 0 && year < 100)
        date = dayOf(year, month, day);
    else if (!date.isValid())
        date = QDate(year, 1, 1).addMonths(month - 1).addDays(day - 1);
    // Checked after the rollover, which can leave the range: "13019999" ends up in the year 10000.
    // An invalid date has the year 0 and fails here as well.
    if (date.year() < 100 || date.year() > 9999) throw Error(ErrorNumber::Overflow, "Overflow");
    return date;
}

// One letter whose piece goes into one field. An entry added to the table below reaches cards at
// once, and accounts only with ofAccounts set.
struct Letter {
    char letter;
    std::string_view field;
    Value (*convert)(const QString &piece);
    bool ofAccounts = false;  // accounts have the field too
};
constexpr Letter letters[] = {
    {'d', "ExpDate", date, true},
    {'g', "MonthAlloc", allocation, true},
    {'h', "DailyAlloc", allocation, true},
    {'i', "Pin", plain},
    {'j', "Odometer", plain},
    {'k', "ReasonCode", code},
    {'l', "ProdRestrictCode", code, true},
    {'m', "QtyRestrictCode", code, true},
    {'q', "CKWarningOdom", lastSix},
    {'r', "CKNoFuelOdom", lastSix},
    {'s', "CKDailyLimit", plain},
    {'t', "CKLowerOdom", plain},
};

// One piece that fills two fields: its first character is the letter code, the rest the data, so
// "A1234" gives "A" and "1234".
struct Verification {
    char letter;
    std::string_view letterCode, data;
};
constexpr Verification verifications[] = {{'w', "Verify1LetterCode", "Verify1Data"},
                                          {'x', "Verify2LetterCode", "Verify2Data"},
                                          {'y', "Verify3LetterCode", "Verify3Data"}};
}  // namespace

QString TextRecord::templateOf(const QString &header) {
    if (!header.contains('/')) throw Error(SubscriptOutOfRange, "The header line names no fields.");
    // The template is the last piece but one, so the header "X/abn/" gives "abn". Without a slash
    // there is no such piece.
    return header.section('/', -2, -2);
}

TextRecord::TextRecord(const QString &fieldTemplate, const QString &line) : m_template(fieldTemplate) {
    m_pieces.reserve(fieldTemplate.size() + 2);
    // Empty pieces are kept, or those behind them would move to the wrong letters. The flags can
    // be read only once the pieces are there.
    for (const QStringView piece : QStringView(line).tokenize(u'/')) m_pieces += piece.trimmed().toString();
    m_flags = piece('b');
}

// A letter missing from the template and a piece missing from the line both give an empty text.
// `further` reaches pieces that have no letter of their own.
QString TextRecord::piece(char letter, int further) const {
    const qsizetype position = m_template.indexOf(QLatin1Char(letter));
    return position < 0 ? QString() : m_pieces.value(position + further);
}

bool TextRecord::flag(int position) const {
    return position <= m_flags.size() && m_flags[position - 1] == '1';
}

TextRecord::Kind TextRecord::kind() const {
    // A complete line has at least one piece more than the template has letters: for "abn",
    // "12/000000/Joe/" splits into four, the last one empty. The sixth flag must then be '1' for
    // an account or '0' for a card.
    if (m_pieces.size() <= m_template.size() || m_flags.size() < 6) return Unrecognized;
    return flag(6) ? Account : m_flags[5] == '0' ? Card : Unrecognized;
}

Value TextRecord::number() const {
    return piece('a').isEmpty() ? Value() : piece('a');
}

/// A "/" in a name shifts the PIN. In a malformed line it could be anywhere behind the number.
QString TextRecord::forLog() const {
    qsizetype firstHidden = m_template.indexOf('i');
    if (kind() == Unrecognized && firstHidden != 0) firstHidden = 1;
    QStringList pieces = m_pieces;
    for (qsizetype i = firstHidden; i >= 0 && i < pieces.size(); ++i) pieces[i].fill('*');
    return pieces.join('/');
}

QString TextRecord::cardType() const {
    // Flag 8 counts only if flag 7 is set. Flags too short to have a seventh give "S".
    return !flag(7) ? QStringLiteral("S") : flag(8) ? QStringLiteral("V") : QStringLiteral("D");
}

FieldValues TextRecord::card() const {
    FieldValues values;
    values.reserve(32);
    values.emplace_back("CardNumber", number());
    values.emplace_back("CardType", cardType());
    // The first flag outranks the second, so "11" at the start gives "04".
    values.emplace_back("StatCode", flag(1) ? "04" : flag(2) ? "02" : "00");
    values.emplace_back("MiscEntry", flag(3));
    values.emplace_back("OdomEntry", flag(4));
    values.emplace_back("SecondLanguage", flag(5));
    values.emplace_back("Name", piece(has('n') ? 'n' : 'a'));
    if (has('n')) values.emplace_back("ShortName", piece('n').left(9));
    addLetters(values, Card);
    if (has('t')) values.emplace_back("CKUpperOdom", piece('t', 1));
    // The letter 't' stands for two pieces, the lower and the upper odometer, which moves 'u' one
    // further. With "abtu" and "7/000000/100/900/2/", the upper value is 900 and 'u' is "2".
    if (has('u')) values.emplace_back("CKMethod", piece('u', has('t')));
    if (!piece('z').isEmpty()) values.emplace_back("PromptSeq", piece('z'));
    return values;
}

bool TextRecord::namesAccount() const {
    return has('c') && digits(piece('c')) != 0;
}

QString TextRecord::accountOfCard() const {
    // The number is returned as written, with its leading zeros: "0025" stays "0025". smallNumber
    // throws for text and for numbers above 32767.
    return has('c') && smallNumber(piece('c')) > 0 ? piece('c') : QString();
}

FieldValues TextRecord::account() const {
    // Without a name in the template there is nothing to change, and storeAccount skips the update
    // for an empty list.
    if (!has('n')) return {};
    return {{"Name", piece('n')}, {"ShortName", piece('n')}};
}

FieldValues TextRecord::accountCard() const {
    // StatCode is set in any case, so the list is not empty, which the update of an AccountCard
    // row relies on.
    FieldValues values = {{"StatCode", m_flags.startsWith('0') ? "00" : "01"}};
    addLetters(values, Account);
    if (has('z')) values.emplace_back("PromptSeq", piece('z'));
    // Only a line with a further piece before its last one has a discount. With three letters and
    // five pieces it is the fourth, cut to three characters.
    if (m_pieces.size() > m_template.size() + 1)
        values.emplace_back("Discount", m_pieces[m_pieces.size() - 2].left(3));
    return values;
}

void TextRecord::addLetters(FieldValues &values, Kind kind) const {
    for (const Letter &letter : letters)
        if (has(letter.letter) && (kind == Card || letter.ofAccounts))
            values.emplace_back(letter.field, letter.convert(piece(letter.letter)));
    for (const Verification &verification : verifications) {
        const QString text = piece(verification.letter);
        // An empty piece adds no fields, so an update leaves the stored verification as it is.
        if (text.isEmpty()) continue;
        values.emplace_back(verification.letterCode, text.left(1));
        values.emplace_back(verification.data, kind == Card ? text.mid(1).trimmed() : text.mid(1));
    }
}

}  // namespace converter
