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

void TransactionsTab::noteEdit(QWidget *control) {
    m_edited << control;
    showErrors("frmtabs/transAssignTheAcct", [&] {
        if (control == m_card1) followCards(&TransactionCards::firstChosen);
        if (control == m_card2) followCards(&TransactionCards::secondChosen);
    });
    if (isNew() && (control == m_site || control == m_date || control == m_time)) transAddNewRecord();
}

void TransactionsTab::transAddNewRecord() {
    logErrors("frmtabs/transAddNewRecord", [this] {
        if (!m_edited.contains(m_number))
            m_number->setText(nextManualNumber(db(), m_site->key(), m_date->date()));
    });
    fields().setChanged(true);
    transControlLock();
    updateState();
}

void TransactionsTab::followCards(void (TransactionCards::*chosen)(const Database &)) {
    TransactionCards cards = {m_card1->key(),        m_card2->key(),    m_driverName->text(),
                              m_vehicleName->text(), m_account->text(), m_accountName->text(),
                              m_takesSecondCard};
    (cards.*chosen)(db());
    if (cards.card2 != m_card2->key()) {
        m_card2->setKey(cards.card2);
        m_edited << m_card2;
    }
    m_driverName->setText(cards.driverName);
    m_vehicleName->setText(cards.vehicleName);
    m_account->setText(cards.account);
    m_accountName->setText(cards.accountName);
    m_takesSecondCard = cards.takesSecondCard;
    transControlLock();
}

/// Checks a field that the operator leaves. What he only passes through stays as it is stored.
bool TransactionsTab::tidy(TextField *field) {
    const bool isChecked = isNew() || m_mode == TransactionMode::Editing;
    const QString typed = field->text();
    if (!isChecked || (!m_edited.contains(field) && !typed.isEmpty())) return true;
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
        field->setFocus();
        return false;
    }
}

bool TransactionsTab::isComplete() {
    for (TextField *field : {m_product, m_price, m_quantity})  // a menu saves without leaving the field
        if (!field->text().isEmpty() && !tidy(field)) return false;

    using Entry = TransactionEntry;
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
        if (member == refusal->entry) control->setFocus();
    return false;
}

bool TransactionsTab::store() {
    if (!isComplete()) return false;
    bool isAccountChanged = false;
    try {
        Recordset &transaction = source().rows();
        Transaction together(db());
        fields().store(transaction);
        storeChoices(transaction);
        markAsEntered(transaction, m_mode);
        if (m_mode != TransactionMode::Incomplete) markForEconomy(db(), transaction);
        const QDate day = transaction["Date"].toDate();
        if (isNew() && !m_edited.contains(m_number))
            transaction["TransNum"] = nextManualNumber(db(), m_site->key(), day);
        isAccountChanged = day.isValid() && transUpdateLastUseDate(db(), m_account->text(), day);
        source().save(&together);
    } catch (const Error &error) {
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
    if (m_mode != TransactionMode::Incomplete) markNeighboursForEconomy(db(), source().rows());
    RecordTab::removeRecord();
}

/// Of the lists and the pickers, as far as the operator has used them.
void TransactionsTab::storeChoices(Recordset &transaction) {
    const auto isChosen = [this](const QWidget *control) { return isNew() || m_edited.contains(control); };
    if (isChosen(m_site)) transaction["SiteID"] = m_site->key();
    if (isChosen(m_card1) && !m_card1->key().isEmpty()) transaction["Card1"] = m_card1->key();
    if (isChosen(m_card2)) transaction["Card2"] = m_card2->key().isEmpty() ? Value() : m_card2->key();
    if (isChosen(m_date) || isChosen(m_time)) {
        transaction["Date"] = Moment{m_date->date(), m_time->time()};
        transaction["Time"] = m_time->time();
    }
}

}  // namespace console
