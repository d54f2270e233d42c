/*
 * Knows the four things a range can run over and the rules for their keys. RangePart fills its
 * boxes from entries() and asks takesKey() while the operator types. Later boundOf() reduces the
 * text to a key or pattern, and objection() and filledUp() work on that result, not on the raw
 * text.
 */
#include "ranges.h"

#include "texts/criteria/dialog.h"

#include <map>
#include <QRegularExpression>
#include <ranges>

namespace criteria {

namespace {
// The last values are longestKey, greatestValue and hasLetters: a product key has at most two
// characters and no number above 16. Only accounts have letters.
constexpr RangeKind kinds[] = {
    {'A', "Account", "SELECT AcctNum, Name FROM Account WHERE NOT Deleted", Text::FirstAccount,
     Text::LastAccount, Text::AccountTooLong, 20, 0, true},
    {'C', "Card", "SELECT CardNumber, Name FROM Card", Text::FirstCard, Text::LastCard, Text::CardTooLong,
     19},
    {'P', "Product", "SELECT ProdId, Description FROM Products", Text::FirstProduct, Text::LastProduct,
     Text::ProductTooLong, 2, 16},
    {'S', "Site", "SELECT SiteID, Name FROM Site", Text::FirstSite, Text::LastSite, Text::SiteTooLong, 3},
};

// For cards only; a CardFilter that isn't listed here leaves all cards in. The condition put into
// the query comes from this table, not from the report.
const std::map<QString, QString> cardFilters = {
    {"S", "CardType = 'S'"},
    {"D", "CardType = 'D'"},
    {"V", "CardType = 'V'"},
    {"B", "CardType IN ('S', 'D')"},
    {"E", "CardType IN ('S', 'V')"},  // those that have a fuel economy
    {"M", "ifnull(AcctNum, '') IN ('', '?')"},
};
}  // namespace

const RangeKind *RangeKind::of(QChar letter) {
    for (const RangeKind &kind : kinds)
        if (letter == kind.letter) return &kind;
    return nullptr;
}

std::vector<ListEntry> RangeKind::entries(const Database &db, const QString &cardFilter) const {
    QString sql = query;
    if (letter == 'C' && cardFilters.contains(cardFilter)) sql += " WHERE " + cardFilters.at(cardFilter);

    std::vector<ListEntry> entries;
    // Sorted by key, which boundOf() needs for its search from the end. The comma and two spaces
    // are what it later cuts a name off by.
    for (const Row &row : db.read(sql + " ORDER BY 1"))
        entries.push_back({row[0].toString() + ",  " + row[1].toString(), row[0].toString()});
    return entries;
}

bool RangeKind::takesKey(QChar typed, const QString &entry) const {
    static const QRegularExpression ofAccounts(Keys::AlphaNum), ofOthers(Keys::Digits);
    const bool isOfKeys = (hasLetters ? ofAccounts : ofOthers).match(typed).hasMatch();
    // Only what stands before the first comma is measured. An account's key can hold commas
    // itself, so its length is left to objection().
    const bool hasRoom = hasLetters || entry.section(',', 0, 0).size() < longestKey;  // a name may follow
    return (isOfKeys || typed == '*') && hasRoom;
}

QString RangeKind::objection(const QString &bound) const {
    static const QRegularExpression leadingDigits("^\\d*");
    // Semicolons separate the parameters, so one inside a bound would shift all that follow.
    if (bound.contains(';')) return text(Text::NoSemicolon);
    // Patterns are judged by their leading digits: for products "17" is too great, while "1*"
    // counts as 1 and passes.
    const bool isTooGreat = greatestValue && leadingDigits.match(bound).captured().toInt() > greatestValue;
    return bound.size() > longestKey || isTooGreat ? text(refusal) : QString();
}

QString RangeKind::filledUp(const QString &bound) const {
    // "4" becomes "04" for a product, "004" for a site and "0004" for a card. Patterns such as
    // "4*" and longer numbers stay as they are.
    const int digits = std::min(longestKey, 4);  // a card's number has at least four
    return !hasLetters && bound.toInt() > 0 ? bound.rightJustified(digits, '0') : bound;
}

/// What can be typed of a name, without what separates its words.
static QString asTyped(QStringView name) {
    static const QRegularExpression others(QString("[ ,]|(?!%1)[^*]").arg(Keys::AlphaNum));
    return name.toString().remove(others).toLower();
}

/// Its key alone, or with the name or the beginning of it, as in the list or in a report's heading.
static bool means(QStringView entry, const QString &key, const QString &shown) {
    if (!entry.startsWith(key, Qt::CaseInsensitive)) return false;
    const QStringView name = entry.sliced(key.size());
    // Keeps the key "12" from claiming the entry "123". "12, Die" does mean the entry "12,
    // Diesel".
    const bool isApart = name.isEmpty() || name.startsWith(' ') || name.startsWith(QLatin1String(", "));
    return isApart && asTyped(shown.sliced(key.size())).startsWith(asTyped(name));
}

// A match returns the key as the list spells it, whatever case was typed. Anything else only loses
// a trailing name: "99,  Old" gives "99", but "A,B" stays whole.
QString boundOf(const QString &entry, const std::vector<ListEntry> &entries) {
    for (const auto &[shown, key] : entries | std::views::reverse)  // "PW 12" before "PW"
        if (means(entry, key.toString(), shown)) return key.toString();
    static const QRegularExpression restOfName(",( ?|  .*)$");  // of an entry that was edited
    return QString(entry).remove(restOfName).trimmed();
}

QString asPattern(const QString &upperBound) {
    // Only a text of exactly 20 characters that ends in at least two "z" is changed: "12" with 18
    // of them becomes "12*".
    static const QRegularExpression filledUp("^(?=.{20}$)(.+?)zz+$");
    return QString(upperBound).replace(filledUp, "\\1*");
}

}  // namespace criteria
