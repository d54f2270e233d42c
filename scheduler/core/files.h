#pragma once

#include <QString>

namespace scheduler {

/// Where the scheduler's databases are.
struct Files {
    QString MainDBFolder;  // with its separator
    QString MainDBName;
    QString DefaultDBPath = MainDBFolder + MainDBName;  // of new events; the operator can choose another
    QString SchedDBPath = MainDBFolder + "KELT.mdb";    // spelled like its backup, which may be put over it
    QString ErrLogPath = MainDBFolder + "KELTerr.mdb";
};

}  // namespace scheduler
