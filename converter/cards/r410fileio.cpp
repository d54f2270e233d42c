#include "r410fileio.h"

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

    int at(int position) const { return characters[position - 1] - '0'; }
    int byteAt(int position) const { return at(position) * 16 + at(position + 1); }
    QString textAt(int position) const {
        constexpr int longest = 36;
        QByteArray text;
        for (; text.size() < longest && byteAt(position) != 0; position += 2) text += char(byteAt(position));
        return fromAnsi(text).trimmed();
    }
};

R410CardRecord ParseCardRecord(const Nibbles &slot, int index) {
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
            .NumInvalPins = slot.at(9),
            .PinDigits = QString::fromLatin1(slot.characters.mid(10, 4)),
            .AcctIndex = slot.byteAt(15)};
}

R410AccountRecord ParseAccountRecord(const Nibbles &slot, int index) {
    return {.AcctIndex = index,
            .Status = slot.at(1) >> 2 == 1 ? 0 : 1,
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

clsR410FileIO::clsR410FileIO(const QString &fileName, const QByteArray &content)
    : m_fileName(fileName), m_content(content) {}

void clsR410FileIO::refuse(const QString &why) const {
    throw Error(InvalidFileFormat, "The file " + m_fileName + " is damaged: " + why);
}

std::vector<clsR410FileIO::Line> clsR410FileIO::lines(int lastNumber) const {
    std::vector<Line> lines;
    int number = 0;
    for (const QByteArray &untrimmed : m_content.split('\n')) {
        const QByteArray line = untrimmed.trimmed(), nibbles = line.left(lineLength);
        if (++number > lastNumber || line == QByteArray(1, endOfFileMark)) break;
        if (line.isEmpty()) continue;
        if (line.size() < lineLength) refuse(QString("line %1 is cut short.").arg(number));
        const bool lacksLineEnd = line.size() >= 2 * lineLength;
        if (lacksLineEnd ||
            std::any_of(nibbles.begin(), nibbles.end(), [](char c) { return c < '0' || c > '?'; }))
            refuse(QString("line %1 is garbled.").arg(number));
        lines.push_back({number, nibbles});
    }
    return lines;
}

std::vector<R410CardRecord> clsR410FileIO::cards() const {
    std::vector<R410CardRecord> cards;
    for (const Line &line : lines(CardsInBank / cardsInLine))
        for (int i = 0; i < cardsInLine; ++i)
            if (const Nibbles slot{line.nibbles.mid(i * cardLength, cardLength)}; slot.at(1) >> 2 != 0)
                cards.push_back(ParseCardRecord(slot, (line.number - 1) * cardsInLine + i));
    return cards;
}

std::vector<R410AccountRecord> clsR410FileIO::accounts() const {
    const std::vector<Line> all = lines(INT_MAX);
    if (all.size() % linesOfAccount != 0) refuse("its last account is cut short.");
    std::vector<R410AccountRecord> accounts;
    Nibbles slot;
    for (const Line &line : all) {
        slot.characters += line.nibbles;
        if (slot.characters.size() < linesOfAccount * lineLength) continue;
        const int index = int(std::nearbyint(double(line.number) / linesOfAccount - 1));
        if (slot.at(1) != 0 && index >= AccountsInBank) refuse("it has more accounts than a bank.");
        if (slot.at(1) != 0) accounts.push_back(ParseAccountRecord(slot, index));
        slot = {};
    }
    return accounts;
}

std::vector<R410SiteRecord> clsR410FileIO::sites() const {
    const int count = int(m_content.size() / siteLength);
    const QByteArray rest = m_content.mid(count * siteLength);
    if (!rest.isEmpty() && !rest.startsWith(endOfFileMark)) refuse("its last site is cut short.");
    std::vector<R410SiteRecord> sites;
    for (int i = 0; i < count; ++i) {
        const R410SiteRecord site = ParseSiteRecord(m_content.mid(i * siteLength, siteLength), i + 1);
        if (!site.Phone.startsWith('u')) sites.push_back(site);  // "undefined"
    }
    return sites;
}

}  // namespace converter
