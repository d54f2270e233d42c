#pragma once

#include "importsummary.h"
#include "platform/system/progress.h"
#include "texts/converter/imports.h"

#include <functional>

namespace converter {

/// What an import works on, as the callers of the component set it.
struct ImportJob {
    QString HFWDBPath;  // the main database: its folder and name
    QString HFWDBName;
    QString TxtFilePath;  // the file to read: its folder and name
    QString TxtFileName;
    bool R410SystemVersion = false;
    bool IgnoreCardAccountChecking = false;

    QString database() const;
    QString file() const;
    void log(const QString &text) const;  // in the text log beside the database
};

struct ImportResult {
    int errNumber = 0;  // Text::Cancelled after a cancel
    QString errText;
    qint64 bytesRead = 0;
    qint64 records = 0;  // that an import of cards or sites has stored
};

/// How the component runs work on the converter's thread, under a caption, with or without its dialog.
using RunWork = std::function<ImportResult(TextEntry caption, bool showDialog,
                                           const std::function<ImportResult(Progress &)> &work)>;

/// The imports. Each stands wholly in the database or, after a failure or a cancel, not at all, and
/// leaves lines in the text log. They know no window and may run on a thread of their own.

/// Brings a capture file into Transactions and TransIncomplete, in a workspace of its own or in that
/// of a conversion that it belongs to.
ImportResult ImportTransactions(const ImportJob &job, Progress &progress, Workspace *workspace = nullptr);

/// Moves the incomplete transactions that have become valid into Transactions.
ImportResult ImportIncomplete(const ImportJob &job, Progress &progress);

/// Brings a gauge report into SiteTankInventory and SiteTankDeliveries.
ImportResult ImportGauge(const ImportJob &job, Progress &progress);

// What the imports share.

/// Where there is no file to read: a log line and an empty summary.
ImportResult nothingToImport(const ImportJob &job, ImportSummary::Type type);
/// Leaves the summary in the text log and in TransProcessed. One that can't be written doesn't end the run.
void WriteSummaryRecord(const ImportJob &job, Database &db, const ImportSummary &summary);
ImportResult failed(const Error &error);

/// The line of a polled file at which its import stops.
struct Place {
    int lineNumber = 0;
    QString line;
    QString siteId;  // empty where the line belongs to none
};
/// The failure with its place and the way out, for the operator, who sees nothing but its text.
Error atPlace(const Error &error, const ImportJob &job, const Place &place);
QString numberAndText(const Error &error);

}  // namespace converter
