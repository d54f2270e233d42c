/*
 * Plays a controller that keeps cards and accounts as text fields under letters, in two maps by
 * number. Setup, restored backups and single updates all enter through store(), where the flags in
 * 'b' choose the map; cards() and accounts() turn the text into values on demand. The setup's
 * cardFields sets the order of letters for backups and updates, while a restore takes the order
 * from the backup's own header.
 */
#include "controller.h"

#include <QMap>

namespace simsite {

namespace {
// The prompts are in the order of the passwords. As the menu is only text, a command has to stand
// both there and in the table.
const Controller::Words words = {
    "R7300",
    {"MODEM PW:", "USER PW:", "MAIN PW:"},
    "TRANS CONFIRM CLEAR SYSSAVE SYSLOAD CARDSAVE CARDLOAD PUT FINISH FIELDS CARD GAUGE BYE\r\n",
    "r>",
    {{"BYE", Controller::LogOff},
     {"TRANS", Controller::Transactions},
     {"CONFIRM", Controller::Confirm},
     {"CLEAR", Controller::Clear},
     {"SYSSAVE", Controller::SystemBackup},
     {"SYSLOAD", Controller::SystemRestore},
     {"CARDSAVE", Controller::CardBackup},
     {"CARDLOAD", Controller::CardRestore},
     {"PUT", Controller::Put},
     {"FINISH", Controller::Finish},
     {"FIELDS", Controller::CardFields},
     {"CARD", Controller::UpdateCard},
     {"GAUGE", Controller::Passthrough}},
};

/// A card or an account: its fields by their letters, those of "t" as 1 and 2.
using Entry = QMap<char, QByteArray>;
// store() starts from these values, so a field that a record leaves out still has its full width
// in a backup. Letters that aren't here, such as 'n', read as empty.
const Entry blankEntry = {{'c', "0000"},   {'d', "12312040"}, {'g', "000000"},  {'h', "000000"},
                          {'j', "000000"}, {'k', "00"},       {'l', "00"},      {'m', "00"},
                          {'q', "000000"}, {'r', "000000"},   {'s', "0"},       {'1', "00"},
                          {'2', "00"},     {'u', "0"},        {'v', "10111111"}};

// Pairs letters and pieces by position. Letters "at" become "a12", so "1001/01/02/" gives a =
// 1001, 1 = 01 and 2 = 02.
Entry entryOf(QByteArray letters, const QByteArray &record) {
    letters.replace("t", "12");
    const QByteArrayList pieces = record.split('/');
    Entry entry;
    // Each field ends with a slash, so the last piece is what follows the final one and isn't a
    // field. A short record fills only the first letters.
    for (qsizetype i = 0; i < std::min(letters.size(), pieces.size() - 1); ++i) entry[letters[i]] = pieces[i];
    return entry;
}

QByteArray nameOf(const QString &name) {
    // A slash inside a name would move all the fields after it.
    return name.left(9).toLatin1().replace('/', ' ');
}

// Of the eight flags in 'b', counted from 0, a '1' in 5 marks an account. In 6 it marks a driver's
// or vehicle's card, and 7 then tells the vehicle's from the driver's. The first is '1' for what
// isn't valid.
class R7300 : public Controller {
public:
    explicit R7300(Forecourt &forecourt) : Controller(forecourt, words) {
        for (const Account &account : forecourt.setup.accounts)
            store({{'a', padded(account.number, 4)},
                   {'b', account.valid ? "00000100" : "10000100"},
                   {'n', nameOf(account.name)}});
        // Indexed by Card::Type, so the order must follow that of the enumeration.
        constexpr const char *flags[] = {"0010001", "0000010", "0010011"};  // by type, after the first
        for (const Card &card : forecourt.setup.cards)
            store({{'a', card.number.toLatin1()},
                   {'b', QByteArray(card.valid ? "0" : "1") + flags[card.type]},
                   {'c', padded(card.account, 4)},
                   {'i', card.pin.toLatin1()},
                   {'j', padded(card.odometer, 6)},
                   {'l', padded(card.productRestriction, 2)},
                   {'m', padded(card.quantityRestriction, 2)},
                   {'n', nameOf(card.name)}});
    }

    std::vector<Card> cards() const override {
        std::vector<Card> cards;
        // The map sorts numbers as text, so "10" comes before "9".
        for (const Entry &entry : m_cards) {
            // Indexing up to 7 relies on store(), which accepts only eight flags.
            const QByteArray flags = entry['b'];
            // The values are given by position and have to follow the order of Card's members. A
            // card is valid only if both of its first two flags are '0'.
            cards.push_back({text(entry, 'a'),
                             flags[6] != '1'   ? Card::Single
                             : flags[7] == '1' ? Card::Vehicle
                                               : Card::Driver,
                             text(entry, 'n'), text(entry, 'c').toInt(), text(entry, 'i'),
                             text(entry, 'j').toInt(), flags.startsWith("00"), text(entry, 'l').toInt(),
                             text(entry, 'm').toInt()});
        }
        return cards;
    }

