/*
 * Declares a dialog whose list widgets hold the operator's choice until apply stores it and calls
 * back whoever opened the dialog.
 */
#pragma once

#include "platform/database/database.h"
#include "platform/forms/form.h"
#include "platform/system/texts.h"

class QGroupBox;
class QListWidget;
class QPushButton;

namespace console {

/// Lets the operator choose which of the installed reports the menus offer.
class frmAddRemoveReports : public Form {
public:
    frmAddRemoveReports(Workspace &workspace, const Database &db, std::function<void()> applied,
                        QWidget *parent = nullptr);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    LayoutItem content(bool anyMissing);
    // Creates the widget and stores it in the last argument, which is one of the members below.
    LayoutItem list(const char *name, TextEntry title, TextEntry hint, QListWidget *&list);
    LayoutItem transferButton(const QString &caption, QListWidget *&from, bool all);
    QListWidget *otherThan(const QListWidget *list) const;
    void transfer(QListWidget *from, bool all);
    void UpdateTransferButtons();
    void apply();

    // Has to be the workspace that m_db was opened from, as apply begins its transaction here and
    // writes through m_db.
    Workspace &m_workspace;
    const Database m_db;
    // Called after each commit, so that it reads the new state.
    const std::function<void()> m_applied;
    // The third one stays null where no report is missing its layout.
    QListWidget *m_inMenu = nullptr, *m_notInMenu = nullptr, *m_notInstalled = nullptr;
    std::vector<std::pair<QPushButton *, QListWidget **>> m_transfers;  // and where each takes from
    QGroupBox *m_info = nullptr;
    QLabel *m_hint = nullptr;
    QPushButton *m_apply = nullptr;
};

}  // namespace console
