#include "pollstatus.h"

#include "common.h"
#include "platform/forms/grid.h"
#include "texts/console/shell.h"

#include <QHeaderView>
#include <QScreen>

namespace console {

/// Those of the system that no program fills are left out.
static std::vector<GridColumn> columns() {
    const struct {
        const char *field;
        TextEntry title;
        int width;
    } shown[] = {
        {"SiteID", Text::PollSite, 6},
        {"Date", Text::PollDate, 10},
        {"TransPoll", Text::TransactionPoll, 9},
        {"GaugePoll", Text::GaugePoll, 9},
        {"Update", Text::CardUpdate, 9},
        {"Backup", Text::CardBackup, 9},
        {"Restore", Text::CardRestore, 9},
        {"SysBackup", Text::SystemBackup, 9},
        {"SysRestore", Text::SystemRestore, 9},
        {"Qul2TransImprt", Text::Quill2Import, 12},
        {"R410TransImprt", Text::R410Import, 12},
        {"Memo", Text::StatusComment, 40},
    };
    std::vector<GridColumn> columns;
    for (const auto &[field, title, width] : shown) columns.push_back({field, text(title), width});
    return columns;
}

frmPollStatus::frmPollStatus(const Database &db, QWidget *parent)
    : Form("frmPollStatus", text(Text::PollStatusTitle), parent), m_db(db) {
    m_log.open(m_db.edit("SELECT * FROM SitePollLog ORDER BY Date DESC, SiteID"));
    auto *grid = new Grid("dbgPollStatus", m_log, columns());
    setContent(column({
        grid,
        buttons({
            button("CmdClean", text(Text::ClearLog), [this] { DeleteAllRecords(); }),
            cancelButton("cmdCancel", text(Text::Cancel)),
        }),
    }));
    const QSize whole(grid->horizontalHeader()->length() + 60, 500);
    resize(whole.boundedTo(screen()->availableSize() - QSize(20, 60)));
}

void frmPollStatus::DeleteAllRecords() {
    showErrors("frmPollStatus/DeleteAllRecords", [this] { m_db.execute("DELETE FROM SitePollLog"); });
    m_log.refresh();
}

}  // namespace console
