#include "ranges.h"

#include "texts/criteria/dialog.h"

#include <map>
#include <QRegularExpression>

namespace criteria {

namespace {
constexpr RangeKind kinds[] = {
    {'A', "Account", "SELECT AcctNum, Name FROM Account WHERE NOT Deleted", Text::FirstAccount,
     Text::LastAccount, Text::AccountTooLong, 20, 0, true},
    {'C', "Card", "SELECT CardNumber, Name FROM Card", Text::FirstCard, Text::LastCard, Text::CardTooLong,
     19},
    {'P', "Product", "SELECT ProdId, Description FROM Products", Text::FirstProduct, Text::LastProduct,
     Text::ProductTooLong, 2, 16},
    {'S', "Site", "SELECT SiteID, Name FROM Site", Text::FirstSite, Text::LastSite, Text::SiteTooLong, 3},
};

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
    for (const Row &row : db.read(sql + " ORDER BY 1"))
        entries.push_back({row[0].toString() + ",  " + row[1].toString(), row[0].toString()});
    return entries;
}

bool RangeKind::takesKey(QChar typed, const QString &entry) const {
    static const QRegularExpression ofAccounts(Keys::AlphaNum), ofOthers(Keys::Digits);
    const bool isOfKeys = (hasLetters ? ofAccounts : ofOthers).match(typed).hasMatch();
    const bool hasRoom = hasLetters || entry.section(',', 0, 0).size() < longestKey;  // a name may follow
    return (isOfKeys || typed == '*') && hasRoom;
}

QString RangeKind::objection(const QString &bound) const {
    static const QRegularExpression leadingDigits("^\\d*");
    if (bound.contains(';')) return text(Text::NoSemicolon);
    const bool isTooGreat = greatestValue && leadingDigits.match(bound).captured().toInt() > greatestValue;
    return bound.size() > longestKey || isTooGreat ? text(refusal) : QString();
}

QString RangeKind::filledUp(const QString &bound) const {
    const int digits = std::min(longestKey, 4);  // a card's number has at least four
    return !hasLetters && bound.toInt() > 0 ? bound.rightJustified(digits, '0') : bound;
}

/// As a report's heading has it, such as "0010 Public Works".
static QString asInHeading(const QString &entry) {
    return QString(entry).replace(',', ' ').simplified().toLower();
}

QString boundOf(const QString &entry, const std::vector<ListEntry> &entries) {
    for (const auto &[shown, key] : entries)
        if (entry == shown || entry == key) return key.toString();
    const QString heading = asInHeading(entry);
    for (const auto &[shown, key] : entries)
        if (asInHeading(shown) == heading) return key.toString();
    static const QRegularExpression restOfName(",( ?|  .*)$");  // of an entry that was edited
    return QString(entry).remove(restOfName).trimmed();
}

QString asPattern(const QString &upperBound) {
    static const QRegularExpression filledUp("^(?=.{20}$)(.+?)zz+$");
    return QString(upperBound).replace(filledUp, "\\1*");
}

}  // namespace criteria
