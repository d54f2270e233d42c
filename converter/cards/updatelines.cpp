/*
 * Turns flagged, resent or deleted accounts and cards into the lines that tell the controllers of
 * them. readCardUpdate describes the wanted rows of a table as a Source; LineReading makes a query
 * of it and a line of each row, with the fields of all layouts. CardUpdate::content then puts the
 * lines in order and resets what a layout lacks. The table of fields drives all of this: its order
 * is that of the SQL columns, of the fields in a line and of the slashes that appendInLayout
 * counts.
 */
#include "updatelines.h"

#include "converter/core/messages.h"
#include "domain/cardupdatefile.h"
#include "domain/controllers.h"
#include "platform/system/files.h"
#include "texts/converter/cards.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <QSet>
#include <span>

namespace converter {

namespace {
using enum CardLayout;

/// What fills a field, in SQL: `c` is the row of Card, CardDeleted or AccountCard, `a` that of its Account.
struct LineField {
    enum Form { Left, Number, PaddedNumber };  // filled with blanks; with zeros; four digits, then blanks

    const char *card;  // nullptr: always empty
    const char *account;
    Form form;
    int width;
    const char *empty = "";
    CardLayout layout = Plain;  // the only one that has it; Plain: all
};
using enum LineField::Form;

// query() puts the status in for %status. With one character in each entry column the parts make
// 8: status 00, entries 1, 0, 0 and a card type S give "00100001". A NULL entry makes the whole
// NULL, and the field is sent blank.
constexpr auto cardFlags =
    "%status || c.MiscEntry || c.OdomEntry || c.SecondLanguage || '0' ||"
    " CASE substr(c.CardType, 1, 1) WHEN 'S' THEN '01' WHEN 'D' THEN '10' ELSE '11' END";
constexpr auto expiry = "strftime('%m%d%Y', c.ExpDate)";
constexpr auto verify1 = "ifnull(c.Verify1LetterCode, '') || ifnull(c.Verify1Data, '')";
constexpr auto verify2 = "ifnull(c.Verify2LetterCode, '') || ifnull(c.Verify2Data, '')";
constexpr auto verify3 = "ifnull(c.Verify3LetterCode, '') || ifnull(c.Verify3Data, '')";

// LineReading finds a field by its position alone. The one that only accounts have must stay last,
// because the cards' fields are taken as the front part of the table.
constexpr LineField fields[] = {
    {"c.CardNumber", "a.Qul2Acct", PaddedNumber, 19},
    {cardFlags, "%status || '000100'", Left, 8},
    {"%account", nullptr, Number, 4, "0000"},
    {expiry, expiry, Left, 8, "12312040"},
    {"c.MonthAlloc", "c.MonthAlloc", Number, 6, "000000"},
    {"c.DailyAlloc", "c.DailyAlloc", Number, 6, "000000"},
    {"c.Pin", "'000000'", Left, 6},
    {"substr(c.Odometer, -6)", "0", Number, 6},
    {"c.ReasonCode", nullptr, Number, 2, "00"},
    {"c.ProdRestrictCode", "c.ProdRestrictCode", Number, 2, "00"},
    {"c.QtyRestrictCode", "c.QtyRestrictCode", Number, 2, "00"},
    {"c.ShortName", "a.ShortName", Left, 9},
    {"c.CKWarningOdom", nullptr, Number, 6, "000000", ChipKeys},
    {"c.CKNoFuelOdom", nullptr, Number, 6, "000000", ChipKeys},
    {"c.CKDailyLimit", nullptr, Number, 1, "0", ChipKeys},
    {"c.CKLowerOdom", nullptr, Number, 2, "00", ChipKeys},
    {"c.CKUpperOdom", nullptr, Number, 2, "00", ChipKeys},
    {"c.CKMethod", nullptr, Left, 1, "0", ChipKeys},
    {"iif(substr(c.CardType, 1, 1) = 'D', NULL, '00111111')", nullptr, Left, 8, "10111111", ChipKeys},
    {verify1, verify1, Left, 21, "", Prompts},
    {verify2, verify2, Left, 21, "", Prompts},
    {verify3, verify3, Left, 21, "", Prompts},
    {"upper(c.PromptSeq)", "c.PromptSeq", Left, 9, "", Prompts},
    {nullptr, "c.Discount", Number, 3, "000"},  // a card's line ends before it
};
constexpr size_t cardFields = std::size(fields) - 1;
static_assert(cardFields == CardUpdateFields.size());
constexpr qsizetype usualLength = 240;

bool isDigits(QByteArrayView text) {
    return std::all_of(text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; });
}

/// In the files' code page, and without what would end the field or the line.
void appendText(QByteArray &line, QByteArrayView utf8) {
    const qsizetype start = line.size();
    const bool isAscii = std::all_of(utf8.begin(), utf8.end(), [](uchar c) { return c < 0x80; });
    if (isAscii)
        line.append(utf8);
    else
        line.append(toAnsi(QString::fromUtf8(utf8)));
    // Done after the conversion, on the bytes that are sent, and only from start on, so that the
    // slashes of earlier fields stay. Taken as uchar, letters above 0x7F don't pass for control
    // characters where char is signed.
    std::replace_if(
        line.begin() + start, line.end(), [](uchar c) { return c == '/' || c < ' '; }, ' ');
}

// Fills up with zeros and drops surplus leading ones, but no digit that counts: for 4 digits "7"
// becomes "0007", "001234" becomes "1234" and "12345" stays. Other numbers are rounded first, so
// "12.5" gives "0013"; a minus sign comes on top of the digits. What is no number goes out as
// text.
void appendNumber(QByteArray &line, QByteArrayView value, int digits) {
    if (isDigits(value)) {
        while (value.size() > digits && value.front() == '0') value = value.sliced(1);
        line.append(std::max<qsizetype>(digits - value.size(), 0), '0').append(value);
        return;
    }
    bool isNumber = false;
    const double number = std::round(value.toByteArray().toDouble(&isNumber));
    // Infinity must not get further: it prints as letters, not digits, so the call below would
    // repeat without end.
    if (!isNumber || !std::isfinite(number)) return appendText(line, value);
    if (number < 0) line += '-';
    appendNumber(line, QByteArray::number(std::abs(number), 'f', 0), digits);
}

// Writes one field and its slash. Left and PaddedNumber come out exactly as wide as the field; a
// Number may be wider, because cutting it would make another number. An account number "1234"
// stands in the card number's place as four digits and 15 blanks.
void appendField(QByteArray &line, const LineField &field, QByteArrayView value, bool isAccount = false) {
    const qsizetype end = line.size() + field.width;
    if (value.isEmpty())
        line += field.empty;
    else if (field.form == Number)
        appendNumber(line, value, field.width);
    else if (field.form == PaddedNumber && isAccount)
        appendNumber(line, value, 4);
    else
        appendText(line, value);
    if (line.size() < end && (field.form != Number || value.isEmpty())) line.append(end - line.size(), ' ');
    if (field.form != Number) line.truncate(end);
    line += '/';
}

// Copies the line in stretches and writes anew just the fields of another layout, with their empty
// values: for Plain, a CKWarningOdom of "001500/" becomes "000000/". It needs a slash behind each
// card field and none within a value, which appendText sees to. An account's extra field lies
// behind them and is copied as it is.
void appendInLayout(QByteArray &content, QByteArrayView line, CardLayout layout) {
    const char *copied = line.begin(), *start = line.begin();
    for (const LineField &field : std::span(fields).first(cardFields)) {
        const char *end = std::find(start, line.end(), '/') + 1;
        if (field.layout != Plain && field.layout != layout) {
            appendField(content.append(copied, start - copied), field, {});
            copied = end;
        }
        start = end;
    }
    content.append(copied, line.end() - copied).append("\r\n");
}

/// The rows of a table that get a line, in SQL.
struct Source {
    QString table, letter, condition, order = "c.rowid";
    QString isAccountInvalid = "FALSE";  // which makes its cards invalid too

