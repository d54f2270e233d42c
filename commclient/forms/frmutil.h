#pragma once

#include "commclient/core/command.h"
#include "commclient/core/sites.h"
#include "platform/forms/form.h"

class QLabel;
class QProgressBar;
class QPushButton;

namespace commclient {

QString commandTitle(int code);

/// The command dialog: the operator chooses the site and what else the command needs, starts it and sees its
/// progress. Closing it only asks to cancel; its owner removes it.
class frmUtil : public Form {
    Q_OBJECT
public:
    frmUtil(const Command &command, const std::vector<Site> &sites);

    void showProgress(const QString &activity);  // nothing can be chosen from now on

signals:
    void chosen(const commclient::Command &command);
    void cancelled();

protected:
    bool mayClose(Closing) override;

private:
    const Site *site() const;
    void listFiles();
    void browse();
    void showChoice();
    void start();

    Command m_command;
    std::vector<Site> m_sites;
    DropDown *m_site = nullptr;
    DropDown *m_file = nullptr;
    QPushButton *m_browse = nullptr;
    QPushButton *m_start = nullptr;
    QLabel *m_status = nullptr;
    QProgressBar *m_progress;
};

}  // namespace commclient
