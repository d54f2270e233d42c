/*
 * Passes commands for the sites to the communication client and reacts to what it reports back.
 * Commands that must wait their turn go through `handOver`, which drops them while the server is
 * busy or a site is being called; `start` sends without asking. The callbacks set in `listen` keep
 * the state flags, and the end of a command arrives in `commandEnded`. A successful poll goes on
 * from there to `followPoll`, which queues the import and then the card update, and that update is
 * a new command through `handOver`.
 */
#include "siteclient.h"

#include "console/shell/common.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/recordeditor.h"
#include "console/shell/systemsettings.h"
#include "domain/protocol.h"
#include "platform/forms/datasource.h"
#include "platform/forms/operation.h"
#include "platform/forms/steps.h"
#include "platform/forms/waits.h"
#include "shared/logging.h"
#include "texts/console/sitecmd.h"

namespace console {

namespace {
// The flag says whether the command goes to the site that the record editor shows. The others pass
// an empty site ID.
constexpr struct {
    Command item;
    int code;
    bool forSiteOnShow;
} SiteItems[] = {
    {Command::mnuUtilSBackup, CMD_SYS_BACK, false},  {Command::mnuUtilRestore, CMD_SYS_RESTORE, false},
    {Command::mnuUtilCBackup, CMD_CARD_BACK, false}, {Command::mnuUtilCRestore, CMD_CARD_RESTORE, false},
    {Command::mnuUtilPoll, CMD_CAPTURE, true},       {Command::mnuUtilPollGauge, CMD_ATG_POLL, true},
};

// Anything but success is logged as "F", a cancel included, though its comment names the operator.
// A reason is added only to a success.
void writePollLog(const TWComDLL::Result &result) {
    const bool passed = result.Status == TWComDLL::Success;
    QString comment = protocolName(result.exeCmd.toInt()) + " HFW";
    if (result.Status == TWComDLL::Cancelled) comment += " User canceled!";
    if (passed && !result.Reason.isEmpty()) comment += ": " + result.Reason;
    LogPollStatus(result.SiteID, result.exeCmd, gDBFolder, gDBName, comment, passed ? "P" : "F");
}
}  // namespace

SiteClient::SiteClient(frmMain &main, std::unique_ptr<TWComDLL> client, ConverterSlot::Maker converter)
    : m_main(main), m_conversions(main, std::move(converter)), conduit(std::move(client)) {
    setObjectName("frmMain");
    conduit->CommandProcesserOwnerShip = "HFW";
    provideCommands();
    listen();
}

void SiteClient::provideCommands() {
    Commands &commands = m_main.commands();
    for (const auto &entry : SiteItems)
        commands.provide(entry.item, [this, entry] {
            handOver(entry.code, true, entry.forSiteOnShow ? siteOnShow() : QString());
        });
    commands.provide(Command::mnuUtilOpenTerminal, [this] {
        // While a terminal is open the command does nothing.
        if (!mTerminalOpen) handOver(CMD_OPEN_TERMINAL, true);
    });
    // Goes around `handOver`, so that the operator can disconnect while the server is busy.
    commands.provide(Command::Disconnect, [this] { start(CMD_LOGOFF); });
}

void SiteClient::listen() {
    const auto showTerminal = [this](bool open) {
        m_main.commands().setChecked(Command::OpenTerminal, mTerminalOpen = open);
    };
    conduit->ComServerBusy = [this](const QString &, bool busy) { mComSvrBusy = busy; };
    conduit->ComSrvHasBeenLoaded = [this] { mComSvrLoaded = true; };
    // A server that has closed is not busy either. If the flag stayed set, `handOver` would drop
    // the commands that follow.
    conduit->ComSrvHasBeenClosed = [this] { mComSvrLoaded = mComSvrBusy = false; };
    conduit->ComSvrSiteConnected = [this] { m_main.commands().setEnabled(Command::Disconnect, true); };
    conduit->ComSvrSiteDisconnected = [this] { m_main.commands().setEnabled(Command::Disconnect, false); };
    conduit->ComTerminalOpened = [=] { showTerminal(true); };
    conduit->ComTerminalClosed = [=] { showTerminal(false); };
    conduit->ComSvrExecutionStatus = [this](const TWComDLL::Result &result) { commandEnded(result); };
}

void SiteClient::RequestToGetTransFromTab(const QString &siteId) {
    handOver(CMD_CAPTURE, false, siteId);
}

void SiteClient::exportTransactions(const QString &condition, bool incomplete) {
    m_conversions.exportTransactions("frmtabs/transCmdExportData_Click", condition, incomplete);
}

void SiteClient::leaveServer() {
    // Set before the command is sent, so that a poll which ends while the server closes no longer
    // starts an import or a card update. It is not taken back.
    m_leaving = true;
    start(CMD_CLOSE);
}

void SiteClient::handOver(int code, bool showForm, const QString &siteId) {
    conduit->LogCommunication = SystemSettingsFlags.LogCom;
    conduit->ShowFormRequested = showForm;
    if (mComSvrBusy || m_calling) return;
    // Without the server's form, the status bar is the sign that something happens. The flag also
    // holds back further commands until this one has ended, even before the server reports itself
    // busy.
    m_calling = !showForm;  // the server's own window may take a while to come
    if (m_calling) ShowStatusText(text(Text::Calling).arg(siteId), true);
    start(code, siteId);
}

// Names the database anew for each command, so that the client works on the one that is open now.
void SiteClient::start(int code, const QString &siteId) {
    conduit->myDataBaseName = gDBName;
    conduit->myDataBasePath = gDBFolder;
    conduit->myErrDataBase = gErrDBPath;
    conduit->StartComLink(protocolMessage(code), "Skt_HFWCom", siteId);
}

// Empty when there is no editor or its site list has no row.
QString SiteClient::siteOnShow() const {
    RecordEditor *editor = m_main.recordEditor();
    if (!editor) return {};
    DataSource &sites = editor->source(RecordEditor::Sites);
    return sites.hasRow() ? sites.rows()["SiteId"].toString() : QString();
}

void SiteClient::commandEnded(const TWComDLL::Result &result) {
    // Holds its own copy of the result, as the log may be written after this call has returned.
    const auto log = [result] {
        if (result.NeedLogIn)
            logErrors("frmMain/conduit_ComSvrExecutionStatus", [&] { writePollLog(result); });
    };
    // The entry waits while long work is running; the flags below do not, so the next command can
    // be given at once.
    if (isLongWorkRunning())
        whenIdle(this, log);
    else
        log();
    const int code = result.exeCmd.toInt();
    if (code != CMD_LOGOFF) {  // the operator may have declined to disconnect
        mComSvrBusy = false;
        // Clears the status bar only if a call of `handOver` had put its text there.
        if (std::exchange(m_calling, false)) ShowStatusText({});
    }
    if (result.Status == TWComDLL::Success && (code == CMD_CAPTURE || code == CMD_ATG_POLL))
        followPoll(result);
}

void SiteClient::followPoll(const TWComDLL::Result &result) {
    const bool ofGauge = result.exeCmd.toInt() == CMD_ATG_POLL;
    const bool imports = SystemSettingsFlags.AutoImportAfterDwnld;
    // A gauge poll never leads to a card update. After a poll of transactions, either the result
    // or the settings can ask for one.
    const bool updates = !ofGauge && (result.bUpdateCards || SystemSettingsFlags.UpdateCards);
    // The converter is asked about last, as that may show a message, which would be out of place
    // when there is nothing to do.
    if (m_leaving || !(imports || updates) || ConverterSlot::refusesAsTaken()) return;
    // The client is still reporting at this point, so the work is put off. The operator may leave
    // before it starts, and so `m_leaving` is read again.
    whenIdle(this, [=, this] {
        if (m_leaving) return;
        if (imports && ofGauge) m_conversions.importGauge();
        if (imports && !ofGauge) m_conversions.ImportTransactions(result.systype);
        // Waits in the queue behind the refresh and the summary of the import, so that the card
        // files are built from a settled state. Without an import it takes the same way.
        if (updates) m_conversions.afterRefresh([=, this] { updateCards(result.SiteID); });
    });
}

void SiteClient::updateCards(const QString &siteId) {
    // Leaving is checked once more, as time has passed in the queue. Nothing is sent when
    // `buildCardUpdates` refuses.
    if (!m_leaving && m_conversions.buildCardUpdates()) handOver(CMD_UPDATE_CARD, false, siteId);
}

}  // namespace console
