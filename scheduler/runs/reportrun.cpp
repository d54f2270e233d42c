#include "domain/protocol.h"
#include "reports/client/reporterlink.h"
#include "run.h"
#include "shared/logging.h"

namespace scheduler {

namespace {
/// Has the report runner open the event's database and print its reports, one request at a time.
/// The runner finishes a report also when the scheduler is killed, so none is asked for twice in a turn.
class KELTReportPrinter : public Run {
public:
    explicit KELTReportPrinter(const Setting &setting)
        : Run(setting, "PrintReportEvent"), m_reports(m_job.reports), m_asked(setting.begun) {
        QObject::connect(&m_services.reporter, &ReporterLink::replied, &m_ear,
                         [this](const ReporterReply &reply) { step([&] { receive(reply); }); });
    }

private:
    void begin() override;
    void interrupt() override { leave(); }

    void open();
    void printNext();
    void request(const QString &command, int minutes);
    bool send(const QString &command);
    void leave();
    void receive(const ReporterReply &reply);
    void refused(const ReporterReply &reply);
    void logReply(const ReporterReply &reply, const QString &code, const QString &remark);
    bool isOpening() const { return protocolCode(m_command) == CMD_OPEN_SCHEDULER; }

    QObject m_ear;
    QStringList m_reports;  // not asked for yet
    QStringList m_asked;
    QString m_command;  // whose reply is awaited
};

void KELTReportPrinter::begin() {
    for (const QString &entry : m_asked) m_reports.removeOne(entry);
    if (!m_asked.isEmpty()) {  // we were killed before the reply to the last one
        logFailure(0,
                   "Event '" + m_event.Name +
                       "' was interrupted. Sent to the printer before, and not again: " + m_asked.join(", "));
        fail();
    }
    if (m_reports.isEmpty()) return end();
    if (m_event.Options.contains("MPG") && !CalculateMPG()) return end();
    open();
}

void KELTReportPrinter::open() {
    request(protocolMessage(CMD_OPEN_SCHEDULER, m_event.HFWDBPath(), m_event.HFWDBName()), 1);
}

void KELTReportPrinter::printNext() {
    if (m_reports.isEmpty()) return leave();
    const QString entry = m_reports.takeFirst(), name = entry.section(';', 0, 0);
    m_listener.runHasBegun(m_asked += entry);
    request(protocolMessage(CMD_OPEN_CANNED, layoutFileOf(name, {}) + entry.mid(name.size())), 60);
}

void KELTReportPrinter::request(const QString &command, int minutes) {
    m_command = command;
    StartWatchDog(minutes, [this] {
        logFailure(0, "Timed-out Reporter: " + m_command);
        leave();
    });
    if (send(command)) return;
    fail();
    end();
}

bool KELTReportPrinter::send(const QString &command) {
    try {
        m_services.reporter.send(command, ReporterLink::Session, m_event.Name);
        return true;
    } catch (const Error &error) {
        logFailure(error.number(), error.text());
        return false;
    }
}

/// The event's result is settled by now, whatever becomes of the closing request.
void KELTReportPrinter::leave() {
    send(protocolMessage(CMD_CLOSE));
    end();
}

void KELTReportPrinter::receive(const ReporterReply &reply) {
    switch (reply.kind) {
        case ReporterReply::Done:
            if (reply.code == protocolCode(m_command)) return printNext();
            if (reply.code == CMD_CLOSE && isOpening()) open();  // it ends on an earlier closing request
            return;
        case ReporterReply::Failed:
            return refused(reply);
        case ReporterReply::Closed:
            logReply(reply, m_command.left(3), protocolText(reply.error));
            fail();
            return end();
        case ReporterReply::Unknown:
            return logReply(reply, GetField(reply.text, 0), "Unrecognized message");
    }
}

void KELTReportPrinter::refused(const ReporterReply &reply) {
    logReply(reply, m_command.left(3), protocolText(reply.error));
    if (!isOpening()) {
        fail();
        logFailure(reply.error, reply.text, "KELT/frmMain/sktRadEvavRprtr_ReceiveMessage()");
        return printNext();
    }
    // Anything else is about a report that an earlier event has given up.
    const int about = protocolCode(reply.detail);
    if (about == CMD_OPEN_SCHEDULER || (reply.error == ERR_REPORT_LINK && about != CMD_OPEN_CANNED)) {
        fail();
        leave();
    }
}

void KELTReportPrinter::logReply(const ReporterReply &reply, const QString &code, const QString &remark) {
    LogAppError(reply.sender, code, reply.error, remark.isEmpty() ? reply.text : reply.text + ": " + remark,
                "R", m_services.ErrLogPath);
}
}  // namespace

std::unique_ptr<Run> makeReportRun(const Run::Setting &setting) {
    return std::make_unique<KELTReportPrinter>(setting);
}

}  // namespace scheduler
