#pragma once

#include "platform/forms/form.h"

class QTreeWidget;

namespace console {

struct RegistryInfo;

/// Lets the operator choose the folder for the backups, which can't be that of the main database:
///
///     frmDirectory picker(txtBackUpPath->text(), registry, this);
///     connect(&picker, &frmDirectory::ReturnTheSelectedPath, txtBackUpPath, &QLineEdit::setText);
///     picker.exec();
class frmDirectory : public Form {
    Q_OBJECT
public:
    frmDirectory(const QString &TheDefaultPAth, const RegistryInfo &registry, QWidget *parent);

signals:
    void ReturnTheSelectedPath(const QString &folder);  // ends with the separator

private:
    void showFirstFolder();
    void showFolder(const QString &folder);
    void showDrive();
    void report(const Error &error, const char *procedure, const QString &folder);
    void confirm();

    const QString m_start;
    const QString m_databaseFolder;
    DropDown *m_drives;
    QTreeWidget *m_folders;
    TextField *m_selected;
};

}  // namespace console
