/*
 * Works through an event's command files by way of the shared client, one file at a time.
 * ExecuteHCLink sends the first file of the list; the client's status callback leads to fileDone,
 * which removes that file and calls ExecuteHCLink again. When the list is empty, it sends the
 * close command and ends the run. The callbacks belong to the run: the constructor sets them and
 * the destructor takes them back.
 */
#include "commclient/twcomdll.h"
#include "domain/protocol.h"
#include "run.h"

namespace scheduler {

namespace {
constexpr char OwnSocket[] = "Skt_KELTHC";

/// Has the command-file program run the event's files, one after the other, also after one has failed.
class KELTHarborClerk : public Run {
public:
    explicit KELTHarborClerk(const Setting &setting);
    ~KELTHarborClerk() override;

private:
    void begin() override { ExecuteHCLink(); }
    void interrupt() override;

    void ExecuteHCLink();
    void send(int command, const QString &remark);
    void fileDone(bool success);
    QString forFile() const { return m_files.isEmpty() ? QString() : " for file: " + m_files.first(); }

    QStringList m_files;  // the first is the one under way
    // The last command sent; the client's answers are logged under it.
    QString m_command;
    bool m_opened = false;
};

KELTHarborClerk::KELTHarborClerk(const Setting &setting)
    : Run(setting, "ExecuteHCLink"), m_files(m_event.Parameters.split(',')) {
    TWComDLL &client = m_services.client;
    client.HCLoaded = [this] { m_opened = true; };
    client.HCFileProcessStatus = [this](bool success) { step([&] { fileDone(success); }); };
    client.HCBusyWithCmdFile = [this](const QString &file) {
        logMessage(
            ClientOrigin, m_command,
            "Event HCBusyWithCmdFile raised in my code (" + file + "), dont know what to do with it...");
    };
    // In a normal run end() was already called when the close command was sent, so only a run that
    // is being stopped ends here.
    client.HCClosed = [this] {
        m_opened = false;
        logMessage(ClientOrigin, m_command, "Harbor Clerk closed");
        if (isStopping()) step([this] { end(); });
    };
}

// The callbacks hold this object and the client outlives it, so one left in place would call into
// a destroyed run.
KELTHarborClerk::~KELTHarborClerk() {
    TWComDLL &client = m_services.client;
    client.HCLoaded = client.HCClosed = nullptr;
    client.HCFileProcessStatus = nullptr;
    client.HCBusyWithCmdFile = nullptr;
}

// With the files a and b it is called three times: it sends a, then b, then the close command,
// without waiting for the program to close.
void KELTHarborClerk::ExecuteHCLink() {
    send(m_files.isEmpty() ? CMD_CLOSE : CMD_PROCESS_FILE, forFile());
    if (m_files.isEmpty()) end();
}

void KELTHarborClerk::send(int command, const QString &remark) {
    m_command = protocolMessage(command);
    logMessage(
        OwnOrigin, m_command,
        m_command + " sending to Conduit.DLL (calling StartHCLink)" + remark + " [" + m_event.Name + "]");
    // value(0) gives an empty name when no file is left, as with the close command.
    preparedClient().StartHCLink(m_command, OwnSocket, m_files.value(0));
    logMessage(OwnOrigin, m_command, m_command + " sent to Conduit.DLL (returned from StartHCLink)" + remark);
}

void KELTHarborClerk::fileDone(bool success) {
    // This check must come first: interrupt empties the list, and removeFirst needs an entry.
    if (isStopping()) return;
    logMessage(ClientOrigin, m_command,
               QString(success ? "SUCCESS" : "FAILED") + " received from Conduit.DLL" + forFile());
    // A failure marks the run and the next file still follows.
    if (!success) fail();
    m_files.removeFirst();
    ExecuteHCLink();
}

// If the program hasn't reported itself loaded, there is nothing to close and the run ends at
// once. Otherwise the remaining files are dropped and the run waits for HCClosed, with the
// watchdog started before the close command goes out.
void KELTHarborClerk::interrupt() {
    if (!m_opened) return end();
    m_files.clear();
    StartWatchDog(1);
    send(CMD_CLOSE, ", cancel processing before exiting app...");
}
}  // namespace

std::unique_ptr<Run> makeCmdFileRun(const Run::Setting &setting) {
    return std::make_unique<KELTHarborClerk>(setting);
}

}  // namespace scheduler
