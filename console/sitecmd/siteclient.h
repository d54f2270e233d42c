#pragma once

#include "commclient/twcomdll.h"
#include "console/shell/sitecommands.h"
#include "conversions.h"

namespace console {

/// The console's road to the sites: hands the operator's commands to the communication client, and
/// follows a poll with its import and its card update.
class SiteClient : public QObject, public SiteCommands {
public:
    SiteClient(frmMain &main, std::unique_ptr<TWComDLL> conduit, ConverterSlot::Maker converter);

    bool isServerLoaded() const override { return mComSvrLoaded; }
    bool isServerBusy() const override { return mComSvrBusy; }
    void leaveServer() override;
    void RequestToGetTransFromTab(const QString &siteId) override;
    void exportTransactions(const QString &condition, bool incomplete) override;

private:
    void provideCommands();
    void listen();
    void handOver(int code, bool showForm, const QString &siteId = {});
    void start(int code, const QString &siteId = {});
    QString siteOnShow() const;

    void commandEnded(const TWComDLL::Result &result);
    void followPoll(const TWComDLL::Result &result);
    void updateCards(const QString &siteId);

    frmMain &m_main;
    Conversions m_conversions;
    const std::unique_ptr<TWComDLL> conduit;
    bool mComSvrLoaded = false;
    bool mComSvrBusy = false;
    bool mTerminalOpen = false;
    bool m_calling = false;  // the status bar says that a site is being called
    bool m_leaving = false;
};

}  // namespace console
