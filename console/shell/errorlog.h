#pragma once

#include "formattributes.h"
#include "platform/forms/datasource.h"
#include "platform/forms/form.h"

class Grid;
class QAction;

namespace console {

/// Opens a window on the errors and messages that a program has logged beside the main database, unless
/// the file is missing. Without a file name the caption tells whose log it is, such as "Halcyon".
void openErrorLog(const QString &caption, const QString &fileName = {});

class frmErrLog : public Form {
public:
    frmErrLog(const QString &caption, const QString &fileName);

    FrmAttributes My;

    void done(int result) override;

private:
    struct Table;
    static const Table Tables[];

    void addMenus();
    void show(const Table &table);
    void print();
    void DeleteErrorRow();  // those that are selected
    void DeleteAllRecords();
    void exit();

    QString m_caption;  // without "Error Logs"
    const QString m_fileName;
    Database m_db;
    DataSource m_rows;
    Grid *m_grid;
    const Table *m_table = nullptr;
    QList<QAction *> m_tableItems;
};

}  // namespace console
