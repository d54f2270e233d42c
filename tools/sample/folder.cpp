/*
 * Builds the whole sample in order: a helper program makes the folder, the updater component puts
 * a database in it, and then sites, cards and history are written. A failure on the way throws and
 * leaves the folder as it then is.
 */
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "records.h"
#include "schema/dbupdater.h"

#include <QProcess>

namespace sample {

static QString makeDataFolder(const QString &folder) {
    QProcess newfolder;
    newfolder.start(programFolder() + "newfolder", {folder});
    if (!newfolder.waitForFinished(-1) || newfolder.exitCode() != 0)
        throw Error(ErrorNumber::PermissionDenied,
                    "No data folder was made. " + QString::fromLocal8Bit(newfolder.readAllStandardError()));

    const auto updater = createComponent<DBUpdater>();
    updater->HFWDBPath = withSeparator(folder);
    updater->HFWDBName = "HFW.mdb";
    updater->HFWVersion = 4;
    if (updater->Go()) throw Error(updater->ErrorNumber, updater->ErrorText);
    return joinPath(folder, updater->HFWDBName);
}

QString makeSampleFolder(const QString &folder, Fleet &fleet) {
    const QString path = makeDataFolder(folder);
    const Database db = Workspace().open(path);
    // On 10 June this is 7 June. The history ends with that day's poll, and the work after it goes
    // uncollected.
    const QDate lastPoll = QDate::currentDate().addDays(-3);
    writeSites(db, fleet);
    writeCards(db);
    writeHistory(db, fleet, lastPoll.addMonths(-3), lastPoll);
    fleet.work(lastPoll.endOfDay(), QDateTime::currentDateTime());
    return path;
}

}  // namespace sample
