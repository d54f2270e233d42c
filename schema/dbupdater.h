#pragma once

#include <QString>

/// Brings a main database to the current version. Make one with createComponent<DBUpdater>(), set what it
/// needs and call Go() when a program starts: for a current database it returns quickly.
class DBUpdater {
public:
    static constexpr const char *Component = "Ratchet";
    virtual ~DBUpdater() = default;

    QString HFWDBPath;  // the database's folder
    QString HFWDBName;
    QString ErrDBName;   // the caller's logging database; empty: failures are not logged
    int HFWVersion = 0;  // the caller's system mode, 4 in every program

    int ErrorNumber = 0;
    QString ErrorText;

    /// 0 when the database is current afterwards, else ErrorNumber. A failure leaves the database at a
    /// whole version, with "Backup of " and its name beside it as it was before; until somebody
    /// restores or removes that copy, Go() refuses the database with 9001.
    virtual int Go() = 0;
    virtual void CompactDatabase() = 0;
    /// After a success too, ErrorText tells what the operator should know: which tables have lost rows.
    virtual bool RepairSuccessful(const QString &szMDBName) = 0;
    /// The same on any thread, and with an Error that tells why it failed. Gives what the operator should
    /// know.
    virtual QString repair(const QString &path) = 0;

    /// Go() for the database at `path`, as every program does at its start. True: it is current.
    bool update(const QString &path, const QString &logDatabase) {
        const qsizetype name = path.lastIndexOf('/') + 1;
        HFWDBPath = path.left(name);
        HFWDBName = path.mid(name);
        ErrDBName = logDatabase;
        HFWVersion = 4;
        return Go() == 0;
    }
};
