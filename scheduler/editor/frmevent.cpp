/*
 * Runs the editor for one event, new or existing. LoadEvent() reads the lists of the event's main
 * database, fills the fields and pages and only then lets changes count as edits. The chosen type
 * decides which page holds the parameters, whether retries apply and whether the event may be
 * linked. Each edit leads to UpdateOKButton(); OK goes through ValidateEvent(), collects the
 * fields and pages into a copy of the loaded event and hands it to the schedule.
 */
#include "frmevent.h"

#include "exportpage.h"
#include "frequencypage.h"
#include "platform/forms/desktop.h"
#include "platform/system/files.h"
#include "reportpage.h"
#include "scheduler/windows/databases.h"
#include "shared/logging.h"
#include "shared/tabstops.h"
#include "shared/windows/help.h"
#include "sitepage.h"
#include "texts/scheduler/editor.h"
#include "texts/scheduler/window.h"

#include <QCheckBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QShortcut>
#include <QStackedWidget>
#include <QTabWidget>

namespace scheduler {

namespace {
// The order is that of the tabs in content(), and helpPages is indexed by the same numbers, so all
// three change together.
enum Tab { ParametersTab, FrequencyTab, MiscellaneousTab };
constexpr const char *helpPages[] = {"eventparameters", "eventfrequency", "eventdatabase"};
}  // namespace

frmEvent::frmEvent(Schedule &schedule, const Files &files, QWidget *parent)
    : Form("frmEvent", text(Text::EventSetup), parent),
      m_schedule(schedule),
      m_files(files),
      m_sites(new SitePage),
      m_reports(new ReportPage(files.ErrLogPath)),
      m_export(new ExportPage(files)),
      m_frequency(new FrequencyPage(schedule)),
      m_pages(new QStackedWidget) {
    m_pages->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    // An empty page comes first and stays in view until a type with a page of its own is chosen.
    m_pages->addWidget(new QWidget);
    for (Page *page : std::initializer_list<Page *>{m_sites, m_reports, m_export}) m_pages->addWidget(page);
    setContent(content());
    setFixedSize(sizeHint().expandedTo({540, 0}));
    m_name->setFocus();
    m_type->addItems(offeredTypes());
    // Set before the signals are connected, so filling the list doesn't run switchType().
    m_type->setCurrentIndex(-1);
    m_cancel->setDefault(true);
    fields().letEnterPressOK();

    connect(m_type, &DropDown::currentIndexChanged, this, &frmEvent::switchType);
    connect(&fields(), &Fields::edited, this, &frmEvent::UpdateOKButton);
    // Finds the pages only after setContent() has made them children of this window.
    for (Page *page : findChildren<Page *>()) connect(page, &Page::changed, this, &frmEvent::UpdateOKButton);
    connect(m_frequency, &FrequencyPage::needsAttention, this,
            [this] { m_tabs->setCurrentIndex(FrequencyTab); });
    connect(m_tabs, &QTabWidget::currentChanged, this, [this] { SetTabStops(this); });
    new QShortcut(Qt::Key_F1, this, [this] { readHelp(helpPages[m_tabs->currentIndex()]); });
    // Asks about lost edits only while the editor is visible and something has been edited.
    onLogout(this, [this] { return !isVisible() || !m_edited || mayLoseEdits(this); });
}

LayoutItem frmEvent::content() {
    const LayoutItem parameters = column({
        group("fraEvent", text(Text::EventFrame),
              {
                  row({textField("txtName", text(Text::NameLabel), 255).width(32).to(m_name),
                       checkBox("chkEnabled", text(Text::EnabledBox)).to(m_enabled)}),
                  row({dropDown("cboTypes", text(Text::TypeLabel)).width(32).to(m_type),
                       numberField("txtRetries", text(Text::RetriesLabel), 0, 9).to(m_retries)}),
              }),
        m_pages,
    });
    const LayoutItem miscellaneous = column({
        group("fraDBPath", text(Text::DatabaseFrame),
              {textField("txtDBPath", {}).readOnly().to(m_database),
               buttons({button("cmdDefaultPath", text(Text::SetToDefault), [this] { useDefaultDatabase(); }),
                        button("cmdBrowse", text(Text::Browse), [this] { browse(); })})}),
        group("fraDescription", text(Text::DescriptionFrame),
              {notesField("txtDescription", {}).to(m_description)}),
    });
    m_database->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    return column({
        tabs("mstEventTabs",
             {{"&Parameters", parameters}, {"&Frequency", m_frequency}, {"&Miscellaneous", miscellaneous}})
            .to(m_tabs),
        buttons({button("cmdOK", "OK", [this] { save(); }).disabled().to(m_ok),
                 cancelButton("cmdCancel", "Cancel").to(m_cancel)}),
    });
}

bool frmEvent::LoadNewEventDefaults() {
    KELTEvent event;
    event.EventType = text(Text::TypePollSite);
    event.Options = "P";  // one silent site must not keep the others' transactions out of the reports
    event.Retries = 3;
    event.Description = text(Text::PutDescription);
    return LoadEvent(event);
}

bool frmEvent::LoadEvent(const KELTEvent &event) {
    m_event = event;
    m_ok->setText(text(event.AutoID ? Text::UpdateButton : Text::AddButton));
    m_database->setText(event.MainDBPath.isEmpty() ? m_files.DefaultDBPath : event.MainDBPath);
    // Gives up before any field is filled, so a caller that gets false has no editor worth
    // showing.
    if (!LoadMainDBLists()) return false;

    m_name->setText(event.Name);
    m_description->setPlainText(event.Description);
    m_enabled->setChecked(event.Enabled);
    // Both get the value, since switchType() keeps the field's number or brings back the kept one,
    // depending on whether the field is enabled.
    m_retries->setValue(m_keptRetries = event.Retries);
    // Has to come before the type is set: it allows linking wherever there is a predecessor, and
    // switchType() then withdraws that for types that work on sites.
    m_frequency->load(event);
    const bool isOffered = offeredTypes().contains(event.EventType);
    if (!isOffered) m_type->addItem(text(Text::TypeUnknown));
    m_type->setCurrentText(isOffered ? event.EventType : text(Text::TypeUnknown));
    if (typePage()) typePage()->load(event);
    m_loading = false;
    SetTabStops(this);

    if (m_databaseReplaced) {
        showMessage(shownWindow(), text(Text::ReviewParameters), QMessageBox::Information,
                    text(Text::InformationTitle));
        // Works only now that m_loading is false. The replaced database counts as an edit, so OK
        // becomes available if the selection is complete.
        UpdateOKButton();
    }
    return true;
}

void frmEvent::leadToStart() {
    m_frequency->leadToStart();
}

// ---- The event's type ----

Kind frmEvent::kind() const {
    return kindOf(m_type->currentText());
}

Page *frmEvent::typePage() const {
    if (worksOnSites(kind())) return m_sites;
    if (kind() == Kind::Report) return m_reports;
    return kind() == Kind::Export ? m_export : nullptr;
}

void frmEvent::switchType() {
    const bool onSites = worksOnSites(kind());
    if (onSites && m_frequency->isLinked() && !m_loading) {
        showMessage(this, text(Text::CannotBeLinked), QMessageBox::Critical, text(Text::ErrorTitle));
        // Going back to the type shown before must not run switchType() again. m_shownType still
        // holds that type, as it is updated only after this check.
        const QSignalBlocker asItWas(m_type);
        return m_type->setCurrentIndex(m_shownType);
    }
    m_shownType = m_type->currentIndex();
    if (!typePage()) return;

    m_pages->setCurrentWidget(typePage());
    m_frequency->allowLink(!onSites);
    if (onSites) m_sites->setKind(kind());
    // Only an enabled field holds the operator's number. Going from polling with 3 retries to a
    // report keeps 3 and shows 0; going on to an export leaves the 3 alone, and polling again
    // shows it.
    if (m_retries->isEnabled()) m_keptRetries = m_retries->value();
    m_retries->setValue(onSites ? m_keptRetries : 0);
    m_retries->setEnabled(onSites);
}

void frmEvent::UpdateOKButton() {
    // The signals sent while LoadEvent() fills the fields don't make the event an edited one.
    if (m_loading) return;
    m_edited = true;
    const bool isAcceptable = !m_name->text().isEmpty() && typePage() && typePage()->IsSelectionComplete();
    m_ok->setEnabled(isAcceptable);
    m_ok->setDefault(isAcceptable);
    m_cancel->setDefault(!isAcceptable);
}

// ---- The event's main database ----

/// Over which a message stands: the editor has no place yet while it loads.
QWidget *frmEvent::shownWindow() {
    return isVisible() ? this : parentWidget();
}

bool frmEvent::LoadMainDBLists() {
    const Database db = openMainDatabase();
    // Here the operator has already been asked and has declined the default, so no further message
    // follows.
    if (!db.isOpen()) return false;
    try {
        m_sites->readDatabase(db);
        m_reports->readDatabase(db);
        return true;
    } catch (const Error &error) {
        LogError(error.number(), error.text(), "R", m_files.ErrLogPath);
        // Names the field's present text, which openMainDatabase() may have changed to the
        // default.
        tellUnreadable(shownWindow(), m_database->text());
        return false;
    }
}

/// Not open where the operator wants no other in place of one that fails.
Database frmEvent::openMainDatabase() {
    // Repeats until a database opens or the operator declines the default. Each agreement puts the
    // default's path into the field, and the next round tries that one.
    while (true) {
        try {
            return Workspace().open(actualPath(m_database->text()));
        } catch (const Error &error) {
            LogError(error.number(), error.text(), "R", m_files.ErrLogPath);
        }
        if (!askForDefaultDatabase(shownWindow(), m_database->text())) return {};
        m_database->setText(m_files.DefaultDBPath);
        m_databaseReplaced = true;
    }
}

void frmEvent::useDefaultDatabase() {
    const QString previous = m_database->text();
    if (previous == m_files.DefaultDBPath) return;
    m_database->setText(m_files.DefaultDBPath);
    if (!LoadMainDBLists()) {
        tellUnreadable(this, m_files.DefaultDBPath);
        m_database->setText(previous);
        // The failed attempt may have filled the sites before the reports failed, so both lists
        // are read again from the previous database.
        LoadMainDBLists();
    }
    UpdateOKButton();
}

void frmEvent::browse() {
    const QString previous = m_database->text();
    // Ends when the choice equals the path in the field. With A in use, choosing A changes
    // nothing. After an unusable B, choosing A reads its lists again and leaves, while choosing B
    // once more ends the loop and A is restored below.
    for (QString path; path = chooseDatabase(this, previous), path != m_database->text();) {
        m_database->setText(path);
        if (path != previous && !updateDatabase(this, path, m_files)) tellUnreadable(this, path);
        if (LoadMainDBLists() || path == previous) return UpdateOKButton();
        showMessage(this, m_database->text() + text(Text::NotADatabase), QMessageBox::Critical,
                    text(Text::FileError));
    }
    if (m_database->text() == previous) return;
    m_database->setText(previous);  // the same unusable file once more
    LoadMainDBLists();
    UpdateOKButton();
}

// ---- Saving ----

bool frmEvent::ValidateEvent() {
    if (!typePage() || !typePage()->confirm()) return false;
    for (const KELTEvent &other : m_schedule.all()) {
        // compare() gives 0 for equal names, so "Poll" and "POLL" clash. The event itself is
        // passed over and may keep its name.
        if (other.AutoID == m_event.AutoID || other.Name.compare(m_name->text(), Qt::CaseInsensitive))
            continue;
        m_tabs->setCurrentIndex(ParametersTab);
        returnTo(m_name);
        showMessage(this, text(Text::NameInUse), QMessageBox::Critical, text(Text::DuplicateLink));
        return false;
    }
    const FrequencyPage::Verdict verdict = m_frequency->check(m_enabled->isChecked());
    // save() reads this box after the validation, so unticking it here is what stores the event
    // disabled.
    if (verdict == FrequencyPage::SaveDisabled) m_enabled->setChecked(false);
    return verdict != FrequencyPage::Refused;
}

void frmEvent::save() {
    if (!ValidateEvent()) return UpdateOKButton();
    const BusyPointer busy;
    // Starting from the loaded event keeps the values that no field shows. The pages add theirs
    // afterwards, and typePage() can't be null here because ValidateEvent() has refused that case.
    KELTEvent event = m_event;
    event.Name = m_name->text();
    event.Description = m_description->toPlainText();
    event.Enabled = m_enabled->isChecked();
    event.EventType = m_type->currentText();
    event.Retries = m_retries->value();
    event.MainDBPath = m_database->text();
    m_frequency->store(event);
    typePage()->store(event);
    // A new event gets its AutoID from the table; an existing one gets its own back.
    m_event.AutoID = m_schedule.save(event);
    accept();
}

}  // namespace scheduler
