/*
 * Shows the poll log in a grid, newest first, and lets the operator clear it. The constructor
 * opens m_log before it builds the grid on it, with the fields that columns() names. The clear
 * button empties the log through m_db, so DeleteAllRecords() must then refresh m_log, which still
 * stands on the old rows.
 */
#include "pollstatus.h"

#include "common.h"
#include "platform/forms/emphasis.h"
#include "platform/forms/grid.h"
#include "shared/logging.h"
#include "texts/console/shell.h"

#include <QHeaderView>
#include <QScreen>

namespace console {

/// Columns that no program fills are left out.
static std::vector<GridColumn> columns() {
    // A result is one letter. Its title takes two lines, which leaves room for the comment on a small screen.
    const auto result = [](const char *field, TextEntry title) {
        QString lines = text(title);
        // Breaks at the last space only, so a title of three words has two on its first line.
        return GridColumn{field, lines.replace(lines.lastIndexOf(' '), 1, '\n')};
    };
    return {
        {"SiteID", text(Text::PollSite)},           {"Date", text(Text::PollDate), 10},
        result("TransPoll", Text::TransactionPoll), result("GaugePoll", Text::GaugePoll),
        result("Update", Text::CardUpdate),         result("Backup", Text::CardBackup),
        result("Restore", Text::CardRestore),       result("SysBackup", Text::SystemBackup),
        result("SysRestore", Text::SystemRestore),  result("Qul2TransImprt", Text::Quill2Import),
        result("R410TransImprt", Text::R410Import), {"Memo", text(Text::StatusComment)},
    };
}

frmPollStatus::frmPollStatus(const Database &db, QWidget *parent)
    : Form("frmPollStatus", text(Text::PollStatusTitle), parent), m_db(db) {
    m_log.open(m_db.edit("SELECT * FROM SitePollLog ORDER BY Date DESC, SiteID"));
    auto *grid = new Grid("dbgPollStatus", m_log, columns());
    grid->setItemDelegate(new Emphasis({"F"}, grid));
    setContent(column({
        grid,
        buttons({
            button("CmdClean", text(Text::ClearLog), [this] { DeleteAllRecords(); }),
            cancelButton("cmdCancel", text(Text::Cancel)),
        }),
    }));
    // The last column is the comment; it is fitted first because the header's length, read next,
    // includes it.
    grid->resizeColumnToContents(int(grid->columns().size()) - 1);
    const QSize whole(grid->horizontalHeader()->length() + 60, 500);
    // The smaller measure wins on each side: 1260 by 500 on a free area of 1024 by 728 becomes
    // 1004 by 500.
    resize(whole.boundedTo(screen()->availableSize() - QSize(20, 60)));
}

void frmPollStatus::DeleteAllRecords() {
    showErrors("frmPollStatus/DeleteAllRecords", [this] { clearPollLog(m_db); });
    m_log.refresh();
}

}  // namespace console
