/*
 * Decodes the fixed-width records of R410 bank files and of the station parameter file. For bank
 * files, lines() checks length and characters first, so the parsers can index into a slot without
 * checks of their own: a card takes a quarter of a line, an account four lines in a row. Sites
 * have no lines and are cut from the content by size. Damage ends in refuse(), which throws, so a
 * caller gets all slots or none.
 */
#include "r410slots.h"

#include "platform/system/error.h"
#include "platform/system/files.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace converter {

namespace {
constexpr int InvalidFileFormat = 321;
constexpr int lineLength = 64, cardLength = 16, cardsInLine = 4, linesOfAccount = 4, siteLength = 74;
constexpr char endOfFileMark = 0x1A;  // of DOS

/// Four bits in each character. Positions count from 1.
struct Nibbles {
    QByteArray characters;

    // lines() lets through only '0' to '?', which gives 0 to 15. So "41" read by byteAt() is 4 *
    // 16 + 1 = 65, the letter A.
    int at(int position) const { return characters[position - 1] - '0'; }
    int byteAt(int position) const { return at(position) * 16 + at(position + 1); }
    QString textAt(int position) const {
        // 36 bytes take 72 characters, just the distance between the account's texts at 41, 113
        // and 185. The last one ends at 256, the end of the slot, so a text without a closing zero
        // can't run on into the next.
        constexpr int longest = 36;
        QByteArray text;
        for (; text.size() < longest && byteAt(position) != 0; position += 2) text += char(byteAt(position));
        return fromAnsi(text).trimmed();
    }
};

R410CardRecord ParseCardRecord(const Nibbles &slot, int index) {
    // The first nibble holds the type in its upper two bits and the status in its lower two: 9 is
    // binary 1001, so type "D" and status "00".
    constexpr const char *types[] = {"", "S", "D", "V"}, *states[] = {"01", "00", "10", "??"};
    return {.CardIndex = index,
            .TypeLetter = types[slot.at(1) >> 2],
            .StatusCode = states[slot.at(1) & 3],
            .OdomFlag = (slot.at(2) & 8) != 0,
            .MiscCode = slot.at(2) & 7,
            .QtyCode = slot.at(3),
            .ProdCode = slot.at(4),
            .AccessTime = slot.at(5),
            .IssueNum = slot.at(6),
            .NumPerDay = slot.at(7),
            .Nibble8 = slot.at(8),
            .NumInvalPins = slot.at(9),
            .Nibble10 = slot.at(10),
            .PinDigits = QString::fromLatin1(slot.characters.mid(10, 4)),
            .AcctIndex = slot.byteAt(15)};
}

R410AccountRecord ParseAccountRecord(const Nibbles &slot, int index) {
    // Values 4 to 7 have 1 in the upper two bits and are valid. Other values give 1, except 0,
    // which marks a free slot.
    const int status = slot.at(1) >> 2 == 1 ? 0 : 1;
    return {.AcctIndex = index,
            .Status = slot.at(1) == 0 ? -1 : status,
            .Nibble2 = slot.at(2),
            .QtyCode = slot.at(3),
            .ProdCode = slot.at(4),
            .AcctName = slot.textAt(41),
            .AddressLine1 = slot.textAt(113),
            .AddressLine2 = slot.textAt(185)};
}

R410SiteRecord ParseSiteRecord(const QByteArray &record, int number) {
    const auto text = [&](int position, int length) {
        const QByteArray field = record.mid(position - 1, length);
        return field.contains('\0') ? fromAnsi(field.left(field.indexOf('\0'))).trimmed() : fromAnsi(field);
    };
    return {number, text(1, 19), text(51, 6)};
}
}  // namespace

void R410Slots::refuse(const QString &why) const {
    throw Error(InvalidFileFormat, "The file " + fileName + " is damaged: " + why);
}

std::vector<Slot<QByteArray>> R410Slots::lines(int lastNumber) const {
    std::vector<Slot<QByteArray>> lines;
    int number = 0;
    qint64 position = 0;
    for (const QByteArray &asRead : content.split('\n')) {
        // Content that ends in a line break leaves an empty last piece, which the test of the
        // position catches before it can be refused as too short.
        if (++number > lastNumber || position == content.size() || asRead.trimmed().startsWith(endOfFileMark))
            break;
        // The 1 is for the line break; the last line may lack one, hence the limit.
        position = std::min<qint64>(position + asRead.size() + 1, content.size());
        if (skipsEmptyLines && asRead.trimmed().isEmpty()) continue;
        const QByteArray line = trimsLines ? asRead.trimmed() : asRead, nibbles = line.left(lineLength);
        if (line.size() < lineLength) refuse(QString("line %1 is cut short.").arg(number));
        // Two records' worth of characters means that a line break was lost. Fewer extra
        // characters are ignored.
        const bool lacksLineEnd = line.size() >= 2 * lineLength;
        if (lacksLineEnd ||
            std::any_of(nibbles.begin(), nibbles.end(), [](char c) { return c < '0' || c > '?'; }))
            refuse(QString("line %1 is garbled.").arg(number));
        lines.push_back({nibbles, number, position});
    }
    return lines;
}

std::vector<Slot<R410CardRecord>> R410Slots::cards() const {
    std::vector<Slot<R410CardRecord>> cards;
    for (const auto &[line, number, position] : lines(CardsInBank / cardsInLine))
        for (int i = 0; i < cardsInLine; ++i) {
            const Nibbles slot{line.mid(i * cardLength, cardLength)};
            cards.push_back({ParseCardRecord(slot, (number - 1) * cardsInLine + i), number, position});
        }
    return cards;
}

std::vector<Slot<R410AccountRecord>> R410Slots::accounts() const {
    const auto all = lines(INT_MAX);
    if (all.size() % linesOfAccount != 0) refuse("its last account is cut short.");
    std::vector<Slot<R410AccountRecord>> accounts;
    Nibbles slot;
    for (const auto &[line, number, position] : all) {
        slot.characters += line;
        if (slot.characters.size() < linesOfAccount * lineLength) continue;
        const int index = int(std::nearbyint(double(number) / linesOfAccount - 1));
        if (slot.at(1) != 0 && index >= AccountsInBank) refuse("it has more accounts than a bank.");
        accounts.push_back({ParseAccountRecord(slot, index), number, position});
        slot = {};
    }
    return accounts;
}

std::vector<Slot<R410SiteRecord>> R410Slots::sites() const {
    const int count = int(content.size() / siteLength);
    const QByteArray rest = content.mid(count * siteLength);
    if (!rest.isEmpty() && !rest.startsWith(endOfFileMark)) refuse("its last site is cut short.");
    std::vector<Slot<R410SiteRecord>> sites;
    for (int i = 0; i < count; ++i)
        sites.push_back(
            {ParseSiteRecord(content.mid(i * siteLength, siteLength), i + 1), 0, (i + 1) * siteLength});
    return sites;
}

}  // namespace converter
