/*
 * Plays a controller that is called over a line: it asks for the passwords, then reads commands
 * and answers them until the line ends the call. Listings go out as numbered, sealed records.
 * Confirmations, restores and card updates come in as sealed frames, which are checked before they
 * have any effect. The forecourt is shared, so its lock is taken while data is read or changed,
 * but not while a listing is being sent. A restore is gathered record by record and takes effect
 * with Finish.
 */
#include "controller.h"

#include "gauge.h"

namespace simsite {

namespace {
// The seal is '*' and the CRC-16 as four upper-case hex digits, five characters in all: a checksum
// of 2F hex gives "*002F". obey relies on that length.
QByteArray sealed(const QByteArray &text) {
    return text + '*' + QByteArray::number(qChecksum(text), 16).toUpper().rightJustified(4, '0');
}
}  // namespace

void Controller::answer(Line &line) {
    logOn(line);
    // Lives as long as this call, so a restore that is broken off with the line leaves nothing
    // behind.
    std::optional<Restore> restore;
    // There is no way out of this loop but an exception from the line.
    while (true) {
        const QByteArray entry = line.readLine();
        const QByteArray word = entry.left(entry.indexOf(' ') < 0 ? entry.size() : entry.indexOf(' '));
        const auto command = m_words.commands.find(word.toUpper());
        if (command == m_words.commands.end()) {
            line.write(entry.isEmpty() ? "\r\n" : "WHAT?\r\n" + m_words.menu);
        } else if (command->second == LogOff) {
            // A half-finished restore must not pass to the next logon. logOn writes the prompt
            // itself, so continue skips the one below.
            restore.reset();
            line.write("OK\r\n");
            logOn(line);
            continue;
        } else {
            obey(line, command->second, entry.mid(word.size() + 1), restore);
        }
        line.write(m_words.prompt);
    }
}

/// Asleep until a CR comes; ends with the prompt for commands.
void Controller::logOn(Line &line) {
    line.readLine();
    for (qsizetype i = 0; i < m_words.passwordPrompts.size(); ++i) {
        const QByteArray password = m_forecourt.setup.passwords.value(i).toLatin1();
        // The first round has an empty entry and shows the prompt; a wrong one shows it again with
        // WRONG. A password that is empty or not set up is not asked for.
        for (QByteArray entry; entry != password; entry = line.readLine())
            line.write((entry.isEmpty() ? "\r\n" : "WRONG\r\n") + m_words.passwordPrompts[i]);
    }
    line.write("\r\n" + m_words.prompt);
}

void Controller::obey(Line &line, Command command, const QByteArray &argument,
                      std::optional<Restore> &restore) {
    switch (command) {
        case Transactions:
        case SystemBackup:
        case CardBackup:
        case CardFields: {
            // The first word is the bank and the last one the record to start from: "B 12" is bank
            // B from record 12. A single word serves as both, and one that is no number starts at
            // record 1.
            const QByteArrayList words = argument.split(' ');
            return send(line, list(command, words.first()), std::max(1, words.last().toInt()));
        }
        case SystemRestore:
        case CardRestore:
            // A restore that was under way is dropped, with its records.
            restore = Restore{command, argument, {}};
            return line.write("OK\r\n");
        case Passthrough:
            line.write("OK\r\n");
            answerAsGauge(m_forecourt, line, true);
            return line.write("\r\n");
        default:
            // A frame such as "3:ABC*1F2E" has the number 3, the record ABC and the seal. The
            // number is read before the seal is checked, because withFaults needs it.
            const qsizetype colon = argument.indexOf(':');
            const int number = argument.left(colon).toInt();
            const bool counts = number > 0 && (command == Put || command == UpdateCard);
            const QByteArray frame =
                counts ? m_forecourt.withFaults(line, number, argument, false) : argument;
            const QByteArray text = frame.left(frame.size() - 5);
            // The text is sealed anew and compared. AGAIN asks for the same frame once more,
            // whereas REFUSED below means that it came intact but was not accepted.
            if (colon < 0 || sealed(text) != frame) return line.write("AGAIN\r\n");
            if (command == Clear && keepsTransactions()) return line.write("NETWORK\r\n");
            line.write(take(command, number, text.mid(colon + 1), restore) ? "OK\r\n" : "REFUSED\r\n");
    }
}

bool Controller::keepsTransactions() const {
    const auto lock = m_forecourt.lock();
    return m_forecourt.faults.networkPending;
}

QByteArrayList Controller::list(Command command, const QByteArray &bank) const {
    // The records are copied under the lock and sent after it is released, so a slow line does not
    // hold up the forecourt. The models' record and cardMemory run with the lock held.
    const auto lock = m_forecourt.lock();
    if (command == SystemBackup) return systemMemory();
    if (command == CardBackup) return cardMemory(bank);
    if (command == CardFields) return {m_forecourt.setup.cardFields};
    QByteArrayList records = transactionsHeader();
    // What has been confirmed is left out, so an unconfirmed fuelling is listed again at the next
    // poll.
    for (size_t i = m_forecourt.confirmed; i < m_forecourt.fuellings.size(); ++i)
        records += record(m_forecourt.fuellings[i]);
    return records;
}

// Starting late does not renumber: with 10 records and first 8, records 8 to 10 go out, and END
// still says 10. A start beyond the end sends just END. After an escape there is no END.
void Controller::send(Line &line, const QByteArrayList &records, int first) {
    for (int number = first; number <= records.size(); ++number) {
        if (line.escaped()) return;
        const QByteArray frame = sealed(QByteArray::number(number) + ':' + records[number - 1]) + "\r\n";
        line.write(m_forecourt.withFaults(line, number, frame, true));
    }
    line.write(sealed("END " + QByteArray::number(records.size())) + "\r\n");
}

bool Controller::take(Command command, int number, const QByteArray &record,
                      std::optional<Restore> &restore) {
    const auto lock = m_forecourt.lock();
    if (command == Confirm || command == Clear) return confirmUpTo(record, command == Clear);
    if (command == UpdateCard) return updateCard(record);
    if (!restore) return false;
    QByteArrayList &records = restore->records;
    // Finish carries the count of records, so a restore with a lost record is refused.
    if (command == Finish)
        return number == records.size() &&
               (restore->kind == SystemRestore ? restoreSystem(records)
                                               : restoreCards(restore->bank, records));
    // With 4 records held, number 5 is added. A second number 5 is accepted without being added,
    // for a caller who missed the OK, and number 7 is refused.
    if (number == records.size() + 1) records += record;
    return number == records.size();  // also the last one once more
}

bool Controller::confirmUpTo(const QByteArray &last, bool erase) {
    // Searched from the newest back, by the text of the record. A match at index 6 confirms 7
    // fuellings. An older record does not lower the marks, because of std::max.
    for (qsizetype count = m_forecourt.fuellings.size(); count > 0; --count) {
        if (record(m_forecourt.fuellings[count - 1]) != last) continue;
        m_forecourt.confirmed = std::max(m_forecourt.confirmed, count);
        if (erase) m_forecourt.erased = std::max(m_forecourt.erased, count);
        return true;
    }
    return false;
}

QByteArrayList Controller::systemMemory() const {
    QByteArrayList records = {"SYSTEM/" + m_words.model + '/'};
    for (const Pump &pump : m_forecourt.setup.pumps)
        records += "PUMP/" + padded(pump.number, 2) + '/' + padded(pump.tank, 2) + '/';
    for (const auto &[product, price] : m_forecourt.setup.prices)
        records += "PRICE/" + padded(product, 2) + '/' + padded(price, 5) + '/';
    return records << "//";
}

bool Controller::restoreSystem(const QByteArrayList &records) {
    // Checked before anything is cleared, so the memory of another model leaves the setup as it
    // was.
    if (records.value(0) != systemMemory().first()) return false;
    Setup &setup = m_forecourt.setup;
    setup.pumps.clear();
    setup.prices.clear();
    for (const QByteArray &record : records) {
        const QByteArrayList fields = record.split('/');
        // "PUMP/02/03/" is pump 2 on tank 3. A missing field counts as 0, and records of other
        // kinds, such as the first and the last, are passed over.
        const int number = fields.value(1).toInt(), value = fields.value(2).toInt();
        if (fields.first() == "PUMP") setup.pumps.push_back({number, value});
        if (fields.first() == "PRICE") setup.prices[number] = value;
    }
    return true;
}

}  // namespace simsite
