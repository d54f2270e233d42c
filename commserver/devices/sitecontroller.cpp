/*
 * Runs the session with a site controller and turns the outcome of each command into a reply.
 * DispatchCommand calls carryOut, which logs on or off itself and passes work on files to operate;
 * that makes sure of the ready prompt before the work begins. Only logOn sets m_loggedOn, and
 * awaitReady clears it when the controller turns out to be elsewhere. Polled transactions must be
 * in their file before the controller is told to release them, and backups are checked both before
 * they are stored and before they are sent.
 */
#include "sitecontroller.h"

#include "datafiles.h"
#include "platform/system/error.h"
#include "platform/system/files.h"

#include <algorithm>
#include <QSet>

namespace commserver {

namespace {
constexpr int logOffPatience = 10'000;  // the hang-up waits for it
}

DeviceReply SiteController::DispatchCommand(const DeviceCommand &command) {
    try {
        return {carryOut(command)};
    } catch (const Error &error) {
        // An abort goes on to the caller, without a reply or a line in the log.
        if (error.number() == ERR_ABORTED) throw;
        m_host.link().logs().error.WriteError(error.number(), "cls" + m_words.model + ".DispatchCommand",
                                              error.text());
        // The detail is for the client, such as the number by which an R410 calls itself.
        const auto *detailed = dynamic_cast<const DetailedError *>(&error);
        return {RSP_ERR, error.number(), detailed ? detailed->detail : QString()};
    }
}

int SiteController::carryOut(const DeviceCommand &command) {
    // A pointer to a virtual method still calls the override, so backUpCards and restoreCards end
    // up in the class of the family.
    const auto run = [&](void (SiteController::*work)(Operation &)) {
        return operate(command, std::bind_front(work, this));
    };
    switch (command.code) {
        case CMD_LOGON:
            logOn(command.request);
            return RSP_LOGGED_ON;
        case CMD_LOGOFF:
            logOff();
            return RSP_OK;
        case CMD_CAPTURE:
            return run(&SiteController::poll);
        case CMD_SYS_BACK:
            return run(&SiteController::backUpSystem);
        case CMD_SYS_RESTORE:
            return run(&SiteController::restoreSystem);
        case CMD_CARD_BACK:
            return run(&SiteController::backUpCards);
        case CMD_CARD_RESTORE:
            return run(&SiteController::restoreCards);
        default:
            throw Error(ERR_UNKNOWN_COMMAND, QStringLiteral("Unknown command %1").arg(command.code));
    }
}

/// All but a poll carries PINs or passwords. After a failure more of them may be under way, so that the
/// traffic stays out of the log until the controller is at a prompt again.
int SiteController::operate(const DeviceCommand &command, const std::function<void(Operation &)> &work) {
    // Comes before the Operation, whose constructor already tells the client that the work has
    // started.
    awaitReady();
    Operation operation(m_host, command, protocolText(command.code));
    m_host.detailLog().setWithheld(command.code != CMD_CAPTURE);
    work(operation);
    m_host.detailLog().setWithheld(false);
    return RSP_COMPLETED;
}

QByteArray SiteController::findPrompt(int patience) {
    const QByteArray prompt = m_line.findPrompt(patience);
    // Reached only when a prompt has come. If findPrompt throws, the traffic stays withheld.
    m_host.detailLog().setWithheld(false);
    return prompt;
}

/// The operator's terminal, a command file or a cancel may have left the controller anywhere.
void SiteController::awaitReady() {
    // Without a logon nothing is sent at all. Any prompt but the ready one, such as one for a
    // password, ends the logon, and the client has to log on again.
    m_loggedOn = m_loggedOn && findPrompt(Timeout()) == m_words.ready;
    if (!m_loggedOn) throw Error(ERR_NOT_LOGGED_ON, "Not logged on to the controller");
}

/// No password is tried twice.
void SiteController::logOn(const ConnectRequest &request) {
    m_host.showProgress("Logging on");
    // Cleared first, so that a failure on the way leaves nobody logged on.
    m_loggedOn = false;
    QByteArray prompt = findPrompt(Timeout());
    for (const Vocabulary::Password &password : m_words.passwords) {
        // Passwords that aren't asked for are skipped. A controller that is already at its ready
        // prompt gets none.
        if (prompt != password.prompt) continue;
        const QByteArray credential = toAnsi((request.*password.credential).trimmed());
        // An empty password isn't sent. The prompt then stays the same and the next line treats it
        // as refused.
        if (!credential.isEmpty()) prompt = m_line.enter(credential);
        if (prompt == password.prompt) throw Error(password.refusal, "Bad password at " + prompt);
    }
    if (prompt != m_words.ready) throw Error(ERR_LOGON, "The controller asks again: " + prompt);
    m_loggedOn = true;
}

void SiteController::logOff() {
    // The flag is cleared before anything is sent, so that a failure below can't leave it set.
    if (!std::exchange(m_loggedOn, false)) return;
    // At another prompt there is nothing to log off from. The longer time-outs are cut to ten
    // seconds.
    if (findPrompt(std::min(Timeout(), logOffPatience)) == m_words.ready) m_line.order(m_words.logOff, false);
}

/// Records that have arrived are stored even if the list breaks off, but then none is confirmed.
void SiteController::poll(Operation &operation) {
    checkWritable(operation.path());
    QByteArrayList list;
    QSet<QByteArray> taken;  // a list that has moved comes again from its start
    const auto keep = [&] {
        // With a header alone, the file isn't touched.
        if (!taken.isEmpty())
            appendLines(operation.path(), captureLines(list, operation.request()), m_host.link().logs());
    };
    try {
        m_line.receiveList(m_words.transactions, [&](int number, const QByteArray &record) {
            if (number <= headerLength()) {
                // When the list comes again, number 1 is not greater than the size any more, so
                // the header isn't added twice.
                if (number > list.size()) list += record;
            } else if (!taken.contains(record)) {
                taken += record;
                // The set only tells what has come before. The list keeps the order, and its last
                // record is the one named to the controller.
                list += record;
                operation.countRecord();
            }
        });
    } catch (const Error &) {
        // A failure to store is only logged, so that the client hears of the one that broke off
        // the list.
        try {
            keep();
        } catch (const Error &error) {  // the next poll brings them again
            m_host.link().logs().error.WriteError(error.number(), "poll", error.text());
        }
        throw;
    }
    if (list.size() < headerLength()) throw Error(ERR_NO_HEADER, "The transactions have no header");
    // No transactions is a success, with nothing to store or confirm.
    if (taken.isEmpty()) return;
    // If this throws, the controller is told nothing and the transactions are not released.
    keep();
    if (operation.field(2) == "Y")
        clearUpTo(list.last());
    else
        releaseUpTo(list.last(), m_words.confirm, "confirm");
}

/// Clearing confirms too. Were it a second step, a call lost in between would leave transactions in the
/// controller until a newer one is cleared.
void SiteController::clearUpTo(const QByteArray &record) {
    m_host.showProgress("Clearing transactions");
    try {
        releaseUpTo(record, m_words.clear, "clear");
    } catch (const Error &error) {
        // The transactions are at least confirmed where they can't be cleared. The client still
        // gets the first error, unless confirming fails as well and its own error takes over.
        if (error.number() == ERR_NETWORK_TRANSACTIONS) releaseUpTo(record, m_words.confirm, "confirm");
        throw;
    }
}

/// Tells the controller that the transactions up to this one are on our disk.
void SiteController::releaseUpTo(const QByteArray &record, const QByteArray &command, const QString &verb) {
    try {
        if (!m_line.sendRecord(command, 1, record))
            throw Error(ERR_RECORD_REFUSED, "The controller did not " + verb + " its transactions");
    } catch (const Error &error) {
        // Only silence gets a number of its own. The refusal thrown above passes through here
        // unchanged.
        if (error.number() != ERR_PORT_TIMEOUT) throw;
        throw Error(ERR_CLEAR_SILENT, "No response to the " + verb + " command");
    }
}

void SiteController::backUpSystem(Operation &operation) {
    checkWritable(operation.path());
    const QByteArrayList records = receiveBackup(operation, m_words.systemBackup);
    // Nothing has been written so far, so a wrong answer doesn't cost an earlier backup.
    if (!isSystemBackup(records)) throw Error(ERR_NO_HEADER, "What came is no system backup");
    writeBackup(operation.path(), records);
}

void SiteController::restoreSystem(Operation &operation) {
    const QByteArrayList records = readBackup(operation.path());
    // The file is checked before the first command goes out, so a bad one leaves the controller as
    // it is.
    if (!isSystemBackup(records))
        throw Error(ERR_FILE_INVALID, operation.path() + " is no whole system backup of an " + m_words.model);
    sendBackup(operation, m_words.systemRestore, records);
}

bool SiteController::isSystemBackup(const QByteArrayList &records) const {
    // An empty list fails the first test, which keeps last() from being called on it. The model in
    // the header keeps a backup of one family out of another.
    return records.value(0).startsWith("SYSTEM/" + m_words.model + '/') && records.last() == backupEnd;
}

QByteArrayList SiteController::receiveBackup(Operation &operation, const QByteArray &command) {
    QByteArrayList records;
    m_line.receiveList(command, [&](int number, const QByteArray &record) {
        // Does nothing as long as the records follow each other. Where the list begins again after
        // five records, number 1 empties it, so that no part of the old list stays.
        records.resize(number - 1);
        records += record;
        operation.countRecord();
    });
    return records;
}

void SiteController::sendBackup(Operation &operation, const QByteArray &command,
                                const QByteArrayList &records) {
    // The controller has to agree to the restore before the first record is sent.
    m_line.order(command);
    int number = 0;
    for (const QByteArray &record : records) {
        if (!m_line.sendRecord(m_words.put, ++number, record))
            throw Error(ERR_RECORD_REFUSED, QStringLiteral("The controller refused record %1").arg(number));
        // Counted only when the controller has taken the record, so the client's progress never
        // runs ahead.
        operation.countRecord();
    }
    // Sent with the number of the last record, which is also their count: after 12 records it is
    // 12.
    if (!m_line.sendRecord(m_words.finish, number, {}))
        throw Error(ERR_RECORD_REFUSED, "The controller refused the backup");
}

}  // namespace commserver
