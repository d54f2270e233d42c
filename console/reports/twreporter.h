#pragma once

#include "platform/system/error.h"
#include "reports/client/reporterlink.h"

#include <deque>

namespace console {

/// The console's side of the talk with the report runner. It has the runner open the database before the
/// first request, and again after the runner has gone, and tells the operator what became of each request.
class TWReporter : public QObject {
public:
    TWReporter();

    void showReporter();
    void runReport(const QString &layout, const QString &parameters);
    void printLog(const QString &layout, const QString &database);
    void close();

    bool isOpen() const { return m_state != Closed; }
    bool isBusy() const;  // a canned report is under way

private:
    struct Request {
        QString text;
        int flags;
        bool isHeeded = true;  // False once the console has asked the runner to close
    };

    void CmdForReporter(const Request &request);
    void SendMyMsg(const Request &request);
    void RspForReporter(const ReporterReply &reply);
    void confirmed(const ReporterReply &reply);
    void failed(const ReporterReply &reply);
    void closed(const ReporterReply &reply);
    void ProcessReporterError(int number, const QString &detail);
    void tell(const Error &error, const QString &source);

    ReporterLink m_link;
    enum { Closed, Opening, Open } m_state = Closed;
    std::deque<Request> m_waiting;     // for the database to be opened
    std::deque<Request> m_unanswered;  // the replies come in this order
};

}  // namespace console
