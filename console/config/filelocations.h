#pragma once

#include "console/shell/registry.h"
#include "platform/forms/layout.h"

class QCheckBox;

namespace console {

/// The page of the options that names the main database and says where and how often it is backed up.
class FileLocations : public QObject {
    Q_OBJECT
public:
    explicit FileLocations(const RegistryInfo &registry) : m_shown(registry) {}

    LayoutItem page();
    void markWhatIsMissing();  // of the main database's folder and file

    bool folderExists() const;
    bool databaseExists() const;
    void useDatabase(const QString &path);  // where it is one of ours

    /// The settings with what the page shows. TypeMismatch where the backup frequency is no number.
    RegistryInfo entered(RegistryInfo registry) const;

signals:
    void chosen();  // another database or backup folder

private:
    void browseForDatabase();
    void browseForBackup();

    RegistryInfo m_shown;
    TextField *m_name, *m_folder, *m_backup, *m_frequency;
    QCheckBox *m_prompt;
};

}  // namespace console