    bool isAccount() const { return table == "AccountCard"; }
};

class LineReading {
public:
    LineReading(const Database &db, const SystemSettings &settings, const Progress &progress)
        : m_db(db), m_useAccounts(settings.UseAcctsOnSys), m_progress(progress) {}

    std::vector<UpdateLine> read(const Source &source);
    QStringList warnings;

private:
    // In the order in which query() lists its columns; the table's fields follow from FirstField
    // on.
    enum Column { RowId, AcctNum, LacksNumber, Qul2Acct, Letter, FirstField };

    QString query(const Source &source) const;
    QByteArray lineOf(const Row &row, bool isAccount);

    const Database &m_db;
    bool m_useAccounts;
    const Progress &m_progress;
};

QString LineReading::query(const Source &source) const {
    // A row without an Account isn't said to lack a number; one whose account has fewer than 4
    // characters in Qul2Acct is.
    QStringList columns = {
        "c.rowid", "c.AcctNum",
        m_useAccounts ? "a.AcctNum IS NOT NULL AND length(ifnull(a.Qul2Acct, '')) < 4" : "FALSE",
        "a.Qul2Acct", source.letter};
    for (const LineField &field : std::span(fields).first(cardFields + source.isAccount())) {
        const char *column = source.isAccount() ? field.account : field.card;
        columns += column ? column : "NULL";
    }
    // A NULL condition, as for a card without an account, falls through to StatCode, where
    // anything but 00 and 02, NULL included, gives 10.
    const QString status = "CASE WHEN " + source.isAccountInvalid + " THEN '10'" +
                           " WHEN c.StatCode = '00' THEN '00' WHEN c.StatCode = '02' THEN '01' ELSE '10' END";
    const QString values = columns.join(", ")
                               .replace("%status", status)
                               .replace("%account", m_useAccounts ? "a.Qul2Acct" : "NULL");
    return QString("SELECT %1 FROM %2 c LEFT JOIN Account a ON a.AcctNum = c.AcctNum WHERE %3 ORDER BY %4")
        .arg(values, source.table, source.condition, source.order);
}

// The line opens with the letter, joined to the first field without a slash: "A1234567", 12 blanks
// and "/" for a new card. A missing account number ends the whole reading, except for an account
// to be deleted: that one gets a warning and an empty line, which content() leaves out.
QByteArray LineReading::lineOf(const Row &row, bool isAccount) {
    const auto bytes = [&](int column) {
        const QUtf8StringView text = row.text(column);
        return QByteArrayView(text.data(), text.size());
    };
    if (row.number(LacksNumber) != 0) {
        const QString acctNum = row[AcctNum].toString();
        const Error missing(Text::MissingSysAcct.number, acctNum + text(Text::MissingSysAcct));
        if (!isAccount) throw UpdateError(missing, "Error when creating Card line. (" + missing.text() + ')');
        const QString complaint = "Error when creating Account line. Invalid QUL2ACCT# " +
                                  row[Qul2Acct].toString() + " for Account# " + acctNum + '.';
        if (bytes(Letter).front() != 'D') throw UpdateError(missing, complaint);
        warnings += complaint + " Account will NOT be deleted on DRU!";
        return {};
    }
    QByteArray line;
    line.reserve(usualLength);
    line.append(bytes(Letter));
    for (int column = FirstField, end = row.size(); column < end; ++column)
        appendField(line, fields[column - FirstField], bytes(column), isAccount);
    return line;
}

std::vector<UpdateLine> LineReading::read(const Source &source) {
    std::vector<UpdateLine> lines;
    for (const Row &row : m_db.read(query(source))) {
        if (m_progress.cancelRequested()) throw failure(Text::Cancelled);
        lines.push_back({row[RowId].toLongLong(), row[AcctNum].toString(), lineOf(row, source.isAccount())});
    }
    return lines;
}
}  // namespace

