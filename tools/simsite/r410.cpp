/*
 * Plays a controller whose card and account memory is one flat text each, with a fixed slot per
 * number. store() writes the setup into the slots, and cards() and accounts() decode them again
 * whenever they are asked. cardMemory() and restoreCards() copy raw stretches of the same text, so
 * a restored bank takes effect without further steps. Slot lengths must therefore stay exact.
 */
#include "controller.h"

namespace simsite {

namespace {
// A line holds four cards or a quarter of an account, so a bank of cards makes 16'000 / 64 = 250
// lines.
constexpr int lineLength = 64, cardLength = 16, accountLength = 256;
constexpr int cardsInBank = 1000, accountsInBank = 64, accountCount = 251;
// Each text has 72 characters of memory, so 36 of its own; the third ends at 256, the end of the
// slot.
constexpr int textLength = 72, textPositions[] = {40, 112, 184};  // of an account's name and address

// The menu is only text to the caller; the table below it decides what an answer does, so the two
// have to be changed together.
const Controller::Words words = {
    "R410",
    {"PASSWORD?"},
    "1 TRANSACTIONS   2 CLEAR         3 SAVE SYSTEM   4 LOAD SYSTEM\r\n"
    "5 SAVE BANK      6 LOAD BANK     7 PUT RECORD    8 FINISH LOAD\r\n"
    "9 CONFIRM        0 LOG OFF\r\n",
    "OPTION>",
    {{"0", Controller::LogOff},
     {"1", Controller::Transactions},
     {"2", Controller::Clear},
     {"3", Controller::SystemBackup},
     {"4", Controller::SystemRestore},
     {"5", Controller::CardBackup},
     {"6", Controller::CardRestore},
     {"7", Controller::Put},
     {"8", Controller::Finish},
     {"9", Controller::Confirm}},
};

/// The memory holds four bits in each character.
char nibble(int value) {
    // 0 to 9 give digits and 10 to 15 the characters from ':' to '?'.
    return char('0' + (value & 15));
}
int valueOf(char nibble) {
    return nibble - '0';
}
QByteArray encoded(const QByteArray &bytes) {
    QByteArray nibbles;
    // The high half comes first: 'J', 4A in hex, becomes "4:". Going through uchar keeps the shift
    // free of sign bits.
    for (const uchar byte : bytes) nibbles.append(nibble(byte >> 4)).append(nibble(byte));
    return nibbles;
}
QByteArray decoded(const QByteArray &nibbles) {
    QByteArray bytes;
    // An odd character at the end is left out.
    for (qsizetype i = 0; i + 1 < nibbles.size(); i += 2)
        bytes += char(valueOf(nibbles[i]) * 16 + valueOf(nibbles[i + 1]));
    return bytes;
}

// In a card's slot, character 0 holds the type plus one, times four, plus 1 if valid; 1 tells
// whether to ask for the odometer; 2 and 3 hold the quantity and product restrictions; 10 to 13
// the PIN; 14 and 15 the account. A valid single card with PIN 1234 on account 1, without
// restrictions, is "5800000000123401".
class R410 : public Controller {
public:
    explicit R410(Forecourt &forecourt) : Controller(forecourt, words) {
        for (const Card &card : forecourt.setup.cards) store(card);
        for (const Account &account : forecourt.setup.accounts) store(account);
    }

    std::vector<Card> cards() const override {
        std::vector<Card> cards;
        for (int number = 0; number < 10 * cardsInBank; ++number) {
            // The position in memory is the card's number. An empty slot has type bits of 0, which
            // is why types are stored plus one.
            const int kind = valueOf(m_cards[number * cardLength]);
            if (kind >> 2 == 0) continue;
            // A PIN of "0000" stands for none.
            const QByteArray slot = m_cards.mid(number * cardLength, cardLength), pin = slot.mid(10, 4);
            cards.push_back({.number = padded(number, 4),
                             .type = Card::Type((kind >> 2) - 1),
                             .account = uchar(decoded(slot.right(2)).front()),
                             .pin = pin == "0000" ? QString() : QString(pin),
                             .valid = (kind & 3) == 1,
                             .productRestriction = valueOf(slot[3]),
                             .quantityRestriction = valueOf(slot[2])});
        }
        return cards;
    }

