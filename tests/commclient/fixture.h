#pragma once

#include "commclient/conduit.h"
#include "domain/protocol.h"
#include "platform/database/database.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

/// Another program, played by the test. It answers each code with the messages of its script, separated by
/// blanks; "die" closes its socket.
class StandIn : public MessageSocket {
public:
    StandIn(const QString &name, const std::map<int, QString> &script);

    void say(const QString &messages);
    QString codes() const;  // of what it has heard
    QString heardWith(int code) const;

    std::map<int, QString> script;
    QStringList heard;

private:
    void answer(const Message &message);
    QString m_client;
};

/// A communication client on a database with the sites 001 (an R7300 with a gauge on its pass-through port),
/// 002 (an R410) and 003 (without settings), in front of a server that does what it is asked.
class ConduitTest : public testing::Test {
protected:
    ConduitTest();

    void makeClient(int second = 1000);
    /// Hands a command over and waits for its end, and for any second one.
    TWComDLL::Result run(const QString &code, const QString &site = "001");
    TWComDLL::Result outcome();
    static bool happens(const std::function<bool()> &condition);

    QString path(const QString &name) const { return QDir(folder.path()).filePath(name); }
    void write(const QString &name, const QByteArray &content) const;
    QByteArray read(const QString &name) const;
    Database database(const QString &name = "HFW.mdb") { return workspace.open(path(name)); }

    QTemporaryDir folder;
    Workspace workspace;
    StandIn server;
    std::unique_ptr<commclient::Conduit> client;
    QList<TWComDLL::Result> results;
    QStringList events;  // all others
    QStringList told;    // in message boxes
    QMessageBox::StandardButton answer = QMessageBox::Yes;

private:
    const MessageAnswers m_boxes;
};
