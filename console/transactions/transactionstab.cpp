/*
 * Builds the tab, a list of transactions above the controls for one of them, and decides what is
 * shown and what is open. Rows come in through transLoadDatabase(), which sets the mode and opens
 * them; for the row shown, recordShown() fills the controls and transControlLock() opens or locks
 * them by the mode's view. The site, the cards, the amounts, the date and the time are bound to no
 * column: transUpdateControls() puts them in, and the editing half collects them again for
 * storing.
 */
#include "transactionstab.h"

#include "console/shell/sitecommands.h"
#include "frmuserprompts.h"
#include "keylist.h"
#include "platform/forms/operation.h"
#include "platform/forms/waits.h"
#include "texts/console/editor.h"
#include "texts/console/menus.h"
#include "texts/console/transactions.h"
#include "texts/shared/entries.h"

#include <QHeaderView>
#include <QLayout>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QScrollBar>

namespace console {

namespace {
using Controls = std::initializer_list<QWidget *>;

const RecordTab::Texts transactionTexts = {.caption = Text::TransactionsCaption,
                                           .name = Text::MenuReportTransactions,
                                           .browsing = Text::BrowsingTransactions,
                                           .changed = Text::TransactionChanged,
                                           .adding = Text::AddingTransaction,
                                           .saving = Text::SavingTransaction,
                                           .helpPage = "transactions"};

/// With so many decimals, or with all of them where it has more.
template <int decimals>
QString amountText(const Value &amount) {
    // amountText<3> shows 2.5 as 2.500. For 2.4999 the fixed text 2.500 reads back as another
    // number, so the amount is shown in full as 2.4999.
    const QString fixed = QString::number(amount.toDouble(), 'f', decimals);
    return Value(fixed.toDouble()) == amount ? fixed : amount.toString();
}

std::vector<GridColumn> columns() {
    return {
        {"SiteID", text(Text::ColumnSiteId)},
        {"TransNum", text(Text::ColumnTransaction)},
        {"Date", text(Text::ColumnTransactionDate), 10,
         [](const Value &date) { return shownText(date.toDate()); }},
        {"Time", text(Text::ColumnTransactionTime), 8},
        {"AcctNum", text(Text::ColumnAccountId)},
        {"Card1", text(Text::ColumnFirstCard)},
        {"Card2", text(Text::ColumnSecondCard)},
        {"Pump", text(Text::ColumnPump)},
        {"Qty", text(Text::ColumnQuantity), 8, amountText<3>},
        {"PPG", text(Text::ColumnUnitPrice), 0, amountText<3>},
        {"TransTotal", text(Text::ColumnTotal), 7, amountText<2>},
        {"Odometer", text(Text::ColumnOdometer)},
    };
}

// A failing query counts as no rows, since the answer stays false unless the query sets it.
bool hasRows(const Database &db, const Query &query) {
    const QString where = query.where.isEmpty() ? QString() : " WHERE " + query.where;
    bool any = false;
    ignoreErrors([&] { any = db.value("SELECT 1 FROM " + query.table + where).toBool(); });
    return any;
}
}  // namespace

TransactionsTab::TransactionsTab(const TabContext &context)
    : RecordTab(context, transactionTexts, "trans", "dbgTrans", columns()) {
    // Must come first: it creates the controls and sets the member pointers that the lines below
    // use.
    setContent(content());
    m_number->setRule([this](const QString &name) {
        // Takes M001, 123 and an empty text; 12M and a small m are refused.
        static const QRegularExpression number("^M?[0-9]*$");  // "M": entered by hand
        return m_number->text().contains(number) ? QString() : text(shared::Text::TakesWholeNumber).arg(name);
    });
    // Most of the time the tab is only read, so that what is locked must stay legible.
    QPalette colors;
    QColor locked = colors.color(QPalette::Active, QPalette::WindowText);
    locked.setAlphaF(0.68f);
    colors.setColor(QPalette::Disabled, QPalette::WindowText, locked);
    setPalette(colors);
    for (QWidget *control : Controls{m_site, m_date, m_time, m_card1, m_card2})
        control->setFixedHeight(m_number->sizeHint().height());  // the three columns keep in line
    connect(&fields(), &Fields::edited, this, &TransactionsTab::noteEdit);
    connect(&news(), &RecordNews::transactionsChanged, this, &RecordTab::refresh);
    readRecords("frmtabs/transLoadDatabase", [this] { transLoadDatabase(view().query, m_mode); });
    transControlLock();
}

LayoutItem TransactionsTab::content() {
    using enum TWUtility::Offer;
    const auto list = [this](const char *name, TextEntry label, TWUtility::Offer offer, KeyList *&member) {
        return LayoutItem(new KeyList(name, db(), offer)).labelled(text(label)).width(21).to(member);
    };
    const auto field = [](const char *name, TextEntry label, int limit, const char *column,
                          TextField *&member) {
        return textField(name, text(label), limit).bind(column).to(member);
    };
    // The check refers to the tab's own member and not to a local, so it stays valid after
    // content() returns. Of these fields tidy() changes the product, the price and the quantity;
    // the others keep their text.
    const auto number = [&](const char *name, TextEntry label, int limit, const char *column,
                            TextField *&member) {
        return field(name, label, limit, column, member).width(10).check([this, &member] {
            return tidy(member);
        });
    };
    // Bound to no column: transUpdateControls() shows the amounts with fixed decimals, and
    // editedGroups() stores price, quantity and total together.
    const auto amount = [&](const char *name, TextEntry label, int limit, TextField *&member) {
        return number(name, label, limit, "", member).decimalNumber();
    };
    const auto lookedUp = [&](const char *name, TextEntry label, const char *column, TextField *&member) {
        return field(name, label, 0, column, member).width(21).disabled();
    };
    // Leaving the date opens a new transaction for entry even if the day was kept, when there is
    // no edit for noteEdit() to follow. The answer is true in either case, so the operator isn't
    // held back.
    const auto leaveDate = [this] {
        if (isNew()) transAddNewRecord();
        return true;
    };

    const LayoutItem where = column({
        list("transCboId", Text::TransSiteId, Sites, m_site),
        dateField("dtpDate", text(Text::TransDate)).check(leaveDate).to(m_date),
        dateField("dtpTime", text(Text::TransTime), DateField::Time).to(m_time),
        number("transTxtNumber", Text::TransNumber, 4, "TransNum", m_number).keys(Keys::Digits),
        number("transTxtSeqNum", Text::TransSequence, 5, "SeqNum", m_sequence).wholeNumber(),
        field("transTxtMiscKB", Text::TransMiscEntries, 10, "MiscKB", m_misc).keys(Keys::AlphaNum).width(10),
        textField("transTxtPollDate", text(Text::TransPollDate)).width(21).disabled().to(m_pollDate),
    });
    const LayoutItem what = column({
        number("transTxtPump", Text::TransPump, 3, "Pump", m_pump).wholeNumber(),
        number("transTxtProdId", Text::TransProduct, 2, "ProdId", m_product).wholeNumber(),
        amount("transTxtPPG", Text::PricePerGallon, 8, m_price),
        amount("transTxtQty", Text::TransQuantity, 10, m_quantity),
        amount("transTxtTotal", Text::TransTotal, 10, m_total).readOnly(),
        number("transTxtOdom", Text::TransOdometer, 8, "Odometer", m_odometer).decimalNumber(),
        number("transTxtTermCode", Text::TransTermCode, 1, "TermCode", m_termCode).wholeNumber(),
    });
    const LayoutItem who = column({
        list("transCboCard1", Text::TransCard1, DriverCards, m_card1),
        lookedUp("transTxtDrvName", Text::TransDriverName, "DrvrName", m_driverName),
        list("transCboCard2", Text::TransCard2, VehicleCards, m_card2),
        lookedUp("transTxtVehcName", Text::TransVehicleName, "VehcName", m_vehicleName),
        lookedUp("transTxtAcctNum", Text::TransAccountId, "AcctNum", m_account),
        lookedUp("transTxtAcctName", Text::TransAccountName, "AcctName", m_accountName),
    });
    const LayoutItem flags =
        group("fraTrans", text(Text::TransMoreInfo),
              {row({
                  column({
                      checkBox("chkReceipt", text(Text::TransReceipt)).bind("Receipt").to(m_receipt),
                      checkBox("chkUnReconciled", text(Text::TransUnreconciled))
                          .bind("DontIncludeInRec")
                          .to(m_unreconciled),
                  }),
                  column({
                      checkBox("chkMEntry", text(Text::TransManualEntry)).bind("ManualEntry").disabled(),
                      checkBox("chkBadOD", text(Text::TransBadOdometer)).bind("BadOD").disabled(),
                  }),
              })});
    // Not bound here, as the column depends on the mode; transLoadDatabase() binds it.
    const LayoutItem reason = column({notesField("transTxtReason", text(Text::TransReason)).to(m_reason)});
    m_reason->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    m_reason->setFixedHeight(m_reason->minimumSizeHint().height());

    LayoutItems commands = recordButtons();
    commands.push_back(button("transCmdUserPrompts", text(Text::UserPromptsButton), [this] {
                           showUserPrompts();
                       }).to(m_prompts));
    commands.push_back(
        button("transCmdExportData", text(Text::ExportButton), [this] { exportView(); }).to(m_export));
    return column({&grid(), row({where, what, who}), row({flags, reason}), row(commands)});
}

void TransactionsTab::addCaptioned(CaptionedFields &fields) const {
    fields.MiscKBTitle = m_misc;
    fields.Crd1Title = m_card1;
    fields.Crd2Title = m_card2;
    fields.TranCrd1Short = m_driverName;
    fields.TranCrd2Short = m_vehicleName;
    fields.unitPrice = m_price;
}

/// Wide enough for all columns: an odometer that is cut off reads as another one.
QSize TransactionsTab::sizeHint() const {
    // The left margin counts for both sides, and the scroll bar is reckoned in even while it is
    // hidden.
    const int around =
        layout()->contentsMargins().left() * 2 + grid().verticalScrollBar()->sizeHint().width();
    return RecordTab::sizeHint().expandedTo({grid().horizontalHeader()->length() + around + 4, 0});
}

// ---- Views ----

bool TransactionsTab::transExistIncomplete() const {
    return hasRows(db(), viewOf(TransactionMode::Incomplete).query);
}

bool TransactionsTab::transExistBadOdometer() const {
    return hasRows(db(), viewOf(TransactionMode::BadOdometers).query);
}

void TransactionsTab::TransUpdateRecordsInStBar() {
    refresh();
    // The move waits for idle time and canCancel() is asked only then, so that an edit begun in
    // the meantime keeps its row.
    whenIdle(this, [this] {
        if (!canCancel()) source().moveFirst();
    });
}

void TransactionsTab::TransTabRefresh() {
    if (m_mode != TransactionMode::Browsing || canCancel()) return refresh();
    readRecords("frmtabs/TransTabRefresh", [this] { transLoadDatabase({"Transactions"}, m_mode); });
}

void TransactionsTab::focusOdometer() {
    m_odometer->setFocus();
}

void TransactionsTab::enterMode(TransactionMode mode) {
    const Query &listed = view().query, &wanted = viewOf(mode).query;
    // Browsing and Editing list the same table under the same condition, so going from one to the
    // other keeps the rows. Incomplete has another table and BadOdometers another condition, so
    // they are loaded.
    if (listed.table != wanted.table || listed.where != wanted.where) return transLoadDatabase(wanted, mode);
    m_mode = mode;  // the rows stay as they are, in their order
    source().cancel();
}

void TransactionsTab::load(const QString &field, Qt::SortOrder order) {
    transLoadDatabase(sorted(view().query, field, order), m_mode);
}

void TransactionsTab::transLoadDatabase(const Query &query, TransactionMode mode) {
    const BusyPointer busy;
    // The rows are read before anything is changed. If this throws, the tab keeps its mode and its
    // old rows.
    Recordset rows = db().edit(query);
    m_mode = mode;
    // Needs the new mode, as the name of the column comes from its view, and comes before open()
    // so that the field is bound when the new rows arrive.
    fields().bind(m_reason, view().reason);
    source().open(std::move(rows));
    grid().showOrder(query.order, Qt::AscendingOrder);
}

QString TransactionsTab::statusText() const {
    return canCancel() ? RecordTab::statusText() : text(view().status);
}

// ---- Showing a transaction ----

void TransactionsTab::recordShown() {
    // The flag isn't read from the row, so it starts as true until a first card is chosen. It has
    // to be set before transUpdateControls(), whose snapshots of the cards include it.
    m_takesSecondCard = true;
    logErrors("frmtabs/transUpdateControls", [this] { transUpdateControls(); });
    transControlLock();
    if (isNew()) m_site->setFocus();
}

// The site is open where everything may be edited, the odometer where only that may be corrected.
// With neither, the focus goes to the list.
void TransactionsTab::focusAfterCancel() {
    if (m_site->isEnabled()) return m_site->setFocus();
    if (m_odometer->isEnabled()) return returnTo(m_odometer);
    grid().setFocus();
}

void TransactionsTab::transUpdateControls() {
    const Value site = isNew() ? db().value("SELECT max(SiteId) FROM Site") : stored("SiteID");
    m_site->setKey(site.toString(), db().value("SELECT Name FROM Site WHERE SiteId = ?", site).toString());
    m_card1->setKey(stored("Card1").toString());
    m_card2->setKey(stored("Card2").toString());
    // Taken once the card boxes hold the stored keys. Both choices start from the same snapshot
    // until a card changes, and need it to bring the stored names and account back.
    m_beforeFirstCard = m_beforeSecondCard = shownCards();

    const QTime now = QTime::currentTime();
    m_date->setValue(stored("Date"));
    // A new transaction starts at the current minute: 14:35:52 becomes 14:35.
    m_time->setValue(isNew() ? QTime(now.hour(), now.minute()) : stored("Time"));
    // A stored transaction can lack its date or its time; the box is then emptied, so that it
    // doesn't show a moment that was not recorded.
    if (!isNew() && stored("Date").isNull()) m_date->clear();
    if (!isNew() && stored("Time").isNull()) m_time->clear();
    m_pollDate->setText(shownText(stored("PollDate")));
    setControlValue(m_price, amountText<3>(stored("PPG")));
    setControlValue(m_quantity, amountText<3>(stored("Qty")));
    setControlValue(m_total, amountText<2>(stored("TransTotal")));
    showAccountName();
}

/// Transactions hold its short name, if any.
void TransactionsTab::showAccountName() {
    // A placeholder appears only while the field itself is empty, so the name from the account
    // shows just where the transaction holds none.
    m_accountName->setPlaceholderText(
        db().value("SELECT Name FROM Account WHERE AcctNum = ?", m_account->text()).toString());
}

/// A new transaction begins with its site and its day. The rest opens when it has its number.
void TransactionsTab::transControlLock() {
    const auto enable = [](Controls controls, bool enabled) {
        for (QWidget *control : controls) control->setEnabled(enabled);
    };
    const TransactionView::Edits edits = source().hasRow() ? view().edits : TransactionView::Nothing;
    // In Browsing the view allows no edits, so a new transaction has only its site, date and time
    // open at first. When transAddNewRecord() marks it as changed, open becomes true and the
    // entries that depend on it follow.
    const bool editing = edits == TransactionView::Everything, open = editing || (isNew() && isChanged());
    enable({m_site, m_date, m_time}, editing || isNew());
    enable({m_number, m_sequence, m_misc, m_pump, m_product, m_price, m_quantity, m_total, m_card1, m_receipt,
            m_unreconciled},
           open);
    enable({m_card2}, open && m_takesSecondCard);
    enable({m_odometer}, open || edits == TransactionView::Odometer);
    enable({m_termCode, m_reason}, editing);
    // The first character decides: an empty name gives zero and hides the field, as in Browsing.
    m_reason->setVisible(*view().reason);
    m_pollDate->setVisible(m_mode == TransactionMode::Incomplete);

    m_export->setEnabled(source().count() > 0 && !isNew());
    if (source().hasRow() && !isNew())
        TWUtility::SetTransCmdButtons(source().rows(), *m_prompts);
    else
        m_prompts->setEnabled(false);
}

// ---- The other buttons ----

void TransactionsTab::exportView() {
    const QString where = view().query.where;  // without a condition the wizard would ask for one
    // The condition goes along, so that the export is limited as the mode is: Network passes
    // NetworkTrans = TRUE, while Incomplete has no condition and passes TRUE. The flag tells
    // Incomplete from the other modes.
    context().siteCommands.exportTransactions(where.isEmpty() ? "TRUE" : where,
                                              m_mode == TransactionMode::Incomplete);
}

void TransactionsTab::showUserPrompts() {
    // The dialog works on the same row source, so an unsaved edit has to be settled first. If
    // offerToSave() gives false, the dialog doesn't open.
    if (!offerToSave(text(Text::SaveRecordQuestion))) return;
    frmUserPrompts(db(), source(), view().edits == TransactionView::Everything, this).exec();
}

}  // namespace console