    std::vector<Account> accounts() const override {
        std::vector<Account> accounts;
        for (int number = 0; number < accountCount; ++number) {
            const QByteArray slot = m_accounts.mid(number * accountLength, accountLength);
            const auto text = [&](int index) {
                // The padding decodes to zero bytes, and constData() makes the text end at the
                // first of them.
                return QString::fromLatin1(decoded(slot.mid(textPositions[index], textLength)).constData());
            };
            // 4 marks a valid account, 8 an invalid one and 0 an empty slot.
            if (slot[0] != '0')
                accounts.push_back({number, text(0), text(1), text(2), valueOf(slot[0]) >> 2 == 1});
        }
        return accounts;
    }

private:
    void store(const Card &card) {
        const int number = card.number.toInt();
        // Only 1 to 9999 are stored; a number that isn't numeric reads as 0 and is passed over.
        if (number <= 0 || number >= 10 * cardsInBank) return;
        constexpr int asksOdometer = 8;
        QByteArray slot;
        for (const int value :
             {(card.type + 1) << 2 | int(card.valid), card.type == Card::Driver ? 0 : asksOdometer,
              card.quantityRestriction, card.productRestriction})
            slot += nibble(value);
        slot += "000000" + padded(card.pin.toInt(), 4) + encoded(QByteArray(1, char(card.account)));
        // Replaces as many characters as it removes; a slot of another length would shift all the
        // cards behind it.
        m_cards.replace(number * cardLength, cardLength, slot);
    }

    void store(const Account &account) {
        if (account.number < 0 || account.number >= accountCount) return;
        QByteArray slot = QByteArray(1, nibble(account.valid ? 4 : 8)).leftJustified(textPositions[0], '0');
        // Fills short texts and cuts those over 36 characters, so that the next one starts at its
        // position.
        for (const QString &text : {account.name, account.address1, account.address2})
            slot += encoded(text.toLatin1()).leftJustified(textLength, '0', true);
        m_accounts.replace(account.number * accountLength, accountLength, slot);
    }

    QByteArray record(const Fuelling &f) const override {
        const auto card = [](const QString &number) {
            // Question marks fill the place of a card that wasn't used, as they do for an odometer
            // of 0, so later fields keep their positions.
            return number.isEmpty() ? "????" : padded(number.toInt(), 4);
        };
        // A price of five digits takes the longer form, which makes the record six characters
        // longer.
        const QByteArray price =
            f.price > 9999 ? padded(f.price, 5) + QByteArray(11, '0') : padded(f.price, 4) + "000000";
        return f.moment.toString("yyMMddHHmm").toLatin1() + padded(f.number, 4) + '0' + padded(f.account, 3) +
               card(f.card1) + card(f.card2) + (f.odometer ? padded(f.odometer, 6) : "??????") +
               "??????????" + padded(f.pump, 2) + padded(f.product, 2) + padded(f.quantity, 8) + price +
               padded(f.siteId, 2);
    }

    /// Where "C0" to "C9" and "A0" to "A3" lie; any other bank is empty.
    struct Bank {
        // A pointer to member lets the same Bank serve reading from a const controller and writing
        // in restoreCards().
        QByteArray R410::*memory;
        qsizetype start, size;
    };
    Bank bankOf(const QByteArray &name) const {
        const auto memory = name.startsWith('A') ? &R410::m_accounts : &R410::m_cards;
        const qsizetype size =
            name.startsWith('A') ? accountsInBank * accountLength : cardsInBank * cardLength;
        const qsizetype start = name.mid(1).toUShort() * size;
        // The clamp shortens the last account bank: "A3" starts at 49'152 of 64'256 and has 15'104
        // characters, or 59 accounts. "A4" would start behind the end and gets size 0.
        return {memory, start,
                name.size() == 2 ? std::clamp<qsizetype>((this->*memory).size() - start, 0, size) : 0};
    }

    QByteArrayList cardMemory(const QByteArray &name) const override {
        const Bank bank = bankOf(name);
        QByteArrayList lines;
        for (qsizetype at = 0; at < bank.size; at += lineLength)
            lines += (this->*bank.memory).mid(bank.start + at, lineLength);
        return lines;
    }

    bool restoreCards(const QByteArray &name, const QByteArrayList &records) override {
        const Bank bank = bankOf(name);
        // Anything beyond the bank is cut off, and fewer records overwrite only its front. Nothing
        // is left for an unknown bank, which is then refused.
        const QByteArray content = records.join().left(bank.size);
        if (content.isEmpty()) return false;
        (this->*bank.memory).replace(bank.start, content.size(), content);
        return true;
    }

    // All '0' reads as empty slots.
    QByteArray m_cards = QByteArray(10 * cardsInBank * cardLength, '0');
    QByteArray m_accounts = QByteArray(accountCount * accountLength, '0');
};
}  // namespace

std::unique_ptr<Controller> makeR410(Forecourt &forecourt) {
    return std::make_unique<R410>(forecourt);
}

}  // namespace simsite
