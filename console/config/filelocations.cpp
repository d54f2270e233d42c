/*
 * Builds the options page for the main database and its backups, and keeps what is chosen there.
 * The paths live in m_shown, a copy of the registry settings; their boxes only display them,
 * sometimes with a remark, and are not read back. The backup frequency and the overwrite prompt
 * are read from their controls when entered() merges everything into the settings to be saved.
 * page() has to run before the methods that touch the controls, as it sets the pointers to them.
 */
#include "filelocations.h"

#include "console/shell/common.h"
#include "console/shell/folderpicker.h"
#include "domain/datafolder.h"
#include "platform/system/files.h"
#include "texts/console/databases.h"
#include "texts/console/options.h"
#include "texts/domain/folder.h"

#include <QCheckBox>
#include <QFileDialog>

namespace console {

/// With a remark it is shown in red.
static void show(TextField *box, const QString &value, const QString &remark = {}) {
    // The remark becomes part of the box's text, which is why the text can't serve as a path.
    box->setText(value + remark);
    box->setToolTip(box->text());
    // A fresh palette also removes the red of an earlier call once the value is shown without a
    // remark.
    QPalette colours;
    if (!remark.isEmpty()) colours.setColor(QPalette::Text, Qt::red);
    box->setPalette(colours);
}

LayoutItem FileLocations::page() {
    const LayoutItem page = column({
        group("fraActiveDB", text(Text::ActiveDatabase),
              {
                  row({textField("txtDBName", text(Text::DefaultDatabaseName)).readOnly().to(m_name),
                       button("cmdBrowser1", text(Text::OptionsBrowse), [this] { browseForDatabase(); })}),
                  textField("txtDBPath", text(Text::DefaultDatabasePath)).readOnly().to(m_folder),
              }),
        group("fraBackup", text(Text::BackupTo),
              {
                  row({textField("txtBackUpPath", text(Text::BackupDatabasePath)).readOnly().to(m_backup),
                       button("cmdbrowser2", text(Text::BackupBrowse), [this] { browseForBackup(); })}),
                  row({textField("txtFrequency", text(Text::BackupFrequency), 2)
                           .wholeNumber()
                           .tip("How Many Days for backing up the database")
                           .to(m_frequency),
                       plainText("lblDays", text(Text::BackupDays))}),
                  checkBox("chkPrompt", text(Text::PromptToOverwrite)).to(m_prompt),
              }),
    });
    // The boxes exist only after the layout above has been built, so they are filled here.
    show(m_name, m_shown.AssignDefaltDBName);
    show(m_folder, m_shown.AssignTheDBPath);
    show(m_backup, m_shown.AssignBackupPath);
    m_frequency->setText(QString::number(m_shown.AssignBkpFrequency));
    m_prompt->setChecked(m_shown.AssignReqPrompt);
    return page;
}

// Settings that are empty get no remark. A missing folder makes databaseExists() false as well, so
// then both boxes turn red.
void FileLocations::markWhatIsMissing() {
    if (!m_shown.AssignTheDBPath.isEmpty() && !folderExists())
        show(m_folder, m_shown.AssignTheDBPath, text(Text::InvalidPathRemark));
    if (!m_shown.AssignDefaltDBName.isEmpty() && !databaseExists())
        show(m_name, m_shown.AssignDefaltDBName, ' ' + text(Text::NotFoundRemark));
    if (m_shown.AssignBkpFrequency == 0) m_frequency->clear();
}

bool FileLocations::folderExists() const {
    return !m_shown.AssignTheDBPath.isEmpty() && QFileInfo(actualPath(m_shown.AssignTheDBPath)).isDir();
}

bool FileLocations::databaseExists() const {
    return folderExists() && !m_shown.AssignDefaltDBName.isEmpty() &&
           fileExists(joinPath(m_shown.AssignTheDBPath, m_shown.AssignDefaltDBName));
}

void FileLocations::browseForDatabase() {
    const QString start = folderExists()
                              ? actualPath(joinPath(m_shown.AssignTheDBPath, m_shown.AssignDefaltDBName))
                              : m_shown.AssignDefaltDBName;
    const QString path = QFileDialog::getOpenFileName(m_name->window(), text(Text::SelectADatabase), start,
                                                      text(Text::DatabaseFilter));
    // A cancelled file dialog returns an empty path and leaves the choice as it was.
    if (!path.isEmpty()) useDatabase(path);
}

// The checks run in order and the first to fail ends the call with its message. m_shown changes
// only after all of them, so a refused file leaves the page as it was and emits nothing.
void FileLocations::useDatabase(const QString &path) {
    if (!CanOpenDatabase(path, "SystemSettings"))
        return showMessage(m_name->window(), "The selected database is not a valid Halcyon Database.",
                           QMessageBox::Critical);
    if (const QString fault = faultOfDatabase(path); !fault.isEmpty())
        return showMessage(m_name->window(), text(Text::DatabaseCannotBeUsed) + fault, QMessageBox::Critical);
    const QFileInfo file(path);
    // Judged by the backup folder chosen on this page, which may not be saved yet.
    if (holdsBackups(file.path(), m_shown.AssignBackupPath))
        return showMessage(m_name->window(), text(domain::Text::DatabaseIsBackup).arg(path),
                           QMessageBox::Warning);
    // For /data/fleet.db the name becomes fleet.db and the folder /data.
    show(m_name, m_shown.AssignDefaltDBName = file.fileName());
    show(m_folder, m_shown.AssignTheDBPath = file.path());
    emit chosen();
}

void FileLocations::browseForBackup() {
    frmDirectory picker(m_shown.AssignBackupPath, m_shown, m_backup->window());
    connect(&picker, &frmDirectory::ReturnTheSelectedPath, this, [this](const QString &folder) {
        // Picking the same folder again, even in other case, is no change and must not mark the
        // options as edited.
        if (folder.compare(m_shown.AssignBackupPath, Qt::CaseInsensitive) == 0) return;
        show(m_backup, m_shown.AssignBackupPath = folder);
        emit chosen();
    });
    picker.exec();
}

// Works on its own copy: what this page doesn't show passes through, and the caller's settings
// stay as they are until it takes over the result.
RegistryInfo FileLocations::entered(RegistryInfo registry) const {
    registry.AssignDefaltDBName = m_shown.AssignDefaltDBName;
    registry.AssignTheDBPath = m_shown.AssignTheDBPath;
    // Due where the folder is a new one, and where there is none, as the next exit then says so.
    if (m_shown.AssignBackupPath.isEmpty() ||
        withSeparator(registry.AssignBackupPath) != withSeparator(m_shown.AssignBackupPath))
        registry.AssignLastTimeBackup = QDate(2000, 1, 1);
    // Has to follow the comparison above, which needs the old folder.
    registry.AssignBackupPath = m_shown.AssignBackupPath;
    registry.AssignBkpFrequency = m_frequency->text().toInt();
    registry.AssignReqPrompt = m_prompt->isChecked();
    return registry;
}

}  // namespace console
