#include "converter/cards/cardupdate.h"

#include <QCoreApplication>

using namespace converter;

/// import_program FOLDER [FILE]: imports a capture file or, without one, builds the card update files. A test
/// kills it on the way.
int main(int argc, char *argv[]) {
    QCoreApplication application(argc, argv);
    ImportJob job;
    job.HFWDBPath = job.TxtFilePath = application.arguments().value(1);
    job.HFWDBName = "HFW.mdb";
    job.TxtFileName = application.arguments().value(2);
    Progress progress;
    const ImportResult result =
        job.TxtFileName.isEmpty() ? CreateCardUpdate(job, {}, progress) : ImportTransactions(job, progress);
    return result.errNumber ? 1 : 0;
}
