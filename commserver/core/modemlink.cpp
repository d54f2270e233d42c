#include "modemlink.h"

#include "domain/protocol.h"
#include "platform/system/files.h"
#include "prompts.h"

#include <algorithm>

namespace commserver {

/// The answers of a modem, as numbers and as words.
struct ModemLink::Result {
    enum { Failed = -1, Ok = 0, Connect = 1, Ring = 2, Error = 4 };
    int code;
    const char *words;
    int error;
    const char *text;
};

const ModemLink::Result ModemLink::results[] = {
    {Result::Failed, nullptr, ERR_CONNECTION, "Modem: Could not connect"},
    {Result::Ok, "OK", 0, "Modem: OK"},
    {Result::Connect, "CONNECT", 0, "Modem: CONNECT"},
    {Result::Ring, "RING", 0, "Modem: Ring"},
    {3, "NO CARRIER", ERR_NO_CARRIER, "Modem: MO CARRIER"},
    {Result::Error, "ERROR", ERR_MODEM, "Modem: ERROR"},
    {6, "NO DIAL TONE", ERR_NO_DIAL_TONE, "Modem: NO DIALTONE"},
    {6, "NO DIALTONE", ERR_NO_DIAL_TONE, "Modem: NO DIALTONE"},
    {7, "BUSY", ERR_MODEM_BUSY, "Modem: BUSY"},
    {8, "NO ANSWER", ERR_NO_ANSWER, "Modem: NO ANSWER"},
};

ModemLink::ModemLink(const LinkSettings &settings, Logs &logs, clsCommDetailLog &detailLog)
    : SerialLink(settings, logs, detailLog) {
    m_patience.setSingleShot(true);
    connect(&m_patience, &QTimer::timeout, this, [this] {
        const bool dialing = m_state == COMM_CONNECTING;
        giveUp(ERR_MODEM_SILENT, dialing ? "No answer, no response from modem" : "Modem Timeout");
        if (!dialing) m_detailLog.WriteSTAT("Init timer has fired!");
    });
    connect(this, &Link::received, this, &ModemLink::readAnswers);
}

void ModemLink::OpenComm() {
    openPort(COMM_RESET, [this] {
        Output("\r\n");
        command(COMM_RESET, "AT");
    });
}

void ModemLink::Connect() {
    m_logs.debug.WriteLog("The phone number is: " + m_settings.PhoneNumber);
    m_state = COMM_CONNECTING;
    m_command.clear();
    m_answers.clear();
    m_listening = true;
    m_patience.start(std::max(500, m_settings.ConnectTimeout * 1000));
    Output("ATDT" + toAnsi(m_settings.PhoneNumber) + '\r');
    emit dialing();
}

void ModemLink::Hangup() {
    static const char *const states[] = {"COMM_CLOSED",    "COMM_OPENING", "COMM_OPEN", "COMM_CONNECTING",
                                         "COMM_CONNECTED", "COMM_INIT",    "COMM_RESET"};
    if (m_state != COMM_CLOSED) m_detailLog.WriteSTAT(QString("Hangup modem from ") + states[m_state]);
    SerialLink::Hangup();
}

/// Gives the modem a command after the pause it needs, and waits for its answer.
void ModemLink::command(eCommState state, const QByteArray &text) {
    m_state = state;
    m_listening = false;
    m_patience.stop();
    if (m_settings.InitTimeout > 0) m_patience.start(m_settings.Pause + m_settings.InitTimeout);
    afterPause([this, text] {
        m_command = text;
        m_answers.clear();
        m_listening = true;
        Output(text + "\r\n");
    });
}

void ModemLink::readAnswers(const QByteArray &bytes) {
    if (!m_listening) return;
    m_answers = (m_answers + bytes).right(4096);  // real answers are short
    qsizetype end;
    while (m_listening && (end = m_answers.indexOf('\r')) >= 0) {
        const QByteArray line = TrimNonPrintable(m_answers.left(end));
        m_answers.remove(0, end + 1);
        if (line.isEmpty()) continue;
        if (const Result *result = resultOf(line)) handle(*result);
    }
}

/// None for an echo and for a line that means nothing now.
const ModemLink::Result *ModemLink::resultOf(const QByteArray &line) {
    const bool dialing = m_state == COMM_CONNECTING;
    bool isNumber;
    const int code = line.toInt(&isNumber);
    if (isNumber) {
        const bool expected = dialing ? code != Result::Ok : code == Result::Ok || code == Result::Error;
        const auto result = std::find_if(std::begin(results), std::end(results),
                                         [&](const Result &r) { return r.code == code; });
        return expected && result != std::end(results) ? result : &results[0];
    }
    for (const Result &result : results)
        if (result.words && line.contains(result.words) && dialing != (result.code == Result::Ok))
            return &result;
    if (!m_command.contains(line)) {
        const char *const state = dialing ? "CONNECTING" : m_state == COMM_INIT ? "INIT" : "RESET";
        m_logs.error.WriteLog(QStringLiteral("Unknown modem response in %1 state: %2")
                                  .arg(state, fromAnsi(m_detailLog.forOtherLogs(line))));
    }
    return nullptr;
}

void ModemLink::handle(const Result &result) {
    if (result.error) return giveUp(result.error, result.text);
    if (result.code == Result::Connect) {
        m_listening = false;
        if (!hasLines()) carrierChanged(true);
    } else if (result.code == Result::Ok && m_state == COMM_RESET) {
        m_detailLog.setWithheld(false);  // the modem answers, so no earlier call is sending PINs
        command(COMM_INIT, m_settings.InitString.isEmpty() ? "AT" : m_settings.InitString);
    } else if (result.code == Result::Ok) {
        m_listening = false;
        m_patience.stop();
        m_state = COMM_OPEN;
        emit inited();
    }
}

void ModemLink::giveUp(int number, const QString &text) {
    close();
    m_lastError = number;
    emit modemError(number, text);
}

void ModemLink::close() {
    m_listening = false;
    m_patience.stop();
    SerialLink::close();
}

void ModemLink::carrierChanged(bool up) {
    if (up && m_state == COMM_CONNECTING) {
        m_state = COMM_CONNECTED;
        m_patience.stop();
        m_listening = false;
        m_detailLog.WriteSTAT("Connected (CD)");
        emit established();
    } else if (!up && m_state == COMM_CONNECTED) {
        close();
        m_detailLog.WriteSTAT("Disconnected from Carrier Detect");
        emit disconnected();
    } else {
        m_logs.error.WriteLog(
            QStringLiteral("Wrong state to %1: %2").arg(up ? "connect" : "disconnect").arg(m_state));
    }
}

}  // namespace commserver
