/*
 * Gives the converter's tests a throwaway folder with a filled main database, and capture text to
 * import. The database is built from a template and a text table on first use, and each
 * FleetDatabase copies the result into a temporary folder of its own, so tests can change theirs
 * freely. Jobs, queries, the log and the archive are all reached through paths in that folder, so
 * state passes between calls through files rather than through an open connection.
 */
#include "fleetdatabase.h"

#include "domain/archive.h"
#include "platform/database/bulk.h"
#include "platform/database/schematext.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "schema/dbupdater.h"

#include <QFile>

namespace {
// Each "rows" line names a table and its columns, and the lines below it give the values in that
// order. longPoll() draws on cards 1001 to 1006 and 2001 to 2005, so those must stay here.
constexpr auto fleet = R"(
rows Site SiteId | System
    012 | 7
    007 | 2
    021 | 6
    003 | 5
    004 | 5
rows SiteTanks SiteID | TankID | LGGrp
    003 | 1 |
    003 | 2 |
    012 | 1 |
    012 | 2 |
    012 | 3 | 2
rows Account AcctNum | Qul2Acct
    100200 | 0100
    100300 | 0200
rows Card CardNumber | CardType | AcctNum | ShortName
    1001 | D | 100200 | A RIVERA
    1002 | D | 100200 | J HOLM
    1003 | D | 100200 | T OKAFOR
    1004 | D | 100200 | P NOVAK
    1005 | D | 100200 | L DUBOIS
    1006 | D | 100200 | S IYER
    2001 | V | 100200 | TRUCK 1
    2002 | V | 100200 | TRUCK 2
    2003 | V | 100200 | VAN 3
    2004 | V | 100200 | VAN 4
    2005 | V | 100200 | PICKUP 5
    2006 | V | 100200 | LOADER 6
    3001 | S | 100300 | M BERG
    3002 | S | 100300 | K SATO
    3003 | S | 100300 | H COSTA
)";

/// Built once; each test gets a copy.
QString original() {
    // Static, because the folder is deleted with its object and the copies need the file until the
    // program ends.
    static const QTemporaryDir folder;
    static const QString path = [] {
        const QString path = folder.filePath("HFW.mdb");
        QFile::copy(programFolder() + "hfwtmplt.dat", path);
        const auto updater = createComponent<DBUpdater>();
        updater->HFWDBPath = folder.path();
        updater->HFWDBName = "HFW.mdb";
        updater->HFWVersion = 4;
        if (updater->Go()) throw Error(updater->ErrorNumber, updater->ErrorText);

        Workspace workspace;
        build(workspace.open(path), fleet);
        return path;
    }();
    return path;
}
}  // namespace

FleetDatabase::FleetDatabase() {
    QFile::copy(original(), m_folder.filePath("HFW.mdb"));
}

ImportJob FleetDatabase::job(const QString &file) const {
    ImportJob job;
    job.HFWDBPath = job.TxtFilePath = folder();
    job.HFWDBName = "HFW.mdb";
    job.TxtFileName = file;
    return job;
}

QString FleetDatabase::write(const QString &name, const QByteArray &content) const {
    QFile file(m_folder.filePath(name));
    // Comparing the size also catches a short write.
    if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size())
        qFatal("%s can't be written", qPrintable(name));
    return name;
}

void FleetDatabase::failCommitsAfter(const QString &change) const {
    Database db = open();
    db.execute(
        "CREATE TABLE Trap (Id INTEGER PRIMARY KEY, Next REFERENCES Trap DEFERRABLE INITIALLY DEFERRED)");
    // No row has the Id -1, but the deferred reference lets the changing statement itself succeed,
    // and the violation counts at the commit. This relies on foreign keys being enforced.
    db.execute("CREATE TRIGGER Trap AFTER " + change + " BEGIN INSERT INTO Trap (Next) VALUES (-1); END");
}

void FleetDatabase::archive(const QString &table, const QString &condition) const {
    const QString path = archivePath(job().database());
    QFile::copy(programFolder() + "archTmpl.dat", path);
    Workspace workspace;
    Transaction moving(workspace);
    Database main = workspace.open(job().database());
    // The copy comes before the delete, which removes its source, and one commit covers both.
    copyRows(main, workspace.open(path), table, condition, {});
    main.execute("DELETE FROM " + table + " WHERE " + condition);
    moving.commit();
}

void FleetDatabase::loseArchive(QDate lastDay) const {
    // The main database still names a last archived day while the file is gone.
    setLastArchiveDate(open(), lastDay);
    QFile::remove(archivePath(job().database()));
}

QString FleetDatabase::log() const {
    QFile file(m_folder.filePath("TextLog.Txt"));
    return file.open(QIODevice::ReadOnly) ? fromAnsi(file.readAll()) : QString();
}

QStringList FleetDatabase::rows(const QString &sql) const {
    QStringList rows;
    for (const Row &row : open().read(sql)) {
        QStringList fields;
        for (int i = 0; i < row.size(); ++i) fields << row[i].toString();
        rows << fields.join('|');
    }
    return rows;
}

QByteArray sample(const QString &name) {
    QFile file(QString(SAMPLES "/") + name);
    if (!file.open(QIODevice::ReadOnly)) qFatal("there is no sample %s", qPrintable(name));
    return file.readAll();
}

QByteArray longPoll(int records) {
    QByteArray lines;
    for (int i = 0; i < records; ++i) {
        const QDate day = QDate(2026, 4, 1).addDays(i / 10'000);
        // Ten records a minute from 05:00, so a day's 10,000 end at 21:39. Record 12,345 falls on
        // April 2nd: 300 + 2345 / 10 = 534, or 08:54.
        const int minute = 300 + i % 10'000 / 10;
        lines += QString::asprintf("%s%02d%02d%04d0100%04d%04d%06d??????????0101%08d3859000000%02d\r\n",
                                   qPrintable(day.toString("yyMMdd")), minute / 60, minute % 60, i % 10'000,
                                   1001 + i % 6, 2001 + i % 5, 100'000 + i, 5'000 + i % 60'000, 3 + i % 2)
                     .toLatin1();
    }
    return lines;
}