    std::vector<Account> accounts() const override {
        std::vector<Account> accounts;
        for (const Entry &entry : m_accounts)
            accounts.push_back(
                {text(entry, 'a').toInt(), text(entry, 'n'), {}, {}, entry['b'].startsWith('0')});
        return accounts;
    }

private:
    static QString text(const Entry &entry, char letter) {
        // On a const map a missing letter gives an empty value and inserts nothing.
        return QString::fromLatin1(entry[letter].trimmed());
    }

    bool store(const Entry &fields) {
        const QByteArray number = fields['a'].trimmed(), flags = fields['b'];
        // A record without a number or with other than eight flags is refused before either map
        // changes.
        if (number.isEmpty() || flags.size() != 8) return false;
        const bool isAccount = flags[5] == '1';
        // A card and an account may share a number, as each has its own map.
        Entry &entry = isAccount ? m_accounts[number] : m_cards[number];
        // The old entry is replaced, not merged: fields missing from the new record go back to
        // their blank values.
        entry = blankEntry;
        entry.insert(fields);
        return true;
    }

    QByteArray header() const { return "SIMSITE/" + padded(m_forecourt.setup.siteId, 3) + '/'; }

    QByteArrayList transactionsHeader() const override {
        return {header() + QDateTime::currentDateTime().toString("MMddyyyy/HHmm").toLatin1() +
                "/abcdefghikmnop"};
    }

    QByteArray record(const Fuelling &f) const override {
        // Fields are told apart by position alone, so a missing card or odometer stays as an empty
        // piece. The moment fills two fields through the slash in its format. The number is
        // written twice: 12'345 gives "12345" and "2345".
        return QByteArrayList{padded(f.number, 5),
                              "I",
                              nameOf(f.accountName),
                              nameOf(f.driverName),
                              nameOf(f.vehicleName),
                              f.moment.toString("MMddyyyy/HHmm").toLatin1(),
                              padded(f.number, 4),
                              f.card1.toLatin1(),
                              f.card2.toLatin1(),
                              padded(f.product, 2),
                              padded(f.pump, 2),
                              padded(f.quantity, 8),
                              padded(f.price, 5),
                              f.odometer ? padded(f.odometer, 6) : "",
                              "",
                              "0",
                              padded(f.account, 4),
                              "||||||||////"}
            .join('/');
    }

    // There are no banks here: whatever name is asked for, the answer is the whole memory.
    QByteArrayList cardMemory(const QByteArray &) const override {
        QByteArray letters = m_forecourt.setup.cardFields;
        // The header shows "tu" as "tu-", which restoreCards() turns back. The copy leaves the
        // letters themselves as they are for the entries below.
        QByteArrayList records = {header() + QByteArray(letters).replace("tu", "tu-") + '/'};
        letters.replace("t", "12");
        for (const auto *memory : {&m_accounts, &m_cards})
            for (const Entry &entry : *memory) {
                records += QByteArray();
                // The slash after the last field too is what entryOf() counts on.
                for (const char letter : letters) records.last() += entry[letter] + '/';
            }
        return records << "//";
    }

    bool restoreCards(const QByteArray &, const QByteArrayList &records) override {
        // A restore replaces everything, so entries that the backup doesn't hold are gone
        // afterwards.
        m_cards.clear();
        m_accounts.clear();
        QByteArray letters;
        for (const QByteArray &record : records) {
            // "//" ends a set, and the next record is then read as a header again. Its letters are
            // the last piece but one, since a slash follows them: "SIMSITE/001/abc/" gives "abc".
            // Records that store() refuses are skipped.
            if (record == "//")
                letters.clear();
            else if (const QByteArrayList pieces = record.split('/'); letters.isEmpty())
                letters = pieces.value(pieces.size() - 2).replace("tu-", "tu");
            else
                store(entryOf(letters, record));
        }
        return true;
    }

    bool updateCard(const QByteArray &record) override {
        // The first character says what to do and isn't part of the fields, which come in the
        // order of cardFields.
        const Entry entry = entryOf(m_forecourt.setup.cardFields, record.mid(1));
        const QByteArray number = entry['a'].trimmed();
        // Checked before anything is stored or removed, so a refused card stays as it was.
        if (m_forecourt.faults.refusedCards.contains(QString::fromLatin1(number))) return false;
        // Whatever isn't a deletion is stored, whether the number is new or known.
        if (!record.startsWith('D')) return store(entry);
        // An account is removed only when no card has that number.
        if (!m_cards.remove(number)) m_accounts.remove(number);
        return entry['b'] == "11111111";
    }

    // Both keyed by the number without surrounding spaces, as store() and updateCard() trim it.
    QMap<QByteArray, Entry> m_cards, m_accounts;
};
}  // namespace

std::unique_ptr<Controller> makeR7300(Forecourt &forecourt) {
    return std::make_unique<R7300>(forecourt);
}

}  // namespace simsite
