/*
 * Holds the line-by-line conversation with a controller: finding its prompt, giving commands,
 * reading lists and delivering records. A command goes out through begin(), which drops old input,
 * and the answer is read with next(), which cuts lines from m_pending. answerTo() and
 * receiveRest() read on to the ready prompt, so that the next command starts on a quiet line.
 * Records carry a checksum in both directions, and damaged ones are asked for or sent again within
 * the device's retries.
 */
#include "controllerline.h"

#include "commserver/core/prompts.h"
#include "domain/protocol.h"
#include "platform/system/error.h"

#include <algorithm>

namespace commserver {

namespace {
constexpr char escape[] = "\x1b";
constexpr int shortestQuiet = 100, longestQuiet = 6400;
constexpr qsizetype longestLine = 4096;
constexpr int longestList = 1'000'000;
constexpr int sealLength = 5;

QByteArray sealed(const QByteArray &text) {
    // A checksum of 0x1A2 is written as *01A2: the star and four digits make up sealLength.
    return text + '*' + QByteArray::number(qChecksum(text), 16).toUpper().rightJustified(4, '0');
}

QByteArray unsealed(const QByteArray &line) {  // empty where it is damaged
    const QByteArray text = line.left(line.size() - sealLength);
    return sealed(text) == line ? text : QByteArray();
}
}  // namespace

/// Each try listens twice as long as the one before, so that late answers to earlier CRs end within it.
QByteArray ControllerLine::findPrompt(int patience) {
    const QDeadlineTimer end(patience);
    int strangeAnswers = 0;
    for (int quiet = shortestQuiet;; quiet = std::min(2 * quiet, longestQuiet)) {
        const QByteArray prompt = askForPrompt(quiet);
        if (isPrompt(prompt)) return prompt;
        if (prompt == "\a") throw Error(ERR_CONTROLLER_MEMORY, "The controller reports a memory error");
        // With 1 retry, the third strange answer gives up. Silence isn't counted; it ends when
        // patience runs out.
        if (!prompt.isEmpty() && ++strangeAnswers > m_device.Retries() + 1)
            throw Error(ERR_LOGON, "What answers is no " + m_words.model);
        if (end.hasExpired()) throw Error(ERR_CONNECTION, "No prompt from the controller");
    }
}

/// On a direct line the list of a call that broke off may stream on for minutes. ESC goes only to a device
/// that has shown itself by a good record.
QByteArray ControllerLine::askForPrompt(int quiet) {
    try {
        return GetPromptWithCR(m_link, 1, quiet);
    } catch (const Error &error) {
        if (error.number() != ERR_UNKNOWN_ANSWER) throw;
        next();  // the rest of a line
        // If the next line is no sealed record, the unknown answer is passed on and no ESC is
        // sent.
        if (unsealed(next()).isEmpty()) throw;
    }
    stopList();
    return GetPromptWithCR(m_link, 1, quiet);
}

QByteArray ControllerLine::enter(const QByteArray &text) {
    m_link.Delay(m_device.Delay());
    begin(text);
    // Returns the prompt that comes, ready or password, for the caller to judge; answerTo() would
    // throw at a password prompt.
    return skipToPrompt(next());
}

void ControllerLine::order(const QByteArray &command, bool promptFollows) {
    if (!promptFollows) begin(command);
    if ((promptFollows ? answerTo(command) : next()) != m_words.ok)
        throw Error(ERR_UNKNOWN_ANSWER, "The controller did not take the command " + command);
}

/// The records come without being acknowledged. At a damaged one the list is stopped, and asked for again
/// from the last good one: where another record has that number by now, the list has moved and is read anew.
void ControllerLine::receiveList(const QByteArray &command, const Take &take) {
    ListPosition position;
    int furthest = 0;
    for (int failures = 0; failures <= m_device.Retries();) {
        const ListEnd end = receiveRest(command, position, take);
        if (end == ListEnd::Complete) return;
        // Progress earns new tries. With 1 retry, damage after record 7 makes failures 1, and
        // damage again before record 8 makes it 2 and gives up.
        if (position.count > furthest) failures = 0;
        furthest = std::max(furthest, position.count);
        if (end == ListEnd::Damaged) ++failures;
        // After a reset the numbers given to take() start at 1 again, so it must cope with records
        // it has had before.
        if (end == ListEnd::Moved || position.count == 1) position = {};
    }
    throw Error(ERR_RECORD_CRC, QStringLiteral("Record %1 did not come whole").arg(furthest + 1));
}

ControllerLine::ListEnd ControllerLine::receiveRest(const QByteArray &command, ListPosition &position,
                                                    const Take &take) {
    begin(command + ' ' + QByteArray::number(std::max(1, position.count)));
    QByteArray said;
    const auto leave = [&](ListEnd end) {
        if (end != ListEnd::Complete) stopList();
        // Reads the rest up to the prompt, so that it can't reach into the answer to the next
        // command.
        expectReady(skipToPrompt(said));
        return end;
    };
    try {
        said = next();
        // After 7 records the list is asked for from 7, and that line must equal lastLine before
        // record 8 is taken.
        if (position.count > 0) {
            if (unsealed(said).isEmpty()) return leave(ListEnd::Damaged);
            if (said != position.lastLine) return leave(ListEnd::Moved);
            said = next();
        }
        for (; position.count < longestList; said = next()) {
            const QByteArray text = unsealed(said), number = QByteArray::number(position.count + 1) + ':';
            if (!text.startsWith(number)) break;
            take(++position.count, text.mid(number.size()));
            position.lastLine = said;
        }
    } catch (const Error &) {
        stopList();
        throw;
    }
    // The loop also ends at a gap or a damaged line, so the list is complete only if the end line
    // names the count received. An empty list is complete with 0.
    const bool complete = unsealed(said) == m_words.listEnd + ' ' + QByteArray::number(position.count);
    return leave(complete ? ListEnd::Complete : ListEnd::Damaged);
}

bool ControllerLine::sendRecord(const QByteArray &command, int number, const QByteArray &record) {
    for (int failures = 0; failures <= m_device.Retries(); ++failures) {
        const QByteArray answer = answerTo(command + ' ' + sealed(QByteArray::number(number) + ':' + record));
        // A refusal is a valid answer and isn't repeated. Other words count as a failure and bring
        // another try, but a timeout leaves as an Error at once.
        if (answer == m_words.ok || answer == m_words.refused) return answer == m_words.ok;
        if (answer == m_words.networkPending)
            throw Error(ERR_NETWORK_TRANSACTIONS,
                        "The controller keeps its transactions: some have yet to reach their card network");
        m_link.Delay(m_device.Delay());
    }
    throw Error(ERR_RECORD_RETRIES,
                QStringLiteral("Record %1 did not reach the controller whole").arg(number));
}

void ControllerLine::begin(const QByteArray &text) {
    m_link.CheckCancelled("Transmit");
    m_link.Flush();
    m_pending.clear();
    m_link.Transmit(text + '\r');
}

QByteArray ControllerLine::next() {
    const QDeadlineTimer end(m_device.Timeout());
    while (true) {
        m_link.CheckCancelled("ReceiveLine");
        const qsizetype lineEnd = m_pending.indexOf('\n');
        // A prompt has no line end, so it is known by being all that is pending. A piece over
        // longestLine is given out as it is, which keeps m_pending from growing on.
        if (lineEnd >= 0 || m_pending.size() > longestLine || isPrompt(m_pending)) {
            const QByteArray line = m_pending.left(lineEnd >= 0 ? lineEnd + 1 : m_pending.size());
            m_pending.remove(0, line.size());
            if (!line.trimmed().isEmpty()) return StripTrailingCR(line);
            continue;
        }
        const QByteArray more =
            end.hasExpired() ? QByteArray() : m_link.ReceiveSome(int(end.remainingTime()));
        if (more.isEmpty() && !m_link.isOpen()) throw Error(ERR_LINK_LOST, "The link to the site was lost");
        if (more.isEmpty()) throw Error(ERR_PORT_TIMEOUT, "The controller did not answer in time");
        m_pending += more;
    }
}

QByteArray ControllerLine::skipToPrompt(QByteArray said) {
    // next() allows the full time for each line, so this limit over the whole wait stops a device
    // that keeps talking.
    const QDeadlineTimer end(m_device.Timeout());
    for (; !isPrompt(said); said = next())
        if (end.hasExpired()) throw Error(ERR_UNKNOWN_ANSWER, "The controller does not come to a prompt");
    return said;
}

QByteArray ControllerLine::answerTo(const QByteArray &command) {
    begin(command);
    const QByteArray answer = next();
    expectReady(skipToPrompt(answer));
    return answer;
}

void ControllerLine::expectReady(const QByteArray &prompt) const {
    if (prompt != m_words.ready) throw Error(ERR_NOT_LOGGED_ON, "The controller has logged us off");
}

bool ControllerLine::isPrompt(const QByteArray &text) const {
    return text == m_words.ready ||
           std::any_of(m_words.passwords.begin(), m_words.passwords.end(),
                       [&](const auto &password) { return password.prompt == text; });
}

void ControllerLine::stopList() {
    // Goes around begin(), whose CheckCancelled() could keep the ESC from going out after a
    // cancel.
    if (m_link.isOpen()) m_link.Transmit(escape);
}

}  // namespace commserver
