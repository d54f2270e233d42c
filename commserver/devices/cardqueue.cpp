/*
 * Turns a card update file into a queue of records for the controller, and afterwards writes back
 * what was not confirmed. The constructor reads and checks the whole file, then lines up record
 * indices for a first round and the retries. The caller takes a record with next(), reports
 * success with confirm(), which relies on the m_current that next() set, and finishes with
 * writeBack().
 */
#include "cardqueue.h"

#include "datafiles.h"
#include "domain/protocol.h"
#include "platform/system/error.h"
#include "platform/system/wholefile.h"

namespace commserver {

namespace {
const QByteArray sendingOrder = "DAC";
constexpr char flagsField = 'b', pinField = 'i';
}  // namespace

QByteArray CardRecord::forController(QByteArray letters) const {
    QByteArray text(1, letter());
    // A 't' asks for two fields, '1' and '2'. A letter without a piece in this line gives an empty
    // field, whose '/' still keeps the others in place.
    for (const char field : letters.replace("t", "12")) {
        const qsizetype piece = CardUpdateFields.indexOf(field);
        text += field == flagsField && letter() == 'D' ? "11111111" : m_pieces.value(piece);
        text += '/';
    }
    return text;
}

/// In a malformed line the PIN could be anywhere.
QString CardRecord::forLog() const {
    QByteArrayList pieces = m_pieces;
    for (qsizetype i = 0; i < pieces.size(); ++i)
        if (i == CardUpdateFields.indexOf(pinField) || (i > 0 && pieces.size() <= CardUpdateFields.size()))
            pieces[i].fill('*');
    return fromAnsi(letter() + pieces.join('/'));
}

clsCardQueue::clsCardQueue(const QString &path, Logs &logs, int retries) : m_path(path), m_logs(logs) {
    failingAs(ERR_FILE_OPEN, [&] {
        const CardUpdateLock lock(regularPath(path));
        m_content = readWholeFile(path);
    });
    for (const QByteArray &line : linesOf(m_content)) {
        const CardRecord &record = m_records.emplace_back(line);
        if (sendingOrder.contains(record.letter())) continue;
        logs.error.WriteLog("error with this card update record >" + record.forLog() + '<');
        throw Error(ERR_FILE_INVALID, "Bad card update type: " + fromAnsi(line.left(1)));
    }
    if (m_records.empty()) throw Error(ERR_FILE_EMPTY, "File " + path + " is empty");

    // With 1 retry, a file of A, D and C queues the indices 1, 0, 2, 1, 0, 2; next() passes over
    // what has been confirmed by then.
    for (int round = 0; round <= retries; ++round)
        for (const char letter : sendingOrder)
            for (int i = 0; i < int(m_records.size()); ++i)
                if (m_records[i].letter() == letter) m_waiting.push_back(i);
}

const CardRecord *clsCardQueue::next() {
    while (!m_waiting.empty()) {
        m_current = m_waiting.front();
        m_waiting.pop_front();
        if (!isDone(m_current)) return &m_records[m_current];
    }
    return nullptr;
}

void clsCardQueue::confirm() {
    // The index can only rise, as next() gives out no record at or below it. Confirming record 4
    // of a card also settles its record 2, while a record 6 stays due.
    m_confirmed[subjectOf(m_records[m_current].line())] = m_current;
}

int clsCardQueue::writeBack() {
    QByteArrayList unsent;
    for (int i = 0; i < int(m_records.size()); ++i) {
        if (isDone(i)) continue;
        if (unsent.isEmpty())
            m_logs.error.WriteLog("These cards were never sent and are being written back to the CU file: ");
        m_logs.error.WriteLog(m_records[i].forLog());
        unsent += m_records[i].line();
    }
    failingAs(ERR_FILE_WRITE, [&] {
        const CardUpdateLock lock(m_path);
        // A file that is gone reads as empty, doesn't match and isn't made again.
        const QByteArray content = fileExists(m_path) ? readWholeFile(m_path) : QByteArray();
        // Lines are taken out only if the file still begins with what was read; it may have been rebuilt.
        if (content.startsWith(m_content))
            replaceWholeFile(m_path, contentOf(unsent) + content.mid(m_content.size()));
    });
    return int(unsent.size());
}

}  // namespace commserver
