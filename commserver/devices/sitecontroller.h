#pragma once

#include "controllerline.h"
#include "operation.h"

namespace commserver {

/// What the dialogues with all site controllers share: log-on, poll, backup and restore. A family adds
/// its vocabulary, the form of its files, and what only it can do.
class SiteController : public clsDevice {
public:
    DeviceReply DispatchCommand(const DeviceCommand &command) final;

protected:
    SiteController(DeviceHost &host, const Vocabulary &words)
        : clsDevice(host), m_words(words), m_line(host.link(), words, *this) {}

    /// Gives the reply's code. A family adds its own commands.
    virtual int carryOut(const DeviceCommand &command);
    /// Does work that needs a log-on, from the controller's prompt on.
    int operate(const DeviceCommand &command, const std::function<void(Operation &)> &work);
    void awaitReady();

    /// How many records of the list of transactions come before the first transaction.
    virtual int headerLength() const = 0;
    /// What the capture file gets for the list; an Error where it is none that could be imported.
    virtual QByteArrayList captureLines(const QByteArrayList &list, const ConnectRequest &request) const = 0;
    virtual void backUpCards(Operation &operation) = 0;
    virtual void restoreCards(Operation &operation) = 0;

    QByteArrayList receiveBackup(Operation &operation, const QByteArray &command);
    void sendBackup(Operation &operation, const QByteArray &command, const QByteArrayList &records);

    static constexpr char backupEnd[] = "//";
    const Vocabulary &m_words;
    ControllerLine m_line;

private:
    QByteArray findPrompt(int patience);
    void logOn(const ConnectRequest &request);
    void logOff();
    void poll(Operation &operation);
    void clearUpTo(const QByteArray &record);
    void releaseUpTo(const QByteArray &record, const QByteArray &command, const QString &verb);
    void backUpSystem(Operation &operation);
    void restoreSystem(Operation &operation);
    bool isSystemBackup(const QByteArrayList &records) const;

    bool m_loggedOn = false;
};

}  // namespace commserver
