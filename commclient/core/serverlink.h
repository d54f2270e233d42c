#pragma once

#include "channel.h"
#include "sitejob.h"

#include <deque>
#include <optional>

namespace commclient {

/// The dialogue with the communication server. Every command walks the same road of steps, from opening
/// the server to leaving it, and takes those that it needs; the table `road` has them all. A site stays
/// connected for the next command, unless the command failed or went to a gauge, until its inactivity
/// time-out has passed.
class ServerLink : public QObject {
    Q_OBJECT
public:
    explicit ServerLink(int second = 1000);  // the milliseconds that its time-outs count in
    ~ServerLink() override;

    /// It ends with one ended(), perhaps before this returns. A command under way is cancelled first.
    void start(const Command &command);
    void cancel();

    /// Hanging up an idle site doesn't count as a command; one that is started meanwhile waits for it.
    bool hasCommand() const { return isBusy() && (!m_run.unasked || !m_waiting.empty()); }
    bool isLeaving() const { return isBusy() && (!m_run.job || !m_waiting.empty()); }  // the site
    bool isTerminalOpen() const { return m_terminalOpen; }
    QString connectedSite() const { return m_site ? m_site->SiteID : QString(); }

signals:
    void ended(const commclient::Result &result);
    void progressed(const QString &activity);
    void deviceBusy(const QString &code, bool busy);
    void serverOpen(bool open);
    void siteConnected(bool connected);
    void terminalOpen(bool open);

private:
    struct Run;
    struct Step;
    static const Step road[];

    bool isBusy() const { return m_step != nullptr; }

    // Which steps a command needs.
    bool goesOn() const;
    bool mustOpen() const;
    bool isNewlyOpen() const;
    bool isNewBatch() const;
    bool mustMakeRoom() const;
    bool mustLogOffFirst() const;
    bool mustConnect() const;
    bool mustLogOn() const;
    bool isNewlyLoggedOn() const;
    bool mustLogOff() const;
    bool mustHangUp() const;
    bool mustClose() const;

    void watchIdleSite();
    void leaveIdleSite();
    void beginNext();
    void begin(const Run &run);
    void walkFrom(const Step *step);
    QString request() const;
    void awaitAnswer();
    void end();

    void take(int code, const QString &field, const QString &detail);
    void stepDone();
    void stepRefused(int number, const QString &detail);  // of an error, or RSP_BUSY
    void stepUnanswered();
    void serverLost();
    void complete();
    void fail(const Failure &failure);
    void note(const Failure &failure);
    void giveUpServer(const Failure &failure);

    void setOpen(bool open);
    void setSite(const std::optional<ConnectRequest> &site);
    void setTerminalOpen(bool open);
    void setWorking(bool working);

    const int m_second;
    Channel m_channel;
    QTimer m_idle;  // runs while a site is connected and nobody uses it
    std::deque<Command> m_waiting;
    const Step *m_step = nullptr;  // whose answer is awaited

    // Where the server stands.
    bool m_open = false;
    std::optional<ConnectRequest> m_site;  // the site that it has connected for us
    bool m_loggedOn = false;
    bool m_terminalOpen = false;
    int m_cancelsUnanswered = 0;

    /// The command under way.
    struct Run {
        Command command;
        bool unasked = false;  // it leaves an idle site, and has no ended()
        std::optional<SiteJob> job = {};
        Result result = {};
        bool opened = false, loggedOn = false;  // by this command
        bool cancelled = false;
        bool done = false;             // the server has completed the command's own request
        bool awaitsSuccessor = false;  // the server was ending; a new one is opened
        bool secondTry = false;        // the first connect was refused
        bool working = false;
        int logOnsAgain = 0;
        int records = 0;
    } m_run;
};

}  // namespace commclient
