/*
 * Shows one folder at a time as a tree: the levels from its drive down to it, and below them its
 * subfolders. Selecting an item puts its path into the text field, and activating one lists that
 * folder instead. The drive list jumps to the top of a drive. showFolder throws when a folder
 * can't be read, and its callers decide where to go then. Only the text field counts on OK: its
 * path is completed and checked, then sent out by the signal before the dialog is accepted.
 */
#include "folderpicker.h"

#include "common.h"
#include "dbutility.h"
#include "domain/datafolder.h"
#include "drives.h"
#include "platform/system/files.h"
#include "platform/system/settings.h"
#include "registry.h"
#include "texts/console/databases.h"
#include "texts/console/shell.h"

#include <QApplication>
#include <QDir>
#include <QShortcut>
#include <QStyle>
#include <QTreeWidget>

namespace console {

frmDirectory::frmDirectory(const QString &TheDefaultPAth, const RegistryInfo &registry, QWidget *parent)
    : Form("frmDirectory", text(Text::SelectDirectory), parent),
      m_start(TheDefaultPAth.isEmpty() ? registry.AssignBackupPath : TheDefaultPAth),
      m_databaseFolder(registry.AssignTheDBPath),
      m_folders(new QTreeWidget) {
    m_folders->setObjectName("dirList");
    m_folders->setHeaderHidden(true);
    m_folders->setRootIsDecorated(false);
    // The tree is always fully expanded; going deeper means activating an item, which builds a new
    // tree.
    m_folders->setItemsExpandable(false);
    std::vector<ListEntry> entries;
    for (const QString &drive : drives()) entries.push_back({drive});
    setContent(column({
        column({
            plainText("lblSelected", text(Text::BackupGoesTo)),
            textField("txtSelected", {}).to(m_selected),
            plainText("lblFolders", text(Text::ChooseDirectory)),
            m_folders,
        }),
        dropDown("drvList", text(Text::Drives), entries).to(m_drives),
        buttons({button("cmdOK", text(Text::OK), [this] { confirm(); })}),
    }));
    connect(m_folders, &QTreeWidget::currentItemChanged, this, [this](const QTreeWidgetItem *item) {
        // The item is null when the tree is cleared. The path comes from the item's data, since
        // its label is usually just the last name.
        if (item) m_selected->setText(item->data(0, Qt::UserRole).toString());
    });
    connect(m_folders, &QTreeWidget::itemActivated, this, [this](const QTreeWidgetItem *item) {
        showErrors("frmDirectory/dirList_Change",
                   [&] { showFolder(item->data(0, Qt::UserRole).toString()); });
    });
    connect(m_drives, &DropDown::edited, this, [this] { showDrive(); });
    new QShortcut(Qt::Key_Escape, this, [this] { close(); });
    // Must come last: it needs the fields made by setContent, and the connection above fills in
    // the selected path.
    showFirstFolder();
}

// The start is the given folder, else the registry's backup folder, else the settings folder.
void frmDirectory::showFirstFolder() {
    try {
        showFolder(m_start.isEmpty() ? Settings::folder() : m_start);
        // Replaces the path that listing the folder has just put there. This folder needn't exist
        // yet, as confirm() can have it made.
        if (m_start.isEmpty()) m_selected->setText(Settings::folder() + "backup");
    } catch (const Error &error) {
        report(error, "frmDirectory/Form_Load", m_start);
        // If even this folder can't be listed, the dialog still opens and a path can be typed.
        ignoreErrors([this] { showFolder(Settings::folder()); });
    }
}

static QTreeWidgetItem *addFolder(QTreeWidgetItem *parent, const QString &path, QStyle::StandardPixmap icon) {
    const QString name = QFileInfo(path).fileName();
    // Only a top item without a name shows its path: "/" appears as "/", but the drive
    // "/media/usb" as "usb".
    auto *item = new QTreeWidgetItem(parent, {parent->parent() || !name.isEmpty() ? name : path});
    item->setData(0, Qt::UserRole, path);
    item->setIcon(0, QApplication::style()->standardIcon(icon));
    return item;
}

/// The folders that lead to this one, and those in it.
void frmDirectory::showFolder(const QString &folder) {
    const QDir opened(folder);
    // Checked before the tree is touched, so a failure leaves the previous folder on show.
    if (!opened.isReadable())
        throw Error(ErrorNumber::PathNotFound, "The folder " + folder + " can't be opened.");

    const QString drive = driveOf(opened.absolutePath(), drives());
    m_drives->setCurrentText(drive);

    // Climbs from the folder to its drive: "/media/usb/a/b" on "/media/usb" becomes "/media/usb",
    // "/media/usb/a", "/media/usb/a/b". The loop ends because the drive is "/" or one of the
    // folder's own parents.
    QStringList path(opened.absolutePath());
    while (path.front() != drive) path.prepend(QFileInfo(path.front()).path());

    m_folders->clear();
    QTreeWidgetItem *item = m_folders->invisibleRootItem();
    // Each level becomes the parent of the next; the last one then takes the subfolders.
    for (const QString &level : path) item = addFolder(item, level, QStyle::SP_DirOpenIcon);
    for (const QString &name :
         opened.entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name | QDir::IgnoreCase))
        addFolder(item, opened.filePath(name), QStyle::SP_DirClosedIcon);
    m_folders->expandAll();
    // Also puts the folder's path into the text field, through the connection made in the
    // constructor.
    m_folders->setCurrentItem(item);
}

void frmDirectory::showDrive() {
    const QString drive = m_drives->currentText();
    try {
        showFolder(drive);
    } catch (const Error &error) {
        report(error, "frmDirectory/drvList_Change", drive);
        // Going back to the first folder also sets the drive list back to a drive that can be
        // read.
        showFirstFolder();
    }
}

void frmDirectory::report(const Error &error, const char *procedure, const QString &folder) {
    writeToErrorLog(error, procedure);
    showMessage(this, error.text() + driveHint(folder), QMessageBox::Critical);
}

void frmDirectory::confirm() {
    const QString typed = m_selected->text().trimmed();
    if (typed.isEmpty()) return m_selected->setFocus();
    // A relative entry counts from the home folder: "backup" becomes "backup/" inside it. The
    // separator is added last because cleanPath removes a trailing one.
    const QString folder =
        withSeparator(QDir::cleanPath(QDir::home().absoluteFilePath(withHomeFolder(typed))));
    m_selected->setText(folder);
    // Comes before the test for writing, which would fail for a folder that has yet to be made.
    if (!hasBackupFolder(folder, this)) return;
    // Without a known database folder there is nothing to compare with.
    if (!m_databaseFolder.isEmpty() && holdsBackups(m_databaseFolder, folder)) {
        QApplication::beep();
        return showMessage(this, text(Text::SameDirectoryAsDatabase));
    }
    if (QDir(folder).isRoot() || !QFileInfo(folder).isWritable())
        return showMessage(this, text(Text::NoPlaceForBackups), QMessageBox::Warning);
    // Slots connected directly receive the folder before exec() returns.
    emit ReturnTheSelectedPath(folder);
    accept();
}

}  // namespace console
