/*
 * Finds the files of an old installation that can be imported and brings the selected ones into
 * the main database. ImportOldDB() sends each file to the import that suits it: the station file
 * to importSites(), the other R410 files together to the bank import, and files of the other
 * variants one by one to the card import. Each step returns an ImportResult, from which one
 * overall result is built, and a single outer transaction decides whether anything stays.
 */
#include "oldhalcyondb.h"

#include "converter/cards/bankimport.h"
#include "converter/cards/r410fileio.h"
#include "converter/cards/textimport.h"
#include "converter/core/messages.h"
#include "converter/core/numbers.h"
#include "converter/core/processedfiles.h"
#include "domain/controllers.h"
#include "domain/reservedsite.h"
#include "texts/converter/migration.h"

#include <QDir>

namespace converter {

namespace {
const QString stationFile = "STATION.PAR";

/// False: the id belongs to a site that is no R410.
bool storeSite(Database &db, const QString &id, const R410SiteRecord &site) {
    if (site.SiteNumber >= QString(ReservedSite).toInt()) return false;
    // A site that exists already keeps its name. The query that follows then tells for new and old
    // sites alike whether the id is an R410.
    db.execute(
        "INSERT INTO Site (SiteId, Name, ShortName, System) VALUES (?1, ?2, ?2, ?3) ON CONFLICT DO NOTHING",
        id, "Site " + id, SystemCode::R410);
    if (db.value("SELECT System FROM Site WHERE SiteId = ?", id).toInt() != SystemCode::R410) return false;

    // A phone entry such as "Direct" is no number to dial and is stored as NULL, like an empty
    // one. Unlike the name, phone and login replace what an existing site had.
    const bool isDirect = site.Phone.contains("direct", Qt::CaseInsensitive);
    db.execute(
        "INSERT INTO SiteConnectInfo (SiteID, SitePhone, LogInName)"
        " VALUES (?1, nullif(?2, ''), nullif(?3, ''))"
        " ON CONFLICT DO UPDATE SET SitePhone = excluded.SitePhone, LogInName = excluded.LogInName",
        id, isDirect ? QString() : site.Phone.trimmed(), site.Login.trimmed());
    db.execute("UPDATE SystemSettings SET AnyR410 = TRUE");
    return true;
}

ImportResult importSites(const OldHalcyonDB &old, const ImportJob &job, Workspace &workspace) {
    ImportResult result;
    try {
        // An Error leaves the block before commit() and becomes a failed result, so that the
        // caller can go on with the other files.
        Transaction transaction(workspace);
        Database db = workspace.open(job.database());
        clsR410FileIO reader;
        reader.FileName = job.file();
        bool more = reader.OpenSitesFile(true);
        // A false `more` may also mean a file without sites, so failure is told by the error
        // number alone.
        if (reader.ErrNumber()) throw Error(reader.ErrNumber(), reader.ErrText());
        for (; more; more = reader.MoveToTheNextDefinedSiteInFile()) {
            const R410SiteRecord site = reader.CurrentSiteRecord();
            const QString id = padded(site.SiteNumber, 3);
            if (!storeSite(db, id, site)) {
                job.log("Site " + id + " of " + job.file() + " ignored: its number is in other use.");
                // A refused site is logged but neither counted nor treated as a failure.
                continue;
            }
            ++result.records;
            // The field is set for cards of eight digits, whatever its name says.
            if (!job.R410SystemVersion)
                db.execute("UPDATE Site SET R410NetworkNumber = ?, DadidevIs10Digits = ? WHERE SiteId = ?",
                           old.networkNumber, !old.tenDigits, id);
        }
        transaction.commit();
    } catch (const Error &error) {
        job.log("Error when opening source file: " + numberAndText(error));
        return failed(error);
    }
    job.log(QString::number(result.records) + " site(s) imported from " + job.file());
    return result;
}
}  // namespace

QStringList OldHalcyonDB::availableFiles() const {
    const auto named = [this](const QStringList &patterns) {
        return QDir(folder).entryList(patterns, QDir::Files, QDir::Name | QDir::IgnoreCase);
    };
    // QDir takes an empty path for the current directory, whose files would otherwise be offered.
    if (folder.isEmpty()) return {};
    // The name filters ignore case, so "station.par" is found as well; ImportOldDB() therefore
    // compares without case too.
    return variant == R410 ? named({stationFile}) + GetCardAccountFileList(folder)
                           : named({"*.dta", "BC???", "BC???.*"});
}

// The job is taken by value because its folder and file name are overwritten for the files in
// turn.
ImportResult OldHalcyonDB::ImportOldDB(ImportJob job, Progress &progress) const {
    job.TxtFilePath = folder;
    job.log("Migration of DOS Halcyon data from " + folder + " started");
    ImportResult result;
    qint64 records = 0;
    // Adds up one step. A cancel throws past the commit and so undoes the earlier steps too. Of
    // several failures the first number is kept and all texts are joined: after 5 and then 7, the
    // result is 5 with both texts.
    const auto note = [&](const ImportResult &step, const QString &source) {
        if (progress.cancelRequested()) throw failure(Text::Cancelled);
        records += step.records;
        if (!step.errNumber) return;
        if (result.errNumber)
            result.errText += "\n\n";
        else
            result.errNumber = step.errNumber;
        result.errText += text(Text::NotMigrated).arg(source, step.errText);
    };
    try {
        Workspace workspace;
        Transaction transaction(workspace);
        QStringList banks;
        for (const QString &file : files) {
            job.TxtFileName = file;
            if (variant != R410)
                note(ImportCardsAndAccounts(job, progress, &workspace), file);
            else if (file.compare(stationFile, Qt::CaseInsensitive) == 0)
                note(importSites(*this, job, workspace), file);
            else
                banks += file;
        }
        // The banks wait until the loop is over, so the sites of the station file come in first
        // wherever it stands in the list. Network number "1234" gives the prefix "123400" with ten
        // digits and "1234" with eight.
        if (!banks.isEmpty())
            note(
                ImportFromDOSWizard(job, banks, networkNumber + (tenDigits ? "00" : ""), progress, workspace),
                banks.join(", "));
        // Success without a single record would look like a finished migration, so it is reported
        // as a failure.
        if (records == 0 && !result.errNumber) throw failure(Text::NothingStored, folder);
        transaction.commit();
        if (records > 0 && result.errNumber) result.errText += "\n\n" + text(Text::OthersMigrated);
    } catch (const Error &error) {
        result = failed(error);
    }
    // Stands behind the catch, so that a rolled back migration is logged like a completed one.
    job.log(result.errNumber
                ? "Migration ended with " + QString::number(result.errNumber) + ", " + result.errText
                : "Migration completed.");
    return result;
}

}  // namespace converter