std::optional<CardLayout> cardLayoutOf(const QString &systemCode) {
    const ControllerType type = controllerType(systemCode);
    if (!type.takesCardUpdates()) return {};
    if (type.code == SystemCode::R7300ChipKeys) return ChipKeys;
    return type.multiTrucking ? Prompts : Plain;
}

/// Of two lines about a card the later one holds, so a card that was deleted and made anew follows its
/// deletion.
QByteArray CardUpdate::content(CardLayout layout) const {
    QByteArray content;
    content.reserve(qsizetype(accounts.size() + cards.size() + deletedCards.size()) * usualLength);
    const auto append = [&](const std::vector<UpdateLine> &lines, const auto &isMeant) {
        for (const UpdateLine &line : lines)
            if (!line.text.isEmpty() && isMeant(line.text)) appendInLayout(content, line.text, layout);
    };
    QSet<QByteArray> deleted;
    for (const UpdateLine &line : deletedCards) deleted += subjectOf(line.text);
    const auto all = [](const QByteArray &) { return true; };
    const auto isMadeAnew = [&](const QByteArray &line) {
        return !deleted.isEmpty() && deleted.contains(subjectOf(line));
    };
    // With card 100 deleted and made anew and card 200 changed, the cards go out as C200, D100,
    // A100. A resend reads no deletions, so the second step sends all its cards.
    append(accounts, all);
    append(cards, std::not_fn(isMadeAnew));
    append(deletedCards, all);
    append(cards, isMadeAnew);
    return content;
}

CardUpdate readCardUpdate(const Database &db, const SystemSettings &settings, bool resend,
                          const Progress &progress) {
    const QString flagged = isFlagged(settings), addOrChange = "iif(c.New, 'A', 'C')";
    const QString byAccountState = "a.DelType, c.rowid";
    LineReading reading(db, settings, progress);
    CardUpdate update;
    if (resend) {
        if (settings.UseAcctsOnSys) update.accounts = reading.read({"AccountCard", "'A'", "NOT a.Deleted"});
        update.cards = reading.read(
            {"Card", "'A'", "TRUE", byAccountState, "a.NoQul2Status = 1 AND a.DelType IN (2, 99)"});
    } else {
        if (settings.UseAcctsOnSys)
            update.accounts = reading.read({"AccountCard", "iif(a.Deleted, 'D', " + addOrChange + ')',
                                            "a.AcctNum IS NOT NULL AND " + flagged});
        // The deletion of its number, which goes first, would leave the sites without a card made anew.
        const QString madeAnew = "c.CardNumber IN (SELECT CardNumber FROM CardDeleted)";
        // A card made anew is sent as an addition even where it is flagged as changed, since its
        // deletion goes ahead of it. It is read without any flag, too.
        update.cards = reading.read({"Card", "iif(" + madeAnew + ", 'A', " + addOrChange + ')',
                                     flagged + " OR a.DelType = 2 OR " + madeAnew, byAccountState,
                                     "a.DelType = 99 OR a.DelType = 2 AND a.NoQul2Status = 1"});
        update.deletedCards = reading.read({"CardDeleted", "'D'", "TRUE"});
    }
    update.warnings = reading.warnings;
    return update;
}

// The brackets are needed: readCardUpdate puts an AND in front, which binds tighter than OR.
// Update is a keyword of SQL, hence the quotes.
QString isFlagged(const SystemSettings &settings) {
    return settings.UpdateAnyModifiedCard ? R"(("Update" OR Modified OR "New"))" : R"("Update")";
}

}  // namespace converter
