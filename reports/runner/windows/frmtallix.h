#pragma once

#include "platform/forms/form.h"
#include "reports/runner/run.h"

class QListWidget;
class QMenu;

namespace runner {

class ReportWindow;
class RunQueue;

/// The main window, in which an operator picks reports by hand.
class frmTallix : public Form {
public:
    explicit frmTallix(RunQueue &runs);
    ~frmTallix() override;

    /// Takes the database of the settings. False, and the operator knows why: no report can run on it.
    bool ReadDatabaseSettings();
    void setData(const DataFolder &data);

    void setHasClients(bool hasClients);
    void offerChangeOfDatabase();
    void showServing(bool isServing);
    void showFamilyOf(const Run &requested);

protected:
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    struct Choice;
    static const Choice Choices[];

    LayoutItem content();
    void addMenus();
    void SelectReportFamily(const Choice &choice);
    void refresh();
    void showDatabase();
    void chooseErrorLog();
    void showRecent(const QStringList &reports);
    void showRunning();
    void showStatus();

    void runSelected(bool print);
    void run(const QString &report, bool print);
    void fail(const Error &error);
    void checkLog();  // after something was to be written to it
    bool canLink(const DataFolder &data);
    void changeDatabase();
    void setUpPrinter();
    void viewLastReport();

    RunQueue &m_runs;
    DataFolder m_data;
    const Choice *m_family = Choices;
    bool m_hasClients = false;
    bool m_isServing = false;
    bool m_mayChangeDatabase = false;
    QStringList m_recent;
    std::unique_ptr<ReportWindow> m_lastReport;

    QLabel *m_database = nullptr, *m_title = nullptr, *m_status = nullptr;
    QListWidget *m_reports = nullptr;
    DropDown *m_errorLogs = nullptr;
    QMenu *m_help = nullptr;
    QAction *m_changeDatabase = nullptr;
    QList<QAction *> m_recentEntries;
    QList<QWidget *> m_starters;  // all that can start a run
};

}  // namespace runner
