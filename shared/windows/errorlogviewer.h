#pragma once

#include "platform/forms/datasource.h"
#include "platform/forms/form.h"

class Grid;
class QMenu;
class QMenuBar;
class QPlainTextEdit;

/// The errors and messages that a program has logged: one table of its logging database at a time,
/// chosen in the first menu. Each program adds its own commands to the menus.
class ErrorLogViewer : public Form {
public:
    ErrorLogViewer(Workspace &workspace, const QString &path, const QString &title,
                   const QString &menuCaption, QWidget *parent = nullptr);

    QMenuBar &menus() { return *m_menus; }
    QMenu &tablesMenu() { return *m_tablesMenu; }
    Grid &grid() { return *m_grid; }

    QString layoutName() const;  // of the report that prints the table on show
    void DeleteErrorRow();       // those that are selected
    void DeleteAllRecords();

private:
    struct Table;
    static const Table Tables[];

    void showTable(const Table &table);
    void showEntry();

    Workspace &m_workspace;
    Database m_db;
    DataSource m_rows;
    Grid *m_grid;
    QPlainTextEdit *m_entry = nullptr;  // the current row's whole text
    QMenuBar *m_menus;
    QMenu *m_tablesMenu;
    const Table *m_table = nullptr;
};
