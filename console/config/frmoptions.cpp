/*
 * Edits the console's options on a set of tabbed pages and stores them in two places: flags, poll
 * files to keep and captions in the database, file locations and the modem string in the registry.
 * With a database all pages are open; without one, only the file locations are, so that a database
 * can be chosen. Both public ways of construction share one constructor, whose call of pages()
 * fills m_flags and m_userStrings; loading and saving then loop over these lists. SaveTheForm()
 * writes the database first and the registry last.
 */
#include "frmoptions.h"

#include "console/shell/common.h"
#include "console/shell/globals.h"
#include "domain/settingskeys.h"
#include "platform/system/files.h"
#include "shared/tabstops.h"
#include "texts/console/options.h"

#include <QApplication>
#include <QCheckBox>
#include <QPushButton>
#include <QTabWidget>
#include <QTimer>

namespace console {

// The result is always false, so that a check can read "has text, or refuse".
static bool refuseEmptyUserString(QWidget *dialog) {
    QApplication::beep();
    showMessage(dialog, text(Text::UserStringRequired));
    return false;
}

frmOptions::frmOptions(RegistryInfo &registry, QWidget *parent)
    : Form("frmOptions", text(Text::OptionsTitle), parent), m_registry(registry), m_locations(registry) {
    // Without edits OK just closes the dialog. In the mode without a database it saves even then,
    // so acceptance there means that the locations have been stored.
    const auto ok = [this] {
        if ((!fields().changed() && !DefaultPathMode()) || SaveTheForm()) accept();
    };
    setContent(column({
        tabs("stbOptions", pages()).to(m_pages),
        buttons({okButton("cmdOK", text(Text::OK), ok).to(m_ok),
                 cancelButton("cmdCancel", text(Text::Cancel)),
                 button("CmdApply", text(Text::Apply), [this] { SaveTheForm(); }).disabled().to(m_apply)}),
    }));
    m_pages->setUsesScrollButtons(false);
    m_modem->setText(registry.AssignCurModemString);
    connect(&fields(), &Fields::edited, this, &frmOptions::MarkChanged);
    // The path boxes are read-only and filled by code, so FileLocations reports a new choice
    // itself.
    connect(&m_locations, &FileLocations::chosen, this, &frmOptions::MarkChanged);
    connect(m_pages, &QTabWidget::currentChanged, this, [this] { SetTabStops(this); });
    SetTabStops(this);
}

frmOptions::frmOptions(const Database &db, SystemSettings &settings, RegistryInfo &registry, QWidget *parent)
    : frmOptions(registry, parent) {
    m_db = db;
    m_settings = &settings;
    // The shared constructor has already built the pages, so each flag has its box by now.
    for (const Flag &flag : m_flags) flag.box->setChecked(settings.*flag.setting);
    m_filesToKeep->setText(settings.Days2SaveTrans);
    // A failure here only leaves caption boxes empty. Saving doesn't write them over the stored
    // captions, since it takes modified boxes alone.
    logErrors("frmOptions/Form_Load", [&] {
        for (const Row &row : m_db.read("SELECT * FROM UserStrings LIMIT 1"))
            for (const auto &[box, field] : m_userStrings) box->setText(row[field].toString());
    });
    m_accountCards->installEventFilter(this);
    // Connected in this mode only: without a database the captions are empty and their pages
    // disabled, so checking them would get in the way.
    connect(m_pages, &QTabWidget::currentChanged, this, &frmOptions::leavePage);
}

frmOptions::frmOptions(RegistryInfo &registry) : frmOptions(registry, nullptr) {
    // Selected before the other pages are disabled, so that the tab widget needn't leave a
    // disabled page by itself.
    m_pages->setCurrentIndex(Files);
    for (int page = 0; page < Pages; ++page) m_pages->setTabEnabled(page, page == Files);
    m_locations.markWhatIsMissing();
    // A registered database that exists can be accepted as it is; otherwise MarkChanged() enables
    // OK once an existing one has been chosen.
    m_ok->setEnabled(m_locations.databaseExists());
}

// ---- The pages ----

LayoutItem frmOptions::flag(const char *name, TextEntry caption, bool SystemSettings::*setting) {
    // The entry starts with a null box that to() fills in. Being in m_flags is what gets a flag
    // loaded and saved.
    return checkBox(name, text(caption)).to(m_flags.emplace_back(Flag{nullptr, setting}).box);
}

LayoutItem frmOptions::userString(const char *name, TextEntry label, const char *field, int limit) {
    TextField *box;
    LayoutItem item = textField(name, text(label), limit).keys(Keys::Printable).to(box);
    // Has to follow to(), which sets `box`. The check below captures the pointer by value, because
    // the local variable is gone when it runs.
    m_userStrings.emplace_back(box, field);
    return item.check([this, box] { return !box->text().isEmpty() || refuseEmptyUserString(this); });
}

std::vector<std::pair<QString, LayoutItem>> frmOptions::pages() {
    using S = SystemSettings;
    // Disabled flags are in m_flags too, so their values are loaded and written back unchanged.
    // The box for account cards is also kept in m_accountCards, which eventFilter() watches.
    const LayoutItem general =
        group("fraGeneral", text(Text::GeneralOptions),
              {
                  flag("chkUOM", Text::UseGallons, &S::UOM),
                  flag("chkDistance", Text::UseMiles, &S::Distance),
                  flag("chkAutoPin", Text::AutoGeneratePin, &S::AutoPin).disabled(),
                  flag("chkUseAcctsOnSys", Text::UsesAccountCards, &S::UseAcctsOnSys).to(m_accountCards),
                  flag("chkR410CrdUsedInQul2", Text::R410CardsInQuill2, &S::R410CrdUsedInQul2).disabled(),
              });
    const LayoutItem polling = column({
        group(
            "fraDays", text(Text::PollFilesKept),
            {textField("txtDays2SaveTRans", text(Text::PollFilesToKeep), 3).wholeNumber().to(m_filesToKeep)}),
        group("fraPollMethod", text(Text::PollingOptions),
              {
                  flag("chkCommLog", Text::LogCommunications, &S::LogCom),
                  flag("chkAutoImport", Text::AutoImport, &S::AutoImportAfterDwnld),
                  flag("chkUpdateCrdAfterPoll", Text::AutoUpdateCards, &S::UpdateCards).disabled(),
                  flag("chkUpdateCrdModified", Text::AutoFlagCards, &S::UpdateAnyModifiedCard).disabled(),
              }),
    });
    const LayoutItem odometer =
        group("fraBadOdom", text(Text::OdometerIsBadIf),
              {
                  flag("chkSingle", Text::OdometerSingleDigit, &S::BadOd_SingleDigit),
                  flag("chkSameNum", Text::OdometerSameDigit, &S::BadOd_SameSeq),
                  flag("chkIncreamental", Text::OdometerSequential, &S::BadOd_Incremental),
                  flag("chkMPGCalc", Text::OdometerOutOfRange, &S::BadOd_EstMPG),
              });
    const LayoutItem reports = column({
        group("fraReport", text(Text::ReportingOptions),
              {
                  flag("chkAlwaysPrtCan", Text::AlwaysPrintReports, &S::AlwaysPrtCanned),
                  flag("chkUsePrevReportParam", Text::SaveReportSettings, &S::UsePrevReportParams),
              }),
        group("fraEdit", text(Text::ConfirmOptions),
              {
                  checkBox("chkRrdDeletion", text(Text::PromptForDeletion)).disabled(),
                  checkBox("chkRrdQuery", text(Text::PromptBeforeArchiving)).disabled(),
              }),
    });
    // The order of the userString() calls is the order in which ValidateUserStrings() looks for an
    // empty caption, so it should follow the order on screen.
    const LayoutItem strings = column({
        userString("txtCompName", Text::CompanyNameOption, "CompanyName", 100),
        userString("txtMiscKey", Text::MiscEntryOption, "MiscKBTitle"),
        group("fraAccount", text(Text::AccountWindowLabels),
              {
                  userString("txtAcctUser1", Text::AcctUser1Option, "AcctUser1"),
                  userString("txtAcctUser2", Text::AcctUser2Option, "AcctUser2"),
                  userString("txtAcctUser3", Text::AcctUser3Option, "AcctUser3"),
                  userString("txtAcctUser4", Text::AcctUser4Option, "AcctUser4"),
              }),
    });
    const LayoutItem moreStrings = column({
        group("fraCard", text(Text::CardWindowLabels),
              {
                  userString("txtCrdUser1", Text::CardUser1Option, "CrdUser1"),
                  userString("txtCrdUser2", Text::CardUser2Option, "CrdUser2"),
              }),
        group("fraTrans", text(Text::TransactionWindowLabels),
              {
                  userString("txtCrd1Title", Text::Card1TitleOption, "Crd1Title"),
                  userString("txtCrd2Title", Text::Card2TitleOption, "Crd2Title"),
                  userString("txtCrd1Short", Text::Card1ShortOption, "TranCrd1Short"),
                  userString("txtCrd2Short", Text::Card2ShortOption, "TranCrd2Short"),
              }),
    });
    // Marks the change itself, as the text is set by code and not typed.
    const auto useDefault = [this] {
        m_modem->setText(DefaultModemInit);
        MarkChanged();
    };
    const LayoutItem modem = group("Frame1", text(Text::ModemInitString),
                                   {
                                       row({textField("txtModem", {}).to(m_modem),
                                            button("cmdDefault", text(Text::ModemDefault), useDefault)}),
                                   });
    // The positions must match the page constants such as Files and UserStrings, which serve as
    // tab indices.
    return {{text(Text::GeneralPage), general},
            {text(Text::PollingPage), polling},
            {text(Text::OdometerPage), odometer},
            {text(Text::ReportPage), reports},
            {text(Text::FileLocationsPage), m_locations.page()},
            {text(Text::UserStringsPage), strings},
            {text(Text::MoreUserStringsPage), moreStrings},
            {text(Text::ModemPage), modem}};
}

// ---- Editing ----

void frmOptions::MarkChanged() {
    fields().setChanged(true);
    // Without a database Apply stays disabled, and OK depends on whether the chosen file exists,
    // not on the edit alone.
    if (DefaultPathMode())
        m_ok->setEnabled(m_locations.databaseExists());
    else
        m_apply->setEnabled(true);
}

/// Warns when the space bar clears the check box of the account cards.
bool frmOptions::eventFilter(QObject *watched, QEvent *event) {
    // The filter sees the key's release before the check box does, so a box that is about to be
    // cleared is still checked here.
    if (watched == m_accountCards && event->type() == QEvent::KeyRelease && m_accountCards->isChecked()) {
        const auto *key = static_cast<QKeyEvent *>(event);
        // A held key sends repeated releases, which are ignored. The zero timer puts the message
        // off until the box has handled this event and shows its new state.
        if (key->key() == Qt::Key_Space && !key->isAutoRepeat())
            QTimer::singleShot(0, this, [this] {
                showMessage(this, text(Text::AccountCardsWarning), QMessageBox::Warning);
            });
    }
    return Form::eventFilter(watched, event);
}

void frmOptions::leavePage(int next) {
    // The signal gives only the new page, so m_page remembers the one being left.
    const int left = std::exchange(m_page, next);
    // The result isn't needed: on an empty caption ValidateUserStrings() itself switches back to
    // the right page.
    if (left == UserStrings || left == MoreUserStrings) ValidateUserStrings();
}

/// Leads the operator to the first caption that is empty.
bool frmOptions::ValidateUserStrings() {
    for (const auto &[box, field] : m_userStrings) {
        if (!box->text().isEmpty()) continue;
        // setCurrentIndex() calls leavePage() at once, which would then find a caption page being
        // left and start this search again, showing the message twice.
        m_page = General;  // keeps leavePage() from checking again
        m_pages->setCurrentIndex(m_pages->widget(UserStrings)->isAncestorOf(box) ? UserStrings
                                                                                 : MoreUserStrings);
        // When the page was already the current one, no signal comes and m_page would stay at
        // General; setting it here covers both cases.
        m_page = m_pages->currentIndex();
        box->setFocus();
        return refuseEmptyUserString(this);
    }
    return true;
}

// ---- Saving ----

bool frmOptions::SaveTheForm() {
    const auto isEdited = [](const auto &entry) { return entry.first->isModified(); };
    // Captions are checked only if one was edited, so an empty one that came from the database
    // doesn't keep other options from being saved.
    if (std::ranges::any_of(m_userStrings, isEdited) && !ValidateUserStrings()) return false;

    RegistryInfo entered;
    const bool stored = showErrors("frmOptions/SaveTheForm", [&] {
        // Comes before the database is written, so a failure in it leaves nothing stored.
        entered = m_locations.entered(m_registry);
        if (!DefaultPathMode()) saveInDatabase();
    });
    if (!stored) return false;

    entered.AssignCurModemString = m_modem->text();
    // Kept so that a failed registry save can undo the flag below without losing a change that an
    // earlier Apply had recorded.
    const bool hadChosenOther = gDefaultDBChanged;
    if (joinPath(entered.AssignTheDBPath, entered.AssignDefaltDBName).compare(gDBPath, Qt::CaseInsensitive) !=
        0)
        gDefaultDBChanged = true;
    // Sent when the database part is stored but the registry is not yet written: receivers can use
    // the new system settings, not the new registry values.
    emit saved();
    // On failure the dialog stays open and marked as changed, while what went into the database
    // remains there. OK or Apply then saves everything again.
    if (!entered.SaveRegistryInfo()) {
        gDefaultDBChanged = hadChosenOther;
        return false;
    }
    // Taken over only after a successful save, since the next entered() compares the backup folder
    // with this one to decide whether a backup is due.
    m_registry = entered;
    fields().setChanged(false);
    m_apply->setEnabled(false);
    return true;
}

void frmOptions::saveInDatabase() {
    // Edits a copy. The shared settings are replaced after the commit, so an error on the way
    // leaves them as they were.
    SystemSettings settings = *m_settings;
    for (const Flag &flag : m_flags) settings.*flag.setting = flag.box->isChecked();
    settings.Days2SaveTrans = m_filesToKeep->text();

    // Captions and settings belong to one transaction, and commit() is reached only when both have
    // been written.
    Transaction saving(m_db);
    Recordset strings = m_db.edit("UserStrings");
    strings.edit();
    for (const auto &[box, field] : m_userStrings)
        if (box->isModified()) strings[field] = box->text();
    strings.update();
    storeSystemSettings(m_db, settings);
    saving.commit();
    *m_settings = settings;
}

}  // namespace console
