#pragma once

#include "commands.h"
#include "modules.h"
#include "registry.h"
#include "windowlist.h"

#include <QMainWindow>
#include <QPointer>

namespace console {

class FileCommands;
class ViewCommands;

/// The console's main window: a bar with the menus and the toolbar. The record editor and all others
/// are windows of their own. It holds what the console's parts share for as long as a database is open.
class frmMain : public QMainWindow {
    Q_OBJECT
public:
    frmMain(Modules modules, const RegistryInfo &registry);
    ~frmMain() override;

    const Modules &modules() const { return m_modules; }
    Commands &commands() { return *m_commands; }
    RegistryInfo &registry() { return m_registry; }
    WindowList &windowList() { return m_windowList; }

    /// Made, without being shown, when it is first asked for. Null while it loads or all windows close.
    RecordEditor *recordEditor();
    /// Offers to save a changed record, before a command that reads or moves it. False: it is still open.
    bool offerToSave();
    /// Who owns a menu's dialog, and has the keyboard after it: the records also where the menu was clicked.
    QWidget *dialogOwner() const;
    void showStatus(const QString &status);  // in the record editor's status bar, while there is one
    SiteCommands &siteCommands() const { return *m_siteCommands; }
    Reports &reports() const { return *m_reports; }
    Equipment &equipment() const { return *m_equipment; }
    Configuration &configuration() const { return *m_configuration; }

    bool AllFormsClosing = false;  // the record editor closes for good, instead of hiding

    /// Brings the menus and the toolbar in step with the record editor, which calls it at each change.
    void updateCommands();

    void UpdateWindowList(bool add, QWidget *window);

    /// Every other window of the console that is open, also hidden ones.
    QList<QWidget *> otherWindows() const;
    void UnloadAllForms();
    void reopenWindows();  // those that were open when the console last ended

    /// File > Repair, for an operator who is told of damage while something else is under way. Where the
    /// console is closing, the repair is the last that it does.
    void repairWhenIdle();
    bool mayOfferRepair() const;

    /// What the console does at its end, once and without asking whether it may.
    void unload();

protected:
    void changeEvent(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    bool focusNextPrevChild(bool next) override;  // the Tab key leads to the record editor

private:
    bool mayClose();
    bool mayLogOut();
    bool mayLeaveOthers();
    void closeAfterConversion();
    void backUpWhenDue();

    const Modules m_modules;
    RegistryInfo m_registry;
    WindowList m_windowList;
    std::unique_ptr<Commands> m_commands;
    std::unique_ptr<RecordEditor> m_recordEditor;
    bool m_makingEditor = false;
    bool m_unloaded = false;
    bool m_awaitsRepair = false;
    std::unique_ptr<SiteCommands> m_siteCommands;
    std::unique_ptr<Reports> m_reports;
    std::unique_ptr<Equipment> m_equipment;
    std::unique_ptr<Configuration> m_configuration;
    std::unique_ptr<FileCommands> m_file;
    std::unique_ptr<ViewCommands> m_view;
    QList<QPointer<QWidget>> m_minimised;  // hidden while the main window is minimised
};

}  // namespace console
