// The half of the Transactions tab that follows the operator's entries and stores them.

#include "transactionstab.h"

#include "console/accounts/accountrecords.h"
#include "console/shell/common.h"
#include "economymarks.h"
#include "keylist.h"
#include "platform/forms/messages.h"
#include "platform/forms/steps.h"
#include "texts/console/transactions.h"

namespace console {

// A chosen card is followed first. On a new transaction, a change of the site, the date or the
// time then goes through transAddNewRecord(), since the suggested number holds for one site and
// one day.
void TransactionsTab::noteEdit(QWidget *control) {
    showErrors("frmtabs/transAssignTheAcct", [&] {
        if (control == m_card1) followFirstCard();
        if (control == m_card2) followSecondCard();
    });
    if (isNew() && (control == m_site || control == m_date || control == m_time)) transAddNewRecord();
}

void TransactionsTab::transAddNewRecord() {
    logErrors("frmtabs/transAddNewRecord", [this] {
        if (!fields().isEdited(m_number))
            m_number->setText(nextManualNumber(db(), m_site->key(), m_date->date()));
    });
    // Must come before transControlLock(), which opens the rest of a new transaction by
    // isChanged().
    fields().setChanged(true);
    transControlLock();
    updateState();
}

TransactionCards TransactionsTab::shownCards() const {
    return {m_card1->key(),    m_card2->key(),        m_driverName->text(), m_vehicleName->text(),
            m_account->text(), m_accountName->text(), m_takesSecondCard};
}

// Starts from the snapshot and not from what is shown, so that trying several cards leaves no
// trace of those in between. Stored with card 1001, changed to 1002 and back to 1001: the key
// equals the snapshot's, no lookup is made, and the stored names and account appear again.
void TransactionsTab::followFirstCard() {
    TransactionCards cards = m_beforeFirstCard;
    if (cards.card1 != m_card1->key()) {
        cards.card1 = m_card1->key();
        cards.firstChosen(db(), m_mode);
    }
    showCards(cards);
    // The choice of a second card now builds on this result. m_beforeFirstCard stays as it was, so
    // that the next choice of a first card starts afresh.
    m_beforeSecondCard = cards;
}

void TransactionsTab::followSecondCard() {
    TransactionCards cards = m_beforeSecondCard;
    if (cards.card2 != m_card2->key()) {
        cards.card2 = m_card2->key();
        cards.secondChosen(db());
    }
    showCards(cards);
    m_beforeFirstCard = cards;
}

void TransactionsTab::showCards(const TransactionCards &cards) {
    if (cards.card2 != m_card2->key()) m_card2->setKey(cards.card2);
    m_driverName->setText(cards.driverName);
    m_vehicleName->setText(cards.vehicleName);
    m_account->setText(cards.account);
    m_accountName->setText(cards.accountName);
    showAccountName();
    // Has to be set before transControlLock(), which enables the second card by it.
    m_takesSecondCard = cards.takesSecondCard;
    transControlLock();
}

/// Checks a field that the operator leaves. One that he has not edited stays as it is stored, and what an
/// incomplete transaction lacks may stay missing.
bool TransactionsTab::tidy(TextField *field) {
    const bool isRequired = isNew() || m_mode == TransactionMode::Editing;
    const QString typed = field->text();
    // An empty field passes unless it is required, a filled one unless it was edited. In the
    // Editing mode an empty pump is thus checked even if nobody touched it, while a stored price
    // that wasn't edited is left alone.
    if (typed.isEmpty() ? !isRequired : !fields().isEdited(field)) return true;
    try {
        if (field == m_pump && typed.isEmpty() && needsPump(m_site->key()))
            throw Error(Text::PumpRequired.number, text(Text::PumpRequired));
        if (field == m_product) field->setText(enteredProduct(typed));
        if (field == m_price) field->setText(enteredPrice(typed));
        if (field == m_quantity) field->setText(enteredQuantity(typed));
        if ((field == m_price || field == m_quantity) && !m_price->text().isEmpty() &&
            !m_quantity->text().isEmpty())
            m_total->setText(totalOf(m_quantity->text(), m_price->text()));
        return true;
    } catch (const Error &error) {
        showMessage(this, error.text());
        returnTo(field);
        return false;
    }
}

bool TransactionsTab::isComplete() {
    for (TextField *field : {m_product, m_price, m_quantity})  // a menu saves without leaving the field
        if (!field->text().isEmpty() && !tidy(field)) return false;

    using Entry = TransactionEntry;
    // Used both ways: to read the entry from the controls, and to find the control that belongs to
    // a refused member.
    const std::pair<QString Entry::*, QWidget *> controls[] = {
        {&Entry::siteId, m_site},      {&Entry::number, m_number},   {&Entry::card1, m_card1},
        {&Entry::pump, m_pump},        {&Entry::product, m_product}, {&Entry::price, m_price},
        {&Entry::quantity, m_quantity}};
    Entry entry;
    for (const auto &[member, control] : controls) entry.*member = controlValue(control).toString();
    const auto refusal = entry.refusal(m_mode);
    if (!refusal) return true;
    showMessage(this, text(refusal->message), QMessageBox::Critical);
    for (const auto &[member, control] : controls)
        if (member == refusal->entry) returnTo(control);
    return false;
}

bool TransactionsTab::store() {
    if (!isComplete()) return false;
    bool isAccountChanged = false;
    try {
        Recordset &transaction = source().rows();
        // Opened before the first write and handed to save(), so that the account's last use date
        // and the row belong to one transaction.
        Transaction together(db());
        fields().store(transaction);
        // Comes after the bound fields, to fill in those that no control is bound to, such as the
        // site, the price and the cards.
        for (const auto &[field, value] : editedGroups()) transaction[field] = value;
        markAsEntered(transaction, m_mode);
        if (m_mode != TransactionMode::Incomplete) markForEconomy(db(), transaction);
        const QDate day = transaction["Date"].toDate();
        // The number is asked for again, as the one shown may have been taken since. One that the
        // operator typed stays.
        if (isNew() && !fields().isEdited(m_number))
            transaction["TransNum"] = nextManualNumber(db(), m_site->key(), day);
        // On a new transaction isEdited() is true by itself, so that it is checked too. The error
        // carries the number of a duplicate key, so that a duplicate in the archive ends in the
        // same handler as one in the table.
        if (m_mode != TransactionMode::Incomplete && isEdited({m_site, m_date, m_time, m_number}) &&
            isInArchive(db(), transaction))
            throw Error(ErrorNumber::DuplicateKey, text(Text::DuplicateTransaction));
        isAccountChanged =
            day.isValid() && transUpdateLastUseDate(db(), transaction["AcctNum"].toString(), day);
        source().save(&together);
    } catch (const Error &error) {
        // Other errors are left to the caller. A duplicate is told to the operator, and the false
        // below says that nothing was stored.
        if (error.number() != ErrorNumber::DuplicateKey) throw;
        showMessage(this, text(Text::DuplicateTransaction), QMessageBox::Warning);
        writeToErrorLog(Error(error.number(), text(Text::DuplicateTransaction)), "frmtabs/transTabSave");
        writeToErrorLog(error, "frmtabs/transTabSave");
        return false;
    }
    if (isAccountChanged) emit news().accountsChanged();
    return true;
}

void TransactionsTab::removeRecord() {
    // Comes before the removal, as the row must still be there to tell which transactions are its
    // neighbours.
    if (m_mode != TransactionMode::Incomplete) markNeighboursForEconomy(db(), source().rows());
    RecordTab::removeRecord();
}

// On a new transaction everything counts as edited, so that editedGroups() then goes through all
// its groups.
bool TransactionsTab::isEdited(std::initializer_list<const QWidget *> controls) const {
    return isNew() || std::ranges::any_of(controls, [this](auto *it) { return fields().isEdited(it); });
}

/// What belongs together is stored together or not at all, so that saving over another user's changes
/// never leaves his quantity with our total.
std::vector<std::pair<QString, Value>> TransactionsTab::editedGroups() const {
    std::vector<std::pair<QString, Value>> values;
    const auto put = [&](const char *field, const QString &text) {
        values.emplace_back(field, text.isEmpty() ? Value() : text);
    };
    if (isEdited({m_site})) put("SiteID", m_site->key());
    if (isEdited({m_price, m_quantity})) {
        put("PPG", m_price->text());
        put("Qty", m_quantity->text());
        put("TransTotal", m_total->text());
    }
    if (isEdited({m_card1, m_card2})) {
        const TransactionCards cards = shownCards();
        // An empty first card leaves the stored one as it is, whereas an empty second card is
        // stored as null.
        if (!cards.card1.isEmpty()) put("Card1", cards.card1);
        put("Card2", cards.card2);
        put("DrvrName", cards.driverName);
        put("VehcName", cards.vehicleName);
        put("AcctNum", cards.account);
        put("AcctName", cards.accountName);
    }
    if (isEdited({m_date, m_time})) {
        const QDate day = m_date->date();
        // Without a valid time in its own box, the moment takes the time that the date box holds.
        const QTime time = m_time->time().isValid() ? m_time->time() : m_date->time();
        values.emplace_back("Date", day.isValid() ? Value(Moment{day, time}) : Value());
        values.emplace_back("Time", m_time->value());
    }
    return values;
}

/// A correction of an exported fuelling doesn't reach the accounts by itself.
QStringList TransactionsTab::claimedFields() const {
    QStringList claimed = RecordTab::claimedFields() << "Exported2Fleet";
    for (const auto &[field, value] : editedGroups()) claimed << field;
    return claimed;
}

}  // namespace console
