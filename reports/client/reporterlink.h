#pragma once

#include "domain/protocol.h"
#include "platform/messages/messagesocket.h"

#include <QObject>

/// A message from the report runner, taken apart.
struct ReporterReply {
    enum Kind {
        Done,    // "501;302"
        Failed,  // "502;942;cFuel.vsr"
        Closed,  // "149", "149;61;Disk full", "502;149;943;path", or the runner is gone without a word
        Unknown
    };
    Kind kind = Unknown;
    int code = 0;    // Done: of the request
    int error = 0;   // Failed; Closed, where a failure ended the runner
    QString detail;  // what follows the code or the error number
    QString sender;
    QString text;  // the whole message

    static ReporterReply from(const Message &message);
};

/// A program's line to the report runner. Both directions are written to the program's log.
class ReporterLink : public QObject {
    Q_OBJECT
public:
    enum Flags { Report = MessageSocket::Queued, Command = SendQueued, Session = SendQueuedStarting };

    explicit ReporterLink(QObject *parent = nullptr);

    void open(const QString &ownName);  // Error MessageSocket::NameInUse while another program has it
    bool isOpen() const { return !m_socket.name().isEmpty(); }
    QString logDatabase;  // empty: no log

    /// Throws the socket's Error where the request won't arrive. `note` follows it in the log, in brackets.
    void send(const QString &request, int flags, const QString &note = {});

signals:
    void replied(const ReporterReply &reply);

private:
    void take(const Message &message);

    MessageSocket m_socket;
    bool m_talking = false;  // the runner was addressed and hasn't closed since
};

/// The layout of a row of CannedControl: "cCard List.vsr".
QString layoutFileOf(const QString &rptName, const QString &menuItem);
