/*
 * Sends commands to a separate report runner and matches its replies to them. Commands given
 * before a session is open wait in m_waiting, and go out once the runner has confirmed
 * CMD_OPEN_CONSOLE. What has been sent stands in m_unanswered, oldest first, until a reply takes
 * it out. m_state goes from Closed through Opening to Open, and a failed send or the end of the
 * runner takes it back to Closed, so that the next command opens a new session.
 */
#include "twreporter.h"

#include "console/shell/common.h"
#include "console/shell/globals.h"
#include "domain/protocol.h"
#include "platform/forms/form.h"
#include "platform/forms/operation.h"
#include "shared/windows/help.h"
#include "texts/console/reports.h"

#include <utility>

namespace console {

static const QString errorSource = "Reporter Return Errors";

TWReporter::TWReporter() {
    m_link.logDatabase = gErrDBPath;
    connect(&m_link, &ReporterLink::replied, this, &TWReporter::RspForReporter);
}

void TWReporter::showReporter() {
    CmdForReporter({protocolMessage(CMD_SHOW_REPORTER), ReporterLink::Command});
}

void TWReporter::runReport(const QString &layout, const QString &parameters) {
    CmdForReporter({protocolMessage(CMD_OPEN_CANNED, layout + parameters), ReporterLink::Report});
}

void TWReporter::printLog(const QString &layout, const QString &database) {
    CmdForReporter({protocolMessage(CMD_OPEN_CANNED_ERR, layout, "P", database), ReporterLink::Report});
}

void TWReporter::close() {
    m_state = Closed;
    m_waiting.clear();
    // Replies to these may still come, but they are then dropped without a message. The close
    // command itself is sent unheeded too, so the end of the runner that follows isn't reported as
    // unexpected.
    for (Request &request : m_unanswered) request.isHeeded = false;
    SendMyMsg({protocolMessage(CMD_CLOSE), ReporterLink::Command, false});
}

// Reports that still wait for the session count as well. Other commands don't, nor does the
// printing of a log, which has a code of its own.
bool TWReporter::isBusy() const {
    const auto isReport = [](const Request &request) {
        return request.isHeeded && protocolCode(request.text) == CMD_OPEN_CANNED;
    };
    return std::ranges::any_of(m_waiting, isReport) || std::ranges::any_of(m_unanswered, isReport);
}

void TWReporter::CmdForReporter(const Request &request) {
    if (m_state == Open) return SendMyMsg(request);
    // Queued before the session is requested, because a failed send empties the queue and sets
    // Closed again. The first command finds Closed and opens the session; a second one finds
    // Opening and only waits.
    m_waiting.push_back(request);
    if (std::exchange(m_state, Opening) == Closed)
        SendMyMsg({protocolMessage(CMD_OPEN_CONSOLE, gDBFolder.chopped(1), gDBName), ReporterLink::Session});
}

void TWReporter::SendMyMsg(const Request &request) {
    try {
        const BusyPointer busy;  // the runner may have to start
        if (!m_link.isOpen()) m_link.open("Skt_HFWTallix");
        m_link.send(request.text, request.flags);
    } catch (const Error &error) {
        m_state = Closed;
        m_waiting.clear();
        // A failed close is written to the log without troubling the operator.
        if (request.isHeeded)
            tell(error, "frmMain/SendMyMsg");
        else
            writeToErrorLog(error, "frmMain/SendMyMsg");
        return;
    }
    // Added only after the send has succeeded, so that a failed one leaves nothing for a later
    // reply to match.
    m_unanswered.push_back(request);
    if (request.flags == ReporterLink::Report)
        ShowStatusText(text(Text::GeneratingReport).arg(GetField(request.text, 1).mid(1).chopped(4)));
}

void TWReporter::RspForReporter(const ReporterReply &reply) {
    if (reply.kind == ReporterReply::Closed) return closed(reply);
    if (reply.kind == ReporterReply::Done) return confirmed(reply);
    if (reply.kind == ReporterReply::Failed) return failed(reply);
}

void TWReporter::confirmed(const ReporterReply &reply) {
    const auto request = std::ranges::find(m_unanswered, reply.code,
                                           [](const Request &sent) { return protocolCode(sent.text); });
    if (request == m_unanswered.end()) return;
    // Copied first, since the erase makes the iterator invalid. Older requests go along with the
    // confirmed one: of A, B and C, a reply to B leaves only C.
    const bool isHeeded = request->isHeeded;
    m_unanswered.erase(m_unanswered.begin(), request + 1);
    if (!isHeeded) return;

    if (reply.code != CMD_OPEN_CONSOLE)
        return ShowStatusText(reply.detail.isEmpty() ? text(Text::ReportReady)
                                                     : text(Text::ReportComplete).arg(reply.detail));
    // The state has to be Open before the loop, or CmdForReporter would put the commands back in
    // the queue. The exchange empties the queue before they are sent.
    m_state = Open;
    for (const Request &waiting : std::exchange(m_waiting, {})) CmdForReporter(waiting);
}

void TWReporter::failed(const ReporterReply &reply) {
    if (m_unanswered.empty()) return;
    // A failure isn't matched by its code but laid to the oldest request.
    const Request request = m_unanswered.front();
    m_unanswered.pop_front();
    if (!request.isHeeded) return;
    // The runner hands the request back where the operator has aborted its preview.
    if (reply.error == Text::NoReportPages.number && reply.detail == request.text) return ShowStatusText(" ");

    if (m_state == Opening || reply.error == ERR_UNKNOWN_RESPONSE) {  // the runner has no database of ours
        m_state = Closed;
        m_waiting.clear();
    }
    // Takes all that follows the first semicolon: "a;b;c" gives "b;c".
    const QString reason = reply.detail.section(';', 1);  // why a report can't read its database
    if (reply.error == Text::ReportDatabaseNotFound.number && protocolCode(reply.detail) == CMD_OPEN_CANNED &&
        !reason.isEmpty())
        return tell(Error(reply.error, reason), errorSource);
    ProcessReporterError(reply.error, reply.detail);
}

void TWReporter::closed(const ReporterReply &reply) {
    // Read before the list is cleared. An end without an error number is reported only if some
    // request was still awaited.
    const bool wasAwaited = std::ranges::any_of(m_unanswered, &Request::isHeeded);
    m_state = Closed;
    m_waiting.clear();
    m_unanswered.clear();
    if (findText(Text::reportsTable, reply.error))
        ProcessReporterError(reply.error, reply.detail);
    else if (reply.error)
        tell(Error(reply.error, text(Text::ReportNotGenerated).arg(reply.detail)), errorSource);
    else if (wasAwaited)
        tell(Error(CMD_CLOSE, text(Text::ReporterEnded)), errorSource);
}

void TWReporter::ProcessReporterError(int number, const QString &detail) {
    // Numbers from ERR_UNKNOWN_RESPONSE up, and those that the table lacks, are all reported under
    // the number and text of UnknownReporterResponse.
    const TextEntry known =
        number < ERR_UNKNOWN_RESPONSE ? findText(Text::reportsTable, number) : TextEntry();
    const TextEntry entry = known ? known : Text::UnknownReporterResponse;
    tell(Error(entry.number, text(entry).replace("%1", detail)), errorSource);
}

void TWReporter::tell(const Error &error, const QString &source) {
    writeToErrorLog(error, source);
    ShowStatusText(" ");
    // The log and the status line are written at once, but the message waits until nothing is
    // under way. It holds a copy of the error, because the caller's is gone by then.
    whenIdle(this, [error] { showFailureWithHelp(nullptr, error.text(), "reporter"); });
}

}  // namespace console
