#include "accountstab.h"

#include "console/cards/frmadvanced.h"
#include "console/shell/common.h"
#include "console/shell/configuration.h"
#include "console/shell/systemsettings.h"
#include "platform/forms/form.h"
#include "texts/console/accounts.h"
#include "texts/console/editor.h"
#include "texts/console/menus.h"

#include <QApplication>

namespace console {

namespace {
const RecordTab::Texts accountTexts = {.caption = Text::AccountsCaption,
                                       .name = Text::MenuReportAccounts,
                                       .browsing = Text::BrowsingAccounts,
                                       .changed = Text::AccountChanged,
                                       .adding = Text::AddingAccount,
                                       .saving = Text::SavingAccount,
                                       .helpPage = "accounts"};

/// What the operator is told, and where he is taken, when a part of the save fails.
struct SaveStep {
    const char *source = nullptr;
    TextEntry failure = Text::AccountKeyInUse;
    QWidget *field = nullptr;
};

std::vector<GridColumn> columns() {
    return {
        {"AcctNum", text(Text::AccountIdColumn), 12},
        {"Name", text(Text::AccountNameColumn), 20},
        {"ContName", text(Text::AccountContactColumn), 14},
        {"Phone", text(Text::AccountPhoneColumn), 13},
        {"NumberOfCards", text(Text::AccountCardsColumn)},
        {"Address1", text(Text::AccountAddressColumn), 15},
        {"City", text(Text::AccountCityColumn), 11},
        {"State", text(Text::AccountStateColumn)},
        {"ZipCode", "ZipCode"},
    };
}
}  // namespace

AccountsTab::AccountsTab(const TabContext &context)
    : RecordTab(context, accountTexts, "Acct", "dbgAccts", columns()) {
    setContent(content());
    connect(&news(), &RecordNews::accountsChanged, this, &RecordTab::refresh);
    readRecords("frmtabs/AcctLoadDataBase", [this] { showSorted("AcctNum"); });
}

LayoutItem AccountsTab::content() {
    const auto plain = [](const char *name, TextEntry label, int limit, const char *field) {
        return textField(name, text(label), limit).keys(Keys::AlphaNum).bind(field);
    };
    DateField *opened;
    const LayoutItem address = column({
        row({
            plain("AcctTxtNumber", Text::AccountIdLabel, 20, "AcctNum")
                .check([this] { return tidy(); })
                .to(m_number),
            textField("AcctTxt_Qul2AcctNum", text(Text::SystemAccountLabel), 4)
                .wholeNumber()
                .bind("Qul2Acct")
                .check([this] { return tidy(); })
                .to(m_systemNumber),
        }),
        textField("AcctTxtName", text(Text::AccountNameLabel), 50).bind("Name").to(m_name),
        plain("AcctTxtAddress1", Text::AccountAddressLabel, 35, "Address1"),
        plain("AcctTxtAddress2", {}, 35, "Address2"),
        plain("AcctTxtCity", Text::AccountCityLabel, 50, "City"),
        row({plain("AcctTxtState", Text::AccountStateLabel, 20, "State"),
             plain("AcctTxtZipCode", Text::AccountZipLabel, 10, "ZipCode")}),
        plain("AcctTxtContect", Text::AccountContactLabel, 50, "ContName"),
        textField("AcctTxtPhone", text(Text::AccountPhoneLabel), 30).keys(Keys::Phone).bind("Phone"),
        textField("AcctTxtFax", text(Text::AccountFaxLabel), 30).keys(Keys::Phone).bind("Fax"),
    });
    const LayoutItem details = column({
        textField("AcctTxtEmail", text(Text::AccountEMailLabel), 50).bind("EMail"),
        row({
            dateField("AcctDtpOpenDate", text(Text::AccountOpenedLabel)).bind("OpenDate").to(opened),
            textField("AcctTxtLastUse", text(Text::AccountLastUsedLabel), 12).disabled().to(m_lastUse),
        }),
        textField("AcctTxtUser1", text(Text::AccountUser1Label), 50).bind("User1").to(m_user[0]),
        textField("AcctTxtUser2", text(Text::AccountUser2Label), 50).bind("User2").to(m_user[1]),
        textField("AcctTxtUser3", text(Text::AccountUser3Label), 50).bind("User3").to(m_user[2]),
        textField("AcctTxtUser4", text(Text::AccountUser4Label), 50).bind("User4").to(m_user[3]),
        notesField("AcctTxtMemo", text(Text::AccountNotesLabel)).bind("Memo"),
    });
    opened->setDateRange({1980, 1, 1}, {2100, 12, 31});

    const LayoutItem reprice = button("AcctCmdPrice", text(Text::RepriceButton), [this] {
        if (context().configuration.reprice(this)) emit news().transactionsChanged();
    });
    LayoutItems commands = recordButtons();
    commands.push_back(buttons({
        button("AcctCmdAdvanced", text(Text::DruAccountButton), [this] { editCardValues(m_stored.number); })
            .hidden(),
        reprice,
    }));
    return column({&grid(), row({address, details}), row(commands)});
}

// ---- Showing accounts ----

void AccountsTab::load(const QString &field, Qt::SortOrder order) {
    source().open(
        db().edit(Query{.table = "Account", .where = "NOT Deleted", .order = orderBy(field, order)}));
}

void AccountsTab::followSettings() {
    m_systemNumber->setVisible(SystemSettingsFlags.UseAcctsOnSys);
}

void AccountsTab::addCaptioned(CaptionedFields &fields) const {
    fields.AcctUser1 = m_user[0];
    fields.AcctUser2 = m_user[1];
    fields.AcctUser3 = m_user[2];
    fields.AcctUser4 = m_user[3];
}

void AccountsTab::recordShown() {
    m_stored = {stored("AcctNum").toString(), stored("Name").toString(), stored("Qul2Acct").toString()};
    const bool hasAccount = isNew() || source().hasRow();
    fields().lock(!hasAccount);
    m_systemNumber->setEnabled(hasAccount && m_stored.systemNumber.isEmpty());
    m_lastUse->setText(shownText(stored("LastDate").toDate()));
    if (isNew()) m_number->setFocus();
}

QString AccountsTab::statusText() const {
    return m_editsDefaults ? "Pop up the default button to turn off editing DRU Account Card Default mode."
                           : RecordTab::statusText();
}

void AccountsTab::describe(EditorState &state) const {
    if (state.tab != RecordEditor::Accounts) return;
    state.editsCardDefaults = m_editsDefaults;
    state.canEditCardDefaults = !isNew();
}

// ---- The defaults for the cards of new accounts ----

void AccountsTab::toggleCardDefaults() {
    if (!offerToSave(text(Text::SaveRecordQuestion))) return;
    m_editsDefaults = !m_editsDefaults;
    setEnabled(!m_editsDefaults);
    updateState();
    if (m_editsDefaults) editCardValues({});
}

void AccountsTab::editCardValues(const QString &account) {
    frmAdvanced(context(), account, window()).exec();
    updateState();
}

// ---- Changing accounts ----

bool AccountsTab::tidy() {
    if (m_number->text() != m_stored.number) m_number->setText(m_number->text().trimmed());
    if (m_systemNumber->isEnabled()) m_systemNumber->setText(paddedSystemNumber(m_systemNumber->text()));
    return true;
}

void AccountsTab::refuse(const AccountFault &fault) {
    using enum AccountFault::Kind;
    if (fault.kind == SystemNumberRefused) QApplication::beep();
    showMessage(this, fault.message,
                fault.kind == NoNumber ? QMessageBox::Critical
                : fault.awaitsRemoval  ? QMessageBox::Warning
                                       : QMessageBox::Information);
    if (fault.kind == NumberTaken) m_number->clear();
    if (fault.kind <= NumberTaken)
        m_number->setFocus();
    else if (fault.kind == NoName)
        m_name->setFocus();
    else
        m_systemNumber->setFocus();
}

/// Whether an account gets what is stored under a number, which may have been another account's.
bool AccountsTab::mayTakeOver(const QString &number, TextEntry question) {
    const qint64 count = transactionsOf(db(), number);
    return count == 0 || confirm(this, text(question).arg(number).arg(count));
}

bool AccountsTab::store() {
    tidy();
    const AccountEntry before = m_stored, entry = {m_number->text(), m_name->text(), m_systemNumber->text()};
    const bool usedOnSites = SystemSettingsFlags.UseAcctsOnSys;
    if (const auto fault = faultOfAccount(db(), entry, before, usedOnSites)) {
        refuse(*fault);
        return false;
    }
    if (isNew() && !mayTakeOver(entry.number, Text::TakeOverTransactionsQuestion)) {
        m_number->setFocus();
        return false;
    }
    const bool resendsCards = usedOnSites && entry.systemNumber != before.systemNumber;
    const QString unknown = '?' + entry.systemNumber;  // billed on sites before an account had it
    bool takesOver = false;
    const auto offer = [&] {
        takesOver =
            transactionsOf(db(), unknown) > 0 && mayTakeOver(unknown, Text::TakeOverBilledOnSitesQuestion);
    };
    if (resendsCards)
        offer();
    else if (usedOnSites &&
             !db().value("SELECT 1 FROM Transactions WHERE AcctNum = ? LIMIT 1", unknown).isNull())
        ignoreErrors(offer);  // a missing archive puts the question off to a later save

    const BusyPointer busy;
    const bool isRenumbered = !isNew() && entry.number != before.number;
    fields().store(source().rows());
    SaveStep step;
    try {
        Transaction saving(context().workspace);
        if (isNew())
            addAccountCard(db(), entry.number, SystemSettingsFlags);
        else
            markAccountModified(db(), before.number);
        step = {"TWDBUtil/UpdateAllWithModifiedAccount", Text::CardsNotRenumbered, m_number};
        if (isRenumbered)
            UpdateAllWithModifiedAccount(context().workspace, db(), entry.number, before.number);
        step = {"TWDBUtil/AcctUpdateAssociatedCards", Text::CardsNotMarked, m_systemNumber};
        if (resendsCards) AcctUpdateAssociatedCards(db(), entry.number);
        step = {};
        if (takesOver) billTransactions(context().workspace, db(), entry.number, unknown);
        source().save(&saving);
    } catch (const Error &error) {
        if (step.source)
            showErrors(step.source, [&] { throw error; });
        else if (error.number() != ErrorNumber::DuplicateKey)  // somebody has taken it since the check
            throw;
        showMessage(this, text(step.failure));
        returnTo(step.field ? step.field : m_number);
        return false;
    }

    if (isRenumbered) emit news().accountRenumbered(before.number, entry.number);
    emit news().accountsChanged();
    if (isRenumbered || resendsCards) emit news().cardsChanged();
    if (isRenumbered || takesOver) emit news().transactionsChanged();
    return true;
}

bool AccountsTab::confirmRemoval() {
    if (!NoAssociatedCards(db(), m_stored.number))
        return confirm(this, text(Text::DeleteAccountCardsQuestion));
    return !SystemSettingsFlags.ConfirmRecordDeletion || RecordTab::confirmRemoval();
}

void AccountsTab::removeRecord() {
    Transaction removing(context().workspace);
    DelAllAssociatedCards(db(), m_stored.number);
    source().remove();
    removing.commit();
    emit news().accountsChanged();
    emit news().cardsChanged();
}

void AccountsTab::tellWhyNotRemoved(const Error &error) {
    showMessage(this, error.text() + "\n\n" + text(Text::AccountNotDeleted), QMessageBox::Warning);
    writeToErrorLog(error, "TWDBUtil/DeleteTheAccount");
}

}  // namespace console
