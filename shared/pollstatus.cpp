#include "logging.h"

#include "platform/database/database.h"
#include "platform/system/files.h"

namespace {
struct {
    const char *code;
    const char *column;
} const columns[] = {
    {"104", "SysBackup"},      {"105", "SysRestore"},     {"106", "Backup"},         {"107", "Update"},
    {"116", "CmdFile"},        {"117", "Restore"},        {"118", "GaugePoll"},      {"201", "TransPoll"},
    {"050", "Qul2TransImprt"}, {"051", "TW61TransImprt"}, {"052", "R410TransImprt"},
};
}  // namespace

void LogPollStatus(const QString &siteId, const QString &code, const QString &folder, const QString &database,
                   const QString &comment, const QString &result, const QString &commandFile) {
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
    for (const auto &[command, column] : columns)
        if (code == command) day[column] = result;
    if (code == "116") day["CmdFileName"] = commandFile;
    if (!comment.isEmpty()) day["Memo"] = day["Memo"].toString() + "; " + comment;
    if (day.editMode() != Recordset::NoEdit) day.update();
    transaction.commit();
}

void clearPollLog(Database db) {
    db.execute("DELETE FROM SitePollLog");
}
