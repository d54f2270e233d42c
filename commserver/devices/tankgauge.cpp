/*
 * Holds a dialogue of question and answer with a tank gauge. A log-on asks for the inventory until
 * something comes back; a poll asks for the inventory and one delivery report and appends their
 * entries to the exchange file. Both go through ask(), which sends a request and has
 * receiveAnswer() collect the bytes from SOH to ETX. Silence comes back as an empty array, a
 * broken answer or a lost link as an Error.
 */
#include "tankgauge.h"

#include "datafiles.h"
#include "domain/exchangefiles.h"
#include "domain/gaugetime.h"
#include "gaugeanswer.h"
#include "platform/system/error.h"
#include "platform/system/files.h"

#include <QDateTime>

namespace commserver {

namespace {
constexpr char escape[] = "\x1b";
constexpr int longestSilence = 14'000;
constexpr qsizetype longestAnswer = 512 << 10;  // a longer answer is taken to be endless
}  // namespace

DeviceReply clsTGGeneral::DispatchCommand(const DeviceCommand &command) {
    // Set anew for each command and shared by its requests: receiveAnswer() goes by this deadline
    // once an answer has begun.
    m_commandEnd.setRemainingTime(LongestGaugeCommand * 1000);
    if (command.code == CMD_LOGOFF) return {RSP_OK};
    if (command.code == CMD_LOGON) {
        logOn(command.request);
        return {RSP_LOGGED_ON};
    }
    if (command.code != CMD_ATG_POLL) return clsDevice::DispatchCommand(command);
    Operation operation(m_host, command, "Tank Gauge Poll");
    poll(operation);
    return {RSP_COMPLETED};
}

/// A gauge has no log-on, but it stays silent to a wrong security code.
void clsTGGeneral::logOn(const ConnectRequest &site) {
    m_host.showProgress("Logging on");
    // Retries() of 2 makes three tries. They cover silence; an Error from ask() ends the log-on at
    // once.
    for (int tries = 0; tries <= Retries(); ++tries)
        if (!ask(inventoryRequest, site).isEmpty()) return;
    throw Error(ERR_GAUGE_LOGON, "The gauge does not answer; its security code may be another");
}

/// Asks for plain or for adjusted deliveries, never both: the import would count each twice.
void clsTGGeneral::poll(Operation &operation) {
    checkWritable(operation.path());
    const ConnectRequest &site = operation.request();
    QByteArrayList block = {toAnsi(site.SiteID.trimmed().rightJustified(3, '0') +
                                   QDateTime::currentDateTime().toString(" MM/dd/yy HH:mm"))};
    for (const char *request :
         {inventoryRequest, site.SupportsRec == "1" ? adjustedDeliveriesRequest : deliveriesRequest})
        for (const QByteArray &entry : entriesFor(request, site)) {
            block += entry;
            operation.countRecord();
        }
    // Written in one go after both reports are in, so a poll that fails on the second leaves no
    // half block in the file.
    appendLines(operation.path(), block << ExchangeFile::BlockEnd, m_host.link().logs());
}

QByteArrayList clsTGGeneral::entriesFor(const QByteArray &request, const ConnectRequest &site) {
    for (int retries = Retries();; --retries) {
        const QByteArray answer = ask(request, site);
        try {
            if (answer.isEmpty()) throw Error(ERR_PORT_TIMEOUT, "The gauge did not answer in time");
            return reportEntries(request, answer);
        } catch (const Error &error) {
            if (retries == 0 || error.number() == ERR_UNKNOWN_RESPONSE) throw;
            m_host.link().Transmit(escape);  // what looked like the end may have been damage
        }
    }
}

QByteArray clsTGGeneral::ask(const QByteArray &request, const ConnectRequest &site) {
    DeviceLink &link = m_host.link();
    // The pause comes before the flush, so late bytes of an earlier answer are not taken for this
    // one.
    link.Delay(Delay());
    link.Flush();
    link.Transmit(startOfHeading + toAnsi(site.SecCode.trimmed()) + request);
    try {
        return receiveAnswer();
    } catch (const Error &) {
        if (link.isOpen()) link.Transmit(escape);
        throw;
    }
}

/// What comes before the SOH is noise.
QByteArray clsTGGeneral::receiveAnswer() {
    DeviceLink &link = m_host.link();
    const int silence = std::min(Timeout(), longestSilence);
    QDeadlineTimer end(silence);
    QByteArray answer;
    while (!end.hasExpired() && answer.size() < longestAnswer) {
        link.CheckCancelled("Receive");
        const QByteArray piece = link.ReceiveSome(int(std::min<qint64>(silence, end.remainingTime())));
        if (piece.isEmpty()) break;
        for (const char byte : piece) {
            // Drops the eighth bit, so 0xB1 counts as 0x31, the digit 1.
            const char character = char(byte & 0x7F);
            if (answer.isEmpty() && character != startOfHeading) continue;
            // Until SOH the wait ends after the permitted silence, even if noise keeps coming.
            // From here on a long answer may go on until the command's deadline, as long as no gap
            // in it exceeds that silence.
            if (answer.isEmpty()) end = m_commandEnd;
            answer += character;
            if (character != endOfText) continue;
            m_host.detailLog().setWithheld(false);  // logging resumes at a prompt; a gauge has only answers
            return answer;
        }
    }
    // Tested first, or a lost link would pass for a silent gauge or an endless answer.
    if (!link.isOpen()) throw Error(ERR_LINK_LOST, "The link to the site was lost");
    if (!answer.isEmpty()) throw Error(ERR_GAUGE_TIMEOUT, "The gauge's answer does not end");
    return {};
}

}  // namespace commserver
