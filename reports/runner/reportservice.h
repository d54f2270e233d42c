#pragma once

#include "platform/messages/messagesocket.h"
#include "run.h"

#include <map>

namespace runner {

/// Serves the console and the scheduler: their requests in the order of the queue, one at a time, and
/// each with exactly one reply. It shows nothing, so nothing here waits for an operator.
class ReportService : public QObject {
public:
    /// The program around it.
    class Host {
    public:
        virtual ~Host() = default;
        virtual void start(const Run &run, const Run::Done &done) = 0;
        virtual bool isRunning() const = 0;
        virtual void showWindow(const DataFolder &data) = 0;
        virtual bool isInteractive() const = 0;  // the operator has the program, and no client
        virtual void serving() = 0;              // a request's turn has come
        virtual void served() = 0;               // a request has its reply, or a client has gone
    };

    explicit ReportService(Host &host);

    bool listen();    // False: another runner does
    void handOver();  // asks the other runner to show itself

    bool hasClients() const { return !m_clients.empty(); }
    bool isIdle() const { return !m_request && !m_socket.waiting(); }
    void sayGoodbye(const QString &reason);  // to all clients, when the system ends the program

private:
    struct Refusal {
        int number;
        QStringList details = {};  // follow the number in the reply
        QString notice = {};       // for the log, if it is to know
    };

    void serveNext();
    void serve();
    void refuseImmediate(const Message &message);

    void open();
    void showWindow();
    void runReport();
    void runErrorReport();
    Run runOf(const QString &layout, bool print, bool isValid) const;
    void start(const Run &run);
    void finish(const std::optional<Error> &failure);

    void confirm();
    void refuse(const Refusal &refusal);
    void reply(const QString &text);
    void send(const QString &client, const QString &text, int flags);
    QString field(int number) const;  // of the request that is being served
    DataFolder dataOf(const QString &client) const;

    Host &m_host;
    MessageSocket m_socket;
    std::map<QString, DataFolder> m_clients;  // by the names of their sockets
    std::optional<Message> m_request;
    DataFolder m_data;  // of its sender
};

}  // namespace runner
