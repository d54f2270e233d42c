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

/// Whether the folder for the backups exists; the operator is asked whether it should be made.
bool hasBackupFolder(const QString &folder, QWidget *parent);

}  // namespace console
