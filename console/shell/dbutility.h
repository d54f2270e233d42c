#pragma once

#include <QString>

class Database;
class QWidget;

namespace console {

class frmMain;
struct RegistryInfo;

/// Copies the main database, and those of the scheduler and the archive beside it, to the backup folder.
/// Each copy is the database as it stands at one moment; one that fails leaves the previous copy there.
void HFWBackupDB(RegistryInfo &registry);

/// Both close all other windows first and open afterwards those of the previous run.
void HFWRepairDB(frmMain &main);
void HFWCompactDB(frmMain &main);

/// Marks an account and, where the site controllers work with accounts, its account card as deleted.
/// Deletion types 1 and 3 delete the card; any other one gives it the status code instead. A failure is
/// shown and logged, and leaves both as they were; a missing card is told too, but the account is marked.
void DeleteAnAccount(Database &db, const QString &account, int deletionType, const QString &statusCode);

/// Whether the folder for the backups exists; the operator is asked whether it should be made.
bool hasBackupFolder(const QString &folder, QWidget *parent);

}  // namespace console
