/*
 * Serves other programs that ask for reports by message, one request at a time. serveNext() takes
 * a message into `m_request`, serve() picks the handler, and confirm() or refuse() answers through
 * reply(), which frees the place for the next one. A report's answer comes later, when the host
 * calls back with its result. A client must open a database first; `m_clients` keeps that folder
 * until the client closes, is lost or can't be reached.
 */
#include "reportservice.h"

#include "domain/protocol.h"
#include "platform/system/files.h"
#include "reports/parameters/parameters.h"
#include "resolve.h"
#include "shared/logging.h"
#include "texts/runner/requests.h"

#include <QCoreApplication>
#include <utility>

namespace runner {

namespace {
// Takes all codes between the two for openings, so a new one has to be numbered within them and no
// other command may be.
bool isOpening(int code) {
    return code >= CMD_OPEN_CONSOLE && code <= CMD_OPEN_SCHEDULER;
}

bool isLogged(const QString &client) {
    // The underscore marks the passing name under which handOver() sends.
    return !client.startsWith('_');
}

DataFolder folderNamedIn(const QString &opening) {
    return {GetField(opening, 1), GetField(opening, 2)};
}

void LogRadEvavCmd(const Message &request, const DataFolder &data) {
    if (isLogged(request.sender) && data.exists())
        LogDebug(request.sender, GetField(request.text, 0).left(3), request.text, data.ownLog());
}

/// False where the log is missing and can't be made.
bool Check_Error_DB(const DataFolder &data) {
    if (!data.exists() || fileExists(data.ownLog())) return true;
    // This entry is also the attempt to make the log anew, so the file is looked for again
    // afterwards.
    data.log(ERR_REPORT_LINK, text(Text::LogWasMissing));
    return fileExists(data.ownLog());
}
}  // namespace

ReportService::ReportService(Host &host) : m_host(host) {
    connect(&m_socket, &MessageSocket::notified, this, &ReportService::serveNext);
    connect(&m_socket, &MessageSocket::received, this, &ReportService::refuseImmediate);
    connect(&m_socket, &MessageSocket::lost, this, [this](const QString &client) {
        // The host is told only if the lost one had a database open.
        if (m_clients.erase(client)) m_host.served();
    });
}

bool ReportService::listen() {
    if (m_socket.open(SocketName::Reporter)) return true;
    // The name is taken, so another reporter is running; that is an answer for the caller and no
    // error.
    if (m_socket.lastError() == MessageSocket::NameInUse) return false;
    throw Error(m_socket.lastError(), m_socket.lastErrorText());
}

void ReportService::handOver() {
    // The process number makes the name unique, so it can't collide with the running reporter or a
    // second start. The socket closes without waiting for the reply.
    if (!m_socket.open("_" + QString::number(QCoreApplication::applicationPid())) ||
        !m_socket.send(SocketName::Reporter, protocolMessage(CMD_SHOW_REPORTER), SendQueued))
        throw Error(m_socket.lastError(), m_socket.lastErrorText());
    m_socket.close();
}

void ReportService::sayGoodbye(const QString &reason) {
    // `m_clients` is emptied before the loop because send() erases a client that it can't reach,
    // which would disturb the iteration.
    for (const auto &[client, data] : std::exchange(m_clients, {})) {
        send(client, protocolMessage(CMD_CLOSE), SendQueued);
        data.log(CMD_CLOSE, reason, "U");
    }
    // A run that finishes after this finds no request and answers nobody.
    m_request.reset();
    m_socket.close();
}

void ReportService::serveNext() {
    // One request is in work, or none is waiting. A notification passed over here isn't lost, as
    // reply() calls this again.
    if (m_request || !(m_request = m_socket.next())) return;
    m_host.serving();
    try {
        serve();
    } catch (const Refusal &refusal) {
        refuse(refusal);
    }
}

void ReportService::serve() {
    const QString client = m_request->sender;
    const int code = protocolCode(m_request->text);
    // An opening request is logged beside the database that it names, if there is one. Otherwise
    // the client's earlier folder serves, or the default one.
    m_data = isOpening(code) && folderNamedIn(m_request->text).exists() ? folderNamedIn(m_request->text)
                                                                        : dataOf(client);
    if (!Check_Error_DB(m_data)) {
        // The client has to open again before its next report. The refusal carries no notice,
        // since there is no log to write it to.
        m_clients.erase(client);
        throw Refusal{CMD_CLOSE, {protocolMessage(ERR_REPORT_LINK, m_data.ownLog())}};
    }
    LogRadEvavCmd(*m_request, m_data);

    if (isOpening(code)) return open();
    if (code == CMD_SHOW_REPORTER) return showWindow();
    // Unknown commands are sorted out before the client is checked, so that even one without an
    // open database learns which of the two was wrong.
    if (code != CMD_OPEN_CANNED && code != CMD_OPEN_CANNED_ERR && code != CMD_OPEN_USER && code != CMD_CLOSE)
        throw Refusal{ERR_UNKNOWN_COMMAND, {field(0)}, text(Text::UnknownCommand).arg(m_request->text)};
    if (!m_clients.contains(client)) throw Refusal{ERR_UNKNOWN_RESPONSE, {field(0)}};
    if (code == CMD_OPEN_CANNED) return runReport();
    if (code == CMD_OPEN_CANNED_ERR) return runErrorReport();
    if (code == CMD_OPEN_USER) throw Refusal{ERR_UNKNOWN_COMMAND, {"305"}, text(Text::NoUserReports)};
    // Only CMD_CLOSE gets this far.
    m_clients.erase(client);
    confirm();
}

// Answers a message that was sent without queueing. It can arrive while a report runs, so it uses
// neither `m_request` nor `m_data`, which belong to the request in work, and replies directly to
// the sender.
void ReportService::refuseImmediate(const Message &message) {
    const bool isBusy = m_host.isRunning();
    const int number = isBusy ? ERR_REPORTER_BUSY : ERR_UNKNOWN_RESPONSE;
    LogRadEvavCmd(message, dataOf(message.sender));
    dataOf(message.sender).log(number, text(isBusy ? Text::Busy : Text::NotQueuedNotice));
    const QString detail = isBusy ? GetField(message.text, 0) : text(Text::NotQueued);
    send(message.sender, protocolMessage(RSP_ERR, QString::number(number), detail), SendImmediate);
    m_host.served();
}

void ReportService::open() {
    m_clients.erase(m_request->sender);  // so that no report runs on the database that it had before
    const DataFolder data = folderNamedIn(m_request->text);
    const QString path = joinPath(data.folder, data.name);
    if (!fileExists(reportQueriesPath())) throw Refusal{ERR_REPORT_LINK, {""}, text(Text::NoReportQueries)};
    if (!data.exists()) throw Refusal{ERR_REPORT_LINK, {path}, text(Text::WrongDatabase).arg(path)};
    try {
        // The link is made only as a trial and dropped at once; each report makes its own.
        checkReportLink(data.database());
    } catch (const Error &error) {
        throw Refusal{ERR_REPORT_LINK, {path}, error.text()};
    }
    if (data.layoutFolder().isEmpty()) throw Refusal{ERR_NO_LAYOUT, {}, text(Text::NoLayoutsAtAll)};
    // Comes after all the checks, so that a failed opening leaves the client without a database.
    m_clients[m_request->sender] = data;
    confirm();
}

void ReportService::showWindow() {
    // The window can come up and the request still be refused: an interactive reporter shows it
    // without clients, but the answer is positive only if there are some.
    if (hasClients() || m_host.isInteractive()) m_host.showWindow(m_data);
    if (!hasClients()) throw Refusal{ERR_UNKNOWN_RESPONSE, {"300"}};
    confirm();
}

void ReportService::runReport() {
    // Drops the code and the layout, and puts back the semicolon with which a remembered text
    // begins: a request with "cCard List.vsr;V;0*;9*" after its code leaves ";V;0*;9*".
    const ReportParameters parameters = ReportParameters::from(';' + m_request->text.section(';', 2));
    Run run = runOf(field(1), parameters.print, parameters.isValid);
    run.archive = parameters.archive;
    try {
        // Relative periods are fixed when the request is served, not when it was sent.
        run.criteria = resolveCriteria(parameters.criteria);
    } catch (const Error &error) {
        throw Refusal{ERR_UNKNOWN_COMMAND, {"302"}, error.text()};
    }
    start(run);
}

void ReportService::runErrorReport() {
    Run run = runOf(field(1), field(2) == "P", field(2) == "P" || field(2) == "V");
    run.errorLog = field(3);
    const QString path = joinPath(m_data.folder, run.errorLog);
    // The log must lie in the client's own folder and be named without a path. A missing name is
    // refused without details.
    if (!m_data.holds(run.errorLog))
        throw Refusal{ERR_REPORT_LINK, run.errorLog.isEmpty() ? QStringList() : QStringList{"304", path},
                      text(Text::LogNotFound).arg(path)};
    start(run);
}

Run ReportService::runOf(const QString &layout, bool print, bool isValid) const {
    if (!isValid)
        throw Refusal{ERR_UNKNOWN_COMMAND, {field(0)}, text(Text::UnknownCommand).arg(m_request->text)};
    // The details tell two cases apart: none where there are no layouts at all, the layout's name
    // where just this one is missing.
    if (m_data.layout(layout).isEmpty())
        throw Refusal{ERR_NO_LAYOUT, m_data.layoutFolder().isEmpty() ? QStringList() : QStringList{layout},
                      text(Text::LayoutNotFound).arg(layout)};
    return {m_data, layout, print};
}

void ReportService::start(const Run &run) {
    m_host.start(run, [this](const std::optional<Error> &failure) {
        // The request may have been dropped by sayGoodbye() in the meantime. Until the host calls
        // back, `m_request` stays set and holds up the next one.
        if (m_request) finish(failure);
    });
}

void ReportService::finish(const std::optional<Error> &failure) {
    if (!failure) return confirm();
    // Translates the run's failure into the numbers and details that clients know. These refusals
    // have no notice, so refuse() adds nothing to the log.
    switch (failure->number()) {
        case ERR_NO_LAYOUT:
            return refuse({ERR_NO_LAYOUT, {field(1)}});
        case ERR_REPORT_LINK:
            return refuse({ERR_REPORT_LINK, {field(0), failure->text()}});
        case ERR_RECONCILE:
            return refuse({ERR_REPORT, {failure->text()}});
        case ERR_NO_REPORT_DATA:
            return refuse({ERR_NO_REPORT_DATA, {failure->text()}});
        case Run::Aborted:
            return refuse({ERR_NO_REPORT_PAGES, {m_request->text}});
        default:
            return refuse(
                {ERR_REPORT, {QString(" %1 : %2").arg(failure->number()).arg(failure->text().left(50))}});
    }
}

void ReportService::confirm() {
    reply(protocolMessage(RSP_OK, field(0)));
}

void ReportService::refuse(const Refusal &refusal) {
    // The notice is for the log alone; the client gets the number and the details, joined by
    // semicolons.
    if (!refusal.notice.isEmpty()) m_data.log(refusal.number, refusal.notice);
    const QStringList answer = QStringList(protocolMessage(refusal.number)) + refusal.details;
    reply(protocolMessage(RSP_ERR, answer.join(';')));
}

void ReportService::reply(const QString &text) {
    // The request is taken out before sending, so that the place is free again even while the
    // answer is on its way.
    send(std::exchange(m_request, {})->sender, text, SendQueued);
    // Queued and not called directly, so that a row of waiting requests doesn't nest one call in
    // another. Without it, messages that arrived during this request would lie until the next
    // notification.
    QMetaObject::invokeMethod(this, &ReportService::serveNext, Qt::QueuedConnection);
    m_host.served();
}

void ReportService::send(const QString &client, const QString &text, int flags) {
    // A longer answer is cut to what a message can hold.
    if (m_socket.post(client, text.left(MessageSocket::GreatestLength), flags)) return;
    // The folder is looked up before the client is erased below; afterwards dataOf() would give
    // the default one.
    if (const DataFolder data = dataOf(client); isLogged(client) && data.exists())
        LogAppError(client, "1", m_socket.lastError(), m_socket.lastErrorText(), "000", data.ownLog());
    m_clients.erase(client);  // it has gone
}

QString ReportService::field(int number) const {
    return GetField(m_request->text, number);
}

DataFolder ReportService::dataOf(const QString &client) const {
    return m_clients.contains(client) ? m_clients.at(client) : DataFolder::ofSettings();
}

}  // namespace runner
