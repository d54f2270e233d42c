/*
 * Keeps one row per site and day in the poll log: finds or adds today's row, puts the result into
 * the column that belongs to the command code, and commits it all as one transaction.
 */
#include "logging.h"

#include "domain/protocol.h"
#include "domain/sitecommands.h"
#include "platform/database/database.h"
#include "platform/system/files.h"

namespace {
struct {
    const char *code;
    const char *column;
} const otherColumns[] = {
    {"116", "CmdFile"},
    {"050", "Qul2TransImprt"},
    {"051", "TW61TransImprt"},
    {"052", "R410TransImprt"},
};

const char *columnOf(const QString &code) {
    for (const auto &[other, column] : otherColumns)
        if (code == other) return column;
    // Null for a command without a column; the caller then stores no result.
    return siteCommand(protocolCode(code)).pollLogColumn;
}
}  // namespace

void LogPollStatus(const QString &siteId, const QString &code, const QString &folder, const QString &database,
                   const QString &comment, const QString &result, const QString &commandFile) {
    // Read once, so that the search and a new row agree even at midnight.
    const QDate today = QDate::currentDate();
    Workspace workspace("LogPollStatus");
    Database db = workspace.open(actualPath(joinPath(folder, database)));
    Transaction transaction(workspace);

    Recordset day = db.edit("SELECT * FROM SitePollLog WHERE SiteID = ? AND Date = ?", siteId, today);
    if (day.eof()) {
        day.add();
        day["SiteID"] = siteId;
        day["Date"] = today;
    }
    if (const char *column = columnOf(code)) day[column] = result;
    if (code == "116") day["CmdFileName"] = commandFile;
    if (!comment.isEmpty()) day["Memo"] = day["Memo"].toString() + "; " + comment;
    // A row that was found but given no value is not being edited, so there is nothing to update.
    if (day.editMode() != Recordset::NoEdit) day.update();
    transaction.commit();
}

void clearPollLog(Database db) {
    db.execute("DELETE FROM SitePollLog");
}
