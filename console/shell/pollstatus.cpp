#include "pollstatus.h"

#include "common.h"
#include "globals.h"
#include "platform/forms/grid.h"

#include <QHeaderView>
#include <QScreen>

/// Those of the system that no program fills are left out.
static std::vector<GridColumn> columns() {
    const struct {
        const char *field;
        int title;
        int width;
    } shown[] = {
        {"SiteID", 4400, 6},          {"Date", 4401, 10},           {"TransPoll", 4402, 9},
        {"GaugePoll", 4403, 9},       {"Update", 4404, 9},          {"Backup", 4405, 9},
        {"Restore", 4406, 9},         {"SysBackup", 4407, 9},       {"SysRestore", 4408, 9},
        {"Qul2TransImprt", 4409, 12}, {"R410TransImprt", 4410, 12}, {"Memo", 4414, 40},
    };
    std::vector<GridColumn> columns;
    for (const auto &[field, title, width] : shown) columns.push_back({field, text(title), width});
    return columns;
}

frmPollStatus::frmPollStatus(QWidget *parent)
    : Form("frmPollStatus", text(4399), parent), m_db(gWorkspace->open(gDBPath)) {
    m_log.open(m_db.edit("SELECT * FROM SitePollLog ORDER BY Date DESC, SiteID"));
    auto *grid = new Grid("dbgPollStatus", m_log, columns());
    setContent(column({
        grid,
        buttons({
            button("CmdClean", text(512), [this] { DeleteAllRecords(); }),
            cancelButton("cmdCancel", text(502)),
        }),
    }));
    const QSize whole(grid->horizontalHeader()->length() + 60, 500);
    resize(whole.boundedTo(screen()->availableSize() - QSize(20, 60)));
}

void frmPollStatus::DeleteAllRecords() {
    showErrors("frmPollStatus/DeleteAllRecords", [this] { m_db.execute("DELETE FROM SitePollLog"); });
    m_log.refresh();
}
