#pragma once

#include "platform/forms/form.h"
#include "scheduler/core/files.h"
#include "scheduler/core/schedule.h"

class QCheckBox;
class QPlainTextEdit;
class QStackedWidget;
class QTabWidget;

namespace scheduler {

class ExportPage;
class FrequencyPage;
class Page;
class ReportPage;
class SitePage;

/// The event editor. It is accepted when it has saved.
class frmEvent : public Form {
public:
    frmEvent(Schedule &schedule, const Files &files, QWidget *parent = nullptr);

    /// False where no main database can be used, which the operator has been told.
    bool LoadEvent(const KELTEvent &event);
    bool LoadNewEventDefaults();
    void leadToStart();  // on the page Frequency

    int EditEventID() const { return m_event.AutoID; }

private:
    LayoutItem content();
    Kind kind() const;
    Page *typePage() const;  // none for a type that can't be edited
    void switchType();
    void UpdateOKButton();

    QWidget *shownWindow();
    bool LoadMainDBLists();
    Database openMainDatabase();
    void useDefaultDatabase();
    void browse();

    bool ValidateEvent();
    void save();

    Schedule &m_schedule;
    const Files &m_files;
    KELTEvent m_event;  // with the fields that the editor leaves as they are
    bool m_loading = true;
    bool m_edited = false;
    bool m_databaseReplaced = false;
    int m_shownType = -1;
    int m_keptRetries = 0;  // while a type without retries is chosen

    SitePage *m_sites;
    ReportPage *m_reports;
    ExportPage *m_export;
    FrequencyPage *m_frequency;
    QStackedWidget *m_pages;
    QTabWidget *m_tabs;
    TextField *m_name, *m_database;
    DropDown *m_type;
    QCheckBox *m_enabled;
    NumberField *m_retries;
    QPlainTextEdit *m_description;
    QPushButton *m_ok, *m_cancel;
};

}  // namespace scheduler
