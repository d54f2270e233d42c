/*
 * Raises a main database version by version. The outer run picks the step for the stored version,
 * take carries it out in a transaction together with the new version number, and the inner run
 * applies a stage's changes to the main, the scheduler's or the archive database.
 */
#include "migration.h"

#include "texts.h"

#include "domain/archive.h"
#include "platform/system/files.h"
#include "texts/schema/updater.h"

#include <QFileInfo>

namespace schema {

namespace {
const char *const versionProperty = "DBVersion";
constexpr int purgingVersion = 4;  // the next step removes deleted records; it may wait for another time

// The position is the version a step starts from, so the order has to stay without gaps: steps[6]
// leads from 6 to 7.
std::vector<Step> allSteps(int systemMode) {
    std::vector<Step> steps = stepsTo6(systemMode);
    steps.push_back(stepTo7());
    for (Step &step : stepsTo10()) steps.push_back(std::move(step));
    return steps;
}
}  // namespace

int Migration::version() {
    return doing(text(Text::CannotCheckVersion), [&] {
        if (const auto stored = storedVersion(m_db)) return *stored;
        // A database without the property counts as version 0 and gets it written, so this call
        // can change the database; storedVersion() only reads.
        Schema(m_db).setProperty(versionProperty, 0);
        return 0;
    });
}

std::optional<int> Migration::storedVersion(const Database &db) {
    const auto stored = Schema(db).findProperty(versionProperty);
    return stored ? std::optional(stored->toInt()) : std::nullopt;
}

QString Migration::run(int systemMode, int upTo) {
    const std::vector<Step> steps = allSteps(systemMode);
    // The version is read again after each step, since another program may have moved it on. From
    // 3 with upTo 5, steps[3] and steps[4] are taken.
    for (int from = version(); from >= 0 && from < upTo; from = version()) {
        if (from == purgingVersion && systemMode == 0) break;
        try {
            take(steps[from], from);
        } catch (const Error &error) {
            // Only the purging step may fail without an exception: its error is returned as text,
            // and the database stays at version 4.
            if (from != purgingVersion) throw;
            return error.text();
        }
    }
    return {};
}

void Migration::take(const Step &step, int from) {
    Transaction transaction(m_workspace);
    // Checked inside the transaction, so that no other program can take the step between the check
    // and the changes.
    if (version() != from) return;  // another program has taken it meanwhile
    for (const Stage &stage : step.stages) run(stage, text(stage.text) + text(step.text));
    doing(text(Text::CannotSetVersion) + QString::number(from + 1) + ").", [&] {
        // Committed together with the changes, so the number can't claim a step that was undone.
        Schema(m_db).setProperty(versionProperty, from + 1);
        transaction.commit();
    });
}

/// The scheduler's and the archive database change before the main one commits. Should that fail, the
/// step comes again and accepts what it finds done.
void Migration::run(const Stage &stage, const QString &what) {
    Database db = m_db;
    // The other databases are opened in a workspace of their own, outside the main one's
    // transaction.
    Workspace ownWorkspace;
    if (stage.file != File::Main) {
        const QString file = fileOf(stage);
        // A missing scheduler's or archive database has nothing to change, so the stage is
        // skipped.
        if (!fileExists(file)) return;
        db = doing(what, [&] { return ownWorkspace.open(actualPath(file)); });
    }
    for (const Change &change : stage.changes) {
        try {
            change(db);
        } catch (const Error &error) {
            // An accepted error counts as done, and the next change follows. Others keep their
            // number and get the step's description added.
            const auto &accepted = stage.accepted;
            if (std::find(accepted.begin(), accepted.end(), error.number()) == accepted.end())
                throw Error(error.number(), error.text() + what);
        }
    }
}

QString Migration::fileOf(const Stage &stage) const {
    const QFileInfo main(m_db.path());
    // For "D:/data/main.mdb" the scheduler's database is "D:/data/kelt.mdb".
    return stage.file == File::Scheduler ? joinPath(main.absolutePath(), "kelt.mdb")
                                         : archivePath(main.absoluteFilePath());
}

}  // namespace schema
