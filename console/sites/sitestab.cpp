/*
 * Shows the sites in a grid with their fields, lets them be added, changed and deleted, and opens
 * the windows for a site's connection, tanks, employees, gauge and pumps. RecordTab supplies the
 * grid, the record source and the record buttons. Saving and deleting have to keep three things
 * together: the Site row, the tables that carry the site's id, and the site's files in gDBFolder.
 * The shared SystemSettingsFlags decide which card controls are shown, and are worked out again
 * after a site is added or removed.
 */
#include "sitestab.h"

#include "console/shell/common.h"
#include "console/shell/equipment.h"
#include "console/shell/globals.h"
#include "console/shell/sitecommands.h"
#include "console/shell/systemsettings.h"
#include "domain/cardupdatefile.h"
#include "domain/sitefiles.h"
#include "frmemployees.h"
#include "frmsitecom.h"
#include "frmtanks.h"
#include "platform/forms/messages.h"
#include "platform/forms/steps.h"
#include "shared/logging.h"
#include "texts/console/editor.h"
#include "texts/console/menus.h"
#include "texts/console/sites.h"

#include <QCheckBox>
#include <QPushButton>

namespace console {

namespace {
const RecordTab::Texts siteTexts = {.caption = Text::SitesCaption,
                                    .name = Text::MenuReportSites,
                                    .browsing = Text::BrowsingSites,
                                    .changed = Text::SiteChanged,
                                    .adding = Text::AddingSite,
                                    .saving = Text::SavingSite,
                                    .helpPage = "sites"};

const std::vector<GridColumn> columns = {
    {"SiteID", "Site ID"},     {"Name", "Site Name", 20},
    {"Phone1", "Phone", 15},   {"Address1", "Address", 19},
    {"City", "City", 12},      {"State", "State"},
    {"ZipCode", "ZipCode", 9}, {"ShortName", "Short Name", 12},
};

const QStringList focusOrder = {
    "SiteTxtId",        "siteCboSystem",     "SiteTxtName",     "SiteTxtShortName", "SiteCboFP",
    "SiteTxtAddress1",  "SiteTxtNetworkNum", "SiteTxtAddress2", "SiteTxtCity",      "SiteTxtState",
    "SiteTxtZipCode",   "SiteTxtPhone1",     "SiteTxtFax",      "SiteTxtEmail",     "SiteCmdAdd",
    "SiteCmdDelete",    "SiteCmdCancel",     "SiteCmdPoll",     "SiteCmdComInfo",   "SiteCmdProdTank",
    "SiteCmdEmployees", "SiteCmdGauge",      "SiteChkUpdate",   "SiteChkR410Key",   "SiteChkCleartrans",
    "SiteTxtNotes",     "SiteCmdPumps"};

// Returns false each time, so that a check can be written as a condition followed by || and this
// call.
bool refuse(QWidget *control, TextEntry message, QMessageBox::Icon icon) {
    showMessage(control, text(message), icon);
    return false;
}
}  // namespace

SitesTab::SitesTab(const TabContext &context) : RecordTab(context, siteTexts, "Site", "dbgSites", columns) {
    setContent(content());
    fields().setOrder(focusOrder);
    connect(&news(), &RecordNews::fuelProvidersChanged, this, &SitesTab::fillLists);
    connect(this, &RecordTab::stateChanged, this, [this] {
        // These commands work on records kept under the site's id, so they wait until a new site
        // is saved, and the reserved site has none of them.
        for (QPushButton *button : m_siteButtons) button->setEnabled(!isNew() && siteId() != ReservedSite);
    });
    // The sites are opened before the providers are listed, because fillLists ends by having the
    // source show its site again.
    readRecords("frmtabs/SiteLoadDataBase", [this] { showSorted("SiteID"); });
    fillLists();
}

LayoutItem SitesTab::content() {
    // The first site of all is checked when it is saved.
    const auto leaveId = [this] { return source().count() == 0 || checkId(); };
    const auto leaveName = [this] { return checkName(); };
    const auto leaveNumber = [this] { return checkNetworkNumber(); };
    const auto leaveShortName = [this] {
        return !m_shortName->text().isEmpty() ||
               refuse(m_shortName, Text::SiteShortNameRequired, QMessageBox::Warning);
    };

    const LayoutItem address = column({
        row({
            textField("SiteTxtId", text(Text::SiteId), 3)
                .wholeNumber()
                .width(4)
                .bind("SiteID")
                .check(leaveId)
                .to(m_id),
            dropDown("siteCboSystem", text(Text::SystemType), {{"R410", SystemCode::R410}}).to(m_system),
        }),
        textField("SiteTxtName", text(Text::SiteName), 100).bind("Name").check(leaveName).to(m_name),
        row({
            textField("SiteTxtShortName", text(Text::SiteShortName), 12)
                .keys("[^/]")
                .bind("ShortName")
                .check(leaveShortName)
                .to(m_shortName),
            textField("SiteTxtNetworkNum", text(Text::R410NetworkNumber), 4)
                .keys(Keys::AlphaNum)
                .bind("R410NetworkNumber")
                .check(leaveNumber)
                .to(m_networkNumber),
        }),
        dropDown("SiteCboFP", text(Text::PrimaryFuelProvider)).width(28).bind("FuelProvId").to(m_provider),
        textField("SiteTxtAddress1", text(Text::SiteAddress), 100).keys(Keys::AlphaNum).bind("Address1"),
        textField("SiteTxtAddress2", {}, 100).keys(Keys::AlphaNum).bind("Address2"),
        textField("SiteTxtCity", text(Text::SiteCity), 50).keys(Keys::AlphaNum).bind("City"),
        row({
            textField("SiteTxtState", text(Text::SiteState), 20).keys(Keys::AlphaNum).bind("State"),
            textField("SiteTxtZipCode", text(Text::SiteZipCode), 20).keys(Keys::AlphaNum).bind("ZipCode"),
        }),
    });
    const LayoutItem contact = column({
        textField("SiteTxtPhone1", text(Text::SitePhone), 30).keys(Keys::Phone).bind("Phone1"),
        textField("SiteTxtFax", text(Text::SiteFax), 30).keys(Keys::Phone).bind("Fax"),
        textField("SiteTxtEmail", text(Text::SiteEMail), 50).bind("Email"),
        checkBox("SiteChkUpdate", text(Text::UpdateCardsAfterPoll)).to(m_updateCards),
        checkBox("SiteChkR410Key", text(Text::UsesMagneticCards))
            .bind("DadidevIs10Digits")
            .to(m_magneticCards),
        checkBox("SiteChkCleartrans", text(Text::ClearAfterPoll))
            .bind("ClearTransAftrPoll")
            .to(m_clearTransactions),
        notesField("SiteTxtNotes", text(Text::SiteNotes)).bind("Memo"),
    });
    return column({&grid(), row({address, contact}), row(recordButtons()), row(siteButtons())});
}

LayoutItems SitesTab::siteButtons() {
    const auto forSite = [this](const char *name, TextEntry caption, std::function<void()> open) {
        QPushButton *made;
        LayoutItem item = button(name, text(caption), [this, open] {
            // The button can be enabled while no site is shown. Then the user is asked for an id
            // and nothing opens.
            if (!siteId().isEmpty()) return open();
            refuse(m_id, Text::EnterSiteId, QMessageBox::NoIcon);
            m_id->setFocus();
        });
        item.to(made);
        // Collected for the stateChanged handler in the constructor, which switches these buttons
        // together.
        m_siteButtons.push_back(made);
        return item;
    };
    return {
        forSite("SiteCmdPoll", Text::PollButton,
                [this] { context().siteCommands.RequestToGetTransFromTab(siteId()); }),
        forSite("SiteCmdComInfo", Text::ComInfoButton, [this] { editConnection(); }),
        forSite("SiteCmdProdTank", Text::TanksButton,
                [this] { frmTanks(context().workspace, db(), site(), this).exec(); }),
        forSite("SiteCmdEmployees", Text::EmployeesButton,
                [this] { frmEmployees(db(), site(), this).exec(); }),
        forSite("SiteCmdGauge", Text::GaugeButton,
                [this] { context().equipment.editGauge(siteId(), m_name->text(), this); }),
        forSite("SiteCmdPumps", Text::PumpsButton,
                [this] { context().equipment.editPumps(siteId(), m_name->text(), this); }),
    };
}

void SitesTab::editConnection() {
    const Value system = stored("System");
    // A site without a stored system is treated as an R410.
    frmSiteCom form(db(), site(), system.isEmpty() ? SystemCode::R410 : system.toInt(), this);
    // The form is built before the question, because its recordset tells whether the site has
    // settings. After No it is dropped unopened; after Yes it opens without a row, and its first
    // save makes one.
    if (!form.hasSettings() &&
        ask(this, text(Text::NoCommunicationSettings), QMessageBox::Yes | QMessageBox::No,
            QMessageBox::Critical) == QMessageBox::No)
        return;
    ShowStatusText(text(Text::DialUpTitle));
    form.exec();
    updateState();
}

// ---- Showing sites ----

void SitesTab::load(const QString &field, Qt::SortOrder order) {
    source().open(db().edit(Query{.table = "Site", .order = orderBy(field, order)}));
}

void SitesTab::fillLists() {
    // Taken before clear() empties the list and the choice with it.
    const Value chosen = controlValue(m_provider);
    m_provider->clear();
    // The blank entry has 0 as its data, which recordShown selects for a new site.
    m_provider->addItem(QString(), 0);
    logErrors("frmtabs/SiteLoadSystemAndFPInfo", [this] {
        for (const Row &row : db().read("SELECT FuelProvId, Name FROM FuelProviders ORDER BY FuelProvId"))
            if (!row[1].isEmpty()) m_provider->addItem(row[1].toString(), row[0].toInt());
    });
    // During an unfinished change the user's choice is put back by hand, since cancel() would
    // discard the other entries too.
    if (canCancel())
        m_provider->select(chosen);
    else
        source().cancel();  // shows the site's stored provider
}

void SitesTab::followSettings() {
    // While the options update cards after every poll, a site has no choice of its own.
    fields().bind(m_updateCards, SystemSettingsFlags.UpdateCards ? "" : "UpdateCrdAftrPoll");
    m_updateCards->setChecked(SystemSettingsFlags.UpdateCards);
    m_networkNumber->setVisible(SystemSettingsFlags.R410CrdUsedInQul2);
    m_magneticCards->setVisible(SystemSettingsFlags.R410CrdUsedInQul2);
    // Comes after the binding has changed, so that the row is shown again through the new one.
    refresh();
}

/// New sites are R410s; one that came with old data keeps its controller.
static QString familyName(const QString &system) {
    const ControllerType::Family family = controllerType(system).family;
    return family == ControllerType::R7300 ? "R7300" : family == ControllerType::TW6100 ? "TW6100" : "R410";
}

void SitesTab::recordShown() {
    // An empty id without an addition means that no site is shown, so there is nothing to type
    // into. The reserved site can only be looked at.
    const bool isLocked = !isNew() && (siteId().isEmpty() || siteId() == ReservedSite);
    fields().lock(isLocked);
    m_system->setEnabled(!isLocked);
    // Done after lock(), so that unlocking the fields doesn't open these three. They are disabled
    // for new sites as well.
    for (QWidget *control : std::initializer_list<QWidget *>{m_shortName, m_updateCards, m_clearTransactions})
        control->setEnabled(false);

    // The list has one entry, which is merely relabelled for the site shown. It isn't bound to a
    // column: store() writes the system of an added site itself and leaves that of an existing one
    // alone.
    m_system->setItemText(0, familyName(isNew() ? QString() : stored("System").toString()));
    m_system->setCurrentIndex(0);
    if (isNew()) m_provider->select(0);
    if (isNew()) m_id->setFocus();
}

void SitesTab::describe(EditorState &state) const {
    const QString system = stored("System").toString();
    // An empty system is ruled out by itself, because toInt() would turn it into 0 and the
    // comparison would take that for a controller.
    state.canResendCards =
        siteId() != ReservedSite && !system.isEmpty() && system.toInt() != SystemCode::R410;
}

// ---- Checks ----

bool SitesTab::checkId() {
    // An unchanged id passes in whatever form it is stored. Otherwise a stored 7 would become 007
    // here, and store() would take that for a renumbering.
    if (!isNew() && m_id->text() == siteId()) return true;
    const SiteIdEntry entry = siteIdFrom(m_id->text());
    if (entry.fault) return refuse(m_id, entry.fault, QMessageBox::Critical);
    // store() takes the id from this field, so it has to hold the three-digit form.
    m_id->setText(entry.id);
    return true;
}

bool SitesTab::checkName() {
    return !m_name->text().isEmpty() || refuse(m_name, Text::SiteNameRequired, QMessageBox::Warning);
}

bool SitesTab::checkNetworkNumber() {
    // The same flag hides the field in followSettings, so nobody is asked for a number that can't
    // be seen.
    if (!SystemSettingsFlags.R410CrdUsedInQul2) return true;
    const qsizetype length = m_networkNumber->text().size();
    // One to three characters get the message about the length, an empty field the one that a
    // number is required.
    return length == 4 ||
           refuse(m_networkNumber, length ? Text::NetworkNumberLength : Text::NetworkNumberRequired,
                  QMessageBox::Critical);
}

// ---- Changing sites ----

bool SitesTab::store() {
    // The checks run again here, since a field's own check need not have run or may have let the
    // entry pass. The first refusal puts the focus in its field and ends the save.
    const std::pair<TextField *, bool (SitesTab::*)()> checks[] = {
        {m_id, &SitesTab::checkId},
        {m_name, &SitesTab::checkName},
        {m_networkNumber, &SitesTab::checkNetworkNumber}};
    for (const auto &[field, check] : checks) {
        if ((this->*check)()) continue;
        field->setFocus();
        return false;
    }

    // Read after the checks, because checkId may have rewritten the field, and before
    // fields().store() puts the new id into the row. isNew() is remembered as well, since the
    // saved row is no longer new when the steps at the end need to know.
    const QString before = siteId(), id = m_id->text();
    const bool isAdded = isNew();
    fields().store(source().rows());
    if (isAdded) source().rows()["System"] = QString::number(SystemCode::R410);

    SiteFiles files(gDBFolder);
    // The file work surrounds the transaction: card updates are held before it begins, the files
    // get the new id before the row is saved, and keep() follows only once the save has succeeded.
    // An error in between skips keep().
    if (!isAdded && id != before) files.holdCardUpdates();
    Transaction saving(context().workspace);
    if (isAdded) {
        // The settings row belongs to the same transaction as the site, so neither is stored
        // without the other.
        addSiteSettings(db(), id);
    } else if (id != before) {
        renumberSite(context().workspace, db(), before, id);
        files.renumberSite(before, id);
    }
    source().save(&saving);
    // The site is stored by now, so trouble with the files is only logged and the save still
    // counts as done.
    logErrors("frmtabs/SiteCmdAdd_Click", [&] {
        if (isAdded) dropCardUpdate(cardUpdatePath(gDBFolder, id));  // of a deleted site
        files.keep();
    });

    // Only an addition writes a System value, so only then can the controllers in use change here.
    // A renumbering instead moves transactions to another id, which other views have to hear of.
    if (isAdded)
        updateControllers();
    else if (id != before)
        emit news().transactionsChanged();
    refresh();  // it may stand elsewhere now
    return true;
}

void SitesTab::removeRecord() {
    const QString id = siteId();
    // Files with polled records that still belong to the site stop the deletion before the
    // database is touched.
    if (SiteFiles(gDBFolder).haveRecordsOf(id))
        return showMessage(this, text(Text::SiteHasPolledRecords), QMessageBox::Warning);
    Transaction removing(context().workspace);
    // Throws while the site has transactions, current, incomplete or archived. Neither the removal
    // of the row nor the commit is reached then.
    removeSiteSettings(db(), id);
    source().remove();
    removing.commit();
    // The card update file goes only after the commit, so that a deletion that fails leaves it in
    // place. An error here is logged, as the site is already gone.
    logErrors("frmtabs/SiteCmdDelete_Click", [&] { dropCardUpdate(cardUpdatePath(gDBFolder, id)); });
    updateControllers();
}

bool SitesTab::mayDelete() const {
    // The last remaining site can't be deleted, and neither can the reserved one.
    return source().count() > 1 && siteId() != ReservedSite;
}

void SitesTab::tellWhyNotRemoved(const Error &error) {
    showMessage(this, error.text() + "\n\n" + text(Text::SiteHasTransactions), QMessageBox::Warning);
    LogError(error.number(), error.text(), "U", gErrDBPath, "frmtabs/SiteCmdDelete_Click");
}

void SitesTab::updateControllers() {
    // The systems in use are read from the Site table, so this has to run after a site was saved
    // or its removal committed. It changes the shared flags along with the database.
    showErrors(
        "frmtabs/SiteUpdateSysSettings", [this] { SiteUpdateSysSettings(db(), SystemSettingsFlags); },
        SaveSystemSettings);
    updateState();
}

}  // namespace console
