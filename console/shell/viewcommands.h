#pragma once

#include "recordeditor.h"

#include <QPointer>
#include <QWidget>

class QAction;

namespace console {

class Commands;
class frmMain;

/// The View and Window menus, and the options.
class ViewCommands {
public:
    explicit ViewCommands(frmMain &main);

    void showWindowList();  // in the Window menu
    void setCurrentWindow(const QString &caption) { m_currentWindow = caption; }

private:
    void provideRecordEditor();
    void provideCodeTables();
    void provideLogs();

    void showEditor(RecordEditor::Tab tab);
    void editCodeTable(int table);
    void editOptions();
    void toggleStatusBar();
    void activate(int windowListIndex);

    frmMain &m_main;
    Commands &m_commands;
    QList<QAction *> m_windowItems;
    QString m_currentWindow;  // the caption that is checked
};

}  // namespace console
