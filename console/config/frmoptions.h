#pragma once

#include "domain/systemsettings.h"
#include "filelocations.h"
#include "platform/forms/form.h"
#include "platform/system/texts.h"

class QTabWidget;

namespace console {

/// The system options: the settings and the operator's own captions in the main database, and the places
/// of the files and the modem string in the registry. A save changes the console's copies too.
class frmOptions : public Form {
    Q_OBJECT
public:
    frmOptions(const Database &db, SystemSettings &settings, RegistryInfo &registry, QWidget *parent);
    /// While there is no main database: only the file locations can be chosen.
    explicit frmOptions(RegistryInfo &registry);

    FileLocations &fileLocations() { return m_locations; }

signals:
    void saved();  // settings and captions

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    enum Page { General, Polling, Odometer, Reports, Files, UserStrings, MoreUserStrings, Modem, Pages };
    struct Flag {
        QCheckBox *box;
        bool SystemSettings::*setting;
    };

    frmOptions(RegistryInfo &registry, QWidget *parent);
    LayoutItem flag(const char *name, TextEntry caption, bool SystemSettings::*setting);
    LayoutItem userString(const char *name, TextEntry label, const char *field, int limit = 20);
    std::vector<std::pair<QString, LayoutItem>> pages();

    bool DefaultPathMode() const { return !m_settings; }
    void MarkChanged();
    void leavePage(int next);
    bool ValidateUserStrings();
    bool SaveTheForm();
    void saveInDatabase();

    RegistryInfo &m_registry;
    SystemSettings *m_settings = nullptr;
    Database m_db;

    FileLocations m_locations;
    std::vector<Flag> m_flags;
    std::vector<std::pair<TextField *, const char *>> m_userStrings;  // with their fields
    QTabWidget *m_pages;
    int m_page = General;
    TextField *m_filesToKeep, *m_modem;
    QCheckBox *m_accountCards;
    QPushButton *m_ok, *m_apply;
};

}  // namespace console
