/*
 * Gives the common dialogue the words and record formats of this family, and adds card updates and
 * the port to the gauge. SiteController runs each operation and calls the overrides here for what
 * differs. A card backup has to pass isCardBackup on its way into a file and again before it goes
 * back to a controller.
 */
#include "r7300.h"

#include "cardqueue.h"
#include "datafiles.h"
#include "domain/exchangefiles.h"
#include "platform/system/error.h"
#include "platform/system/files.h"

namespace commserver {

namespace {
// logOn goes through the passwords once and from the front, so they must stand in the order in
// which the prompts can follow each other.
const Vocabulary words = {
    .model = "R7300",
    .passwords = {{"MODEM PW:", &ConnectRequest::LoginName, ERR_MODEM_PASSWORD},
                  {"USER PW:", &ConnectRequest::Password1, ERR_MAIN_PASSWORD},
                  {"MAIN PW:", &ConnectRequest::Password2, ERR_MAIN_PASSWORD}},
    .ready = "r>",
    .logOff = "BYE",
    .transactions = "TRANS",
    .confirm = "CONFIRM",
    .clear = "CLEAR",
    .systemBackup = "SYSSAVE",
    .systemRestore = "SYSLOAD",
    .cardBackup = "CARDSAVE",
    .cardRestore = "CARDLOAD",
    .put = "PUT",
    .finish = "FINISH",
    .cardFields = "FIELDS",
    .updateCard = "CARD",
    .passthrough = "GAUGE",
};
}  // namespace

clsR7300::clsR7300(DeviceHost &host) : SiteController(host, words) {}

int clsR7300::carryOut(const DeviceCommand &command) {
    switch (command.code) {
        case CMD_UPDATE_CARD:
        case CMD_SEND_CARD:
            return operate(command, [this](Operation &operation) { updateCards(operation); });
        case CMD_PASSTHRU_OPEN:
            awaitReady();
            // Doesn't wait for a prompt once the port is open.
            m_line.order(m_words.passthrough, false);
            return RSP_OK;
        case CMD_PASSTHRU_CLOSE:
            awaitReady();  // the CR that this sends closes the port
            return RSP_OK;
        default:
            return SiteController::carryOut(command);
    }
}

QByteArrayList clsR7300::captureLines(const QByteArrayList &list, const ConnectRequest &request) const {
    // The list is never empty here: poll stores nothing until a record has followed the header.
    if (!list.first().contains('/')) throw Error(ERR_NO_HEADER, "The transactions have no header");
    if (list.first().trimmed().endsWith('/')) throw Error(ERR_NO_FIELD_LETTERS, "The header names no fields");
    // Every poll adds one block to the file: the site number, the header with its records, and the
    // end mark.
    return QByteArrayList{toAnsi(request.SiteID.trimmed())} << list << ExchangeFile::BlockEnd;
}

void clsR7300::backUpCards(Operation &operation) {
    checkWritable(operation.path());
    const QByteArrayList records = receiveBackup(operation, m_words.cardBackup);
    // Checked before writing, so that a bad answer leaves an earlier backup in place.
    if (!isCardBackup(records)) throw Error(ERR_NO_HEADER, "What came is no card backup");
    writeBackup(operation.path(), records);
}

void clsR7300::restoreCards(Operation &operation) {
    const QByteArrayList records = readBackup(operation.path());
    if (!isCardBackup(records))
        throw Error(ERR_FILE_INVALID, operation.path() + " is no whole card backup of an R7300");
    sendBackup(operation, m_words.cardRestore, records);
}

/// Blocks of a header that names the fields, cards and accounts that have them all, and an end line.
bool clsR7300::isCardBackup(const QByteArrayList &records) {
    QByteArray letters;
    for (const QByteArray &record : records) {
        const QByteArrayList pieces = record.split('/');
        if (letters.isEmpty()) {
            // The letters are the last piece but one: "X/ab/" splits into "X", "ab" and "". A
            // header without a slash gives no letters and is refused.
            letters = pieces.value(pieces.size() - 2);
            if (!letters.contains('a') || !letters.contains('b')) return false;
        } else if (record.trimmed() == backupEnd) {
            // The next record has to be a header again.
            letters.clear();
        } else {
            // A field stands at the position of its letter. With the letters "ab", "17/123451/"
            // passes: it has three pieces, more than there are letters, and the sixth character of
            // the second is "1".
            const QByteArray kind = pieces.value(letters.indexOf('b')).trimmed().mid(5, 1);
            if (pieces.size() <= letters.size() || (kind != "0" && kind != "1")) return false;
        }
    }
    // Letters that are left over mean that the last block has no end line, as when a backup breaks
    // off.
    return !records.isEmpty() && letters.isEmpty();
}

/// A card that the controller refuses doesn't stop the others from being sent.
void clsR7300::updateCards(Operation &operation) {
    clsCardQueue queue(operation.path(), m_host.link().logs(), Retries());
    try {
        const QByteArray letters = cardFields();
        for (int number = 1; const CardRecord *record = queue.next(); ++number) {
            // A refused card stays unconfirmed in the queue, and the next one still gets a new
            // number.
            if (!m_line.sendRecord(m_words.updateCard, number, record->forController(letters))) continue;
            queue.confirm();
            operation.countRecord();
        }
    } catch (const Error &) {
        // The queue is written back on this way out too, so that what was confirmed before the
        // failure is not forgotten.
        queue.writeBack();
        throw;
    }
    // Refusals are reported only now, when every card has had its turn.
    if (const int refused = queue.writeBack())
        throw Error(ERR_RECORD_REFUSED,
                    QStringLiteral("The controller refused %1 card record(s)").arg(refused));
}

QByteArray clsR7300::cardFields() {
    QByteArray letters;
    // Where the list begins again, the later record replaces the earlier one.
    m_line.receiveList(m_words.cardFields, [&](int, const QByteArray &record) { letters = record; });
    if (letters.isEmpty()) throw Error(ERR_NO_FIELD_LETTERS, "The controller names no card fields");
    return letters;
}

}  // namespace commserver
