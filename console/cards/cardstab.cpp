/*
 * Shows the cards that match an account and a type, or, while m_defaultsOf holds a type, the
 * CardDefaults of that type in their place. Both modes run through showList, which sets the filter
 * controls, binds the fields and has load open the matching query; recordShown then fills and
 * arranges the fields for the record. m_filter survives a visit to the defaults, so going back
 * gives the earlier list. Saving, removing and mass changes end by emitting the news signals, and
 * this tab listens to the same signals to refresh itself.
 */
#include "cardstab.h"

#include "cardmoves.h"
#include "console/accounts/accountrecords.h"
#include "console/shell/common.h"
#include "console/shell/systemsettings.h"
#include "domain/odometercard.h"
#include "platform/forms/operation.h"
#include "texts/console/cards.h"
#include "texts/console/editor.h"
#include "texts/console/menus.h"

#include <QLayout>
#include <QMenu>

namespace console {

namespace {
const RecordTab::Texts cardTexts = {.caption = Text::CardsCaption,
                                    .name = Text::MenuReportCards,
                                    .browsing = Text::BrowsingCards,
                                    .changed = Text::CardChanged,
                                    .adding = Text::AddingCard,
                                    .saving = Text::SavingCard,
                                    .helpPage = "cards"};

std::vector<GridColumn> columns() {
    return {
        {"CardNumber", text(Text::CardNumberColumn), 12},   {"Name", text(Text::CardNameColumn), 24},
        {"ShortName", text(Text::CardShortNameColumn), 12}, {"LastDate", text(Text::CardLastUseColumn), 11},
        {"Odometer", text(Text::CardOdometerColumn)},       {"CardType", text(Text::CardTypeColumn)},
        {"ExpDate", text(Text::CardExpiryColumn), 11},      {"AcctNum", text(Text::CardAccountColumn)},
    };
}
}  // namespace

CardsTab::CardsTab(const TabContext &context)
    : RecordTab(context, cardTexts, "card", "dbgCards", columns()),
      m_card(context, this),
      m_accounts(new AccountList(context.db)),
      m_types(new DropDown) {
    // setOrder below finds this list by its object name, so the two strings must stay equal.
    m_types->setObjectName("cardCboCardType");
    auto *filters = new QWidget;  // a page of their own, since choosing in them changes no card
    layOut(filters, row({LayoutItem(m_accounts).labelled(text(Text::CardAccountLabel)).width(40),
                         LayoutItem(m_types).labelled(text(Text::CardTypeLabel))}));
    filters->layout()->setContentsMargins({});
    setContent(column({
        filters,
        &grid(),
        m_card.layout([this] { applyToAll(); }),
        row(recordButtons()),
    }));
    fields().setOrder({"cardCboAcctNumber", "cardCboCardType", "dbgCards"});
    menu().addSeparator();
    m_changeType = menu().addAction("Change Card Type", this, [this] {
        showErrors("frmtabs/mnuChngCard_Click", [this] { changeTypes(); });
    });
    m_changeType->setObjectName("mnuChngCard");

    for (DropDown *filter : std::initializer_list<DropDown *>{m_accounts, m_types})
        connect(filter, &DropDown::edited, this, &CardsTab::chooseFilter);
    // The base class announces each change of state, and followState then adds what depends on the
    // filter and on the defaults mode.
    connect(this, &RecordTab::stateChanged, this, &CardsTab::followState);
    connect(&news(), &RecordNews::cardsChanged, this, &RecordTab::refresh);
    // Accounts may change in the middle of other work, for instance while store runs, so the
    // filter is checked again once the program is idle.
    connect(&news(), &RecordNews::accountsChanged, this,
            [this] { whenIdle(this, [this] { followAccounts(); }); });
    // A renumbered account is still the same account: the filter takes the new number instead of
    // being reset by followAccounts. Without an account in the filter the comparison fails and
    // nothing happens.
    connect(&news(), &RecordNews::accountRenumbered, this, [this](const QString &before, const QString &now) {
        if (m_filter.account != before) return;
        m_filter.account = now;
        showList();
    });
    showList();
}

// ---- Which cards are listed ----

void CardsTab::showList() {
    showFilter();
    // The binding comes before the reading, because the flag decides whether the fields belong to
    // a card or to a row of defaults.
    m_card.bind(fields(), m_defaultsOf.has_value());
    readRecords("frmtabs/cardLoadDataBase", [this] { showSorted("CardNumber"); });
}

// The field and the order count only for cards; the defaults are picked by their type alone.
void CardsTab::load(const QString &field, Qt::SortOrder order) {
    if (m_defaultsOf)
        return source().open(db().edit("SELECT * FROM CardDefaults WHERE CardType = ?", *m_defaultsOf));
    source().open(openCards(db(), m_filter, orderBy(field, order)));
}

// Puts the controls back to what m_filter and m_defaultsOf say. The types are refilled each time
// because "All Cards" is offered only for cards: defaults belong to one type.
void CardsTab::showFilter() {
    if (m_accounts->account() != m_filter.account) m_accounts->setAccount(m_filter.account);
    m_types->clear();
    if (!m_defaultsOf) m_types->addItem("All Cards", "A");
    for (const auto &[name, letter] : cardTypes()) m_types->addItem(name, letter);
    m_types->select(m_defaultsOf.value_or(m_filter.type));
}

// Changed defaults are saved without a question, whereas for a card the user is asked. If the
// record can't be left, showFilter undoes the choice in the controls. In defaults mode only
// m_defaultsOf changes: coming from type X and choosing Y there, the user finds the cards of X
// again afterwards.
void CardsTab::chooseFilter() {
    const Operation operation;
    const CardFilter chosen = {m_accounts->account(), m_types->currentData().toString()};
    const bool mayLeave = m_defaultsOf ? !isChanged() || save() : offerToSave(text(Text::SaveRecordQuestion));
    if (!mayLeave) return showFilter();
    if (m_defaultsOf)
        m_defaultsOf = chosen.type;
    else
        m_filter = chosen;
    showList();
}

/// The chosen account may have another name now, or be gone.
void CardsTab::followAccounts() {
    m_accounts->setAccount(m_filter.account);
    // If the list accepts the account, it is still there. If it is gone, the filter is dropped,
    // unless there are unsaved edits, which a new list would take away.
    if (m_accounts->account() == m_filter.account || isChanged()) return;
    m_filter = {};
    showList();
}

void CardsTab::fillLists() {
    followAccounts();
    CardTabSupListBoxUpdate();
}

// ---- Showing a card ----

void CardsTab::followSettings() {
    m_card.follow(SystemSettingsFlags);
}

void CardsTab::recordShown() {
    Recordset &card = source().rows();
    if (isNew()) {
        // A new card starts with the defaults written into its row, and the fields are shown again
        // to pick them up. An error here is logged and leaves the new card open.
        logErrors("frmtabs/cardTabLoadCardDefault",
                  [&] { cardTabLoadCardDefault(db(), card, m_filter, SystemSettingsFlags); });
        fields().show(card);
    }
    if (source().showsRow()) m_card.codes().show(card);
    using enum CardFields::Showing;
    // The order of the cases matters: a new card is tested before hasRow and before the defaults.
    // It has no stored type yet, so its type comes from the filter.
    m_card.arrangeFor(isNew()              ? NewCard
                      : !source().hasRow() ? Nothing
                      : m_defaultsOf       ? Defaults
                                           : StoredCard,
                      isNew() ? m_filter.type : stored("CardType").toString());
}

void CardsTab::focusAfterCancel() {
    if (!m_defaultsOf) m_accounts->setFocus();
}

// While defaults are edited, the account and the grid have no meaning and are switched off. The
// type stays enabled, so that one can go from the defaults of one type to those of another.
// Changing types needs a specific filter and at least one listed card.
void CardsTab::followState() {
    if (m_defaultsOf) grid().setEnabled(false);
    m_accounts->setEnabled(!isNew() && !m_defaultsOf);
    m_types->setEnabled(!isNew());
    m_changeType->setEnabled(mayAdd() && source().count() > 0);
}

QString CardsTab::statusText() const {
    return m_defaultsOf && !isChanged() ? text(Text::EditingCardDefaults) : RecordTab::statusText();
}

void CardsTab::describe(EditorState &state) const {
    if (state.tab != RecordEditor::Cards) return;
    state.editsCardDefaults = m_defaultsOf.has_value();
    // "A" stands for all types, and defaults can be edited for one type only.
    state.canEditCardDefaults = !isNew() && m_filter.type != "A";
    state.canReassign = !isNew() && m_filter.account;
}

// ---- Changing cards ----

bool CardsTab::store() {
    if (!m_card.check(SystemSettingsFlags)) return false;
    Recordset &card = source().rows();
    if (m_defaultsOf) {
        fields().store(card);
        source().save();
        return true;
    }

    const bool isAdded = isNew();
    // The old controller data and odometer are read before fields().store overwrites the row, as
    // both are compared with the new values below. A stored card gets the Modified mark only if
    // its controller data differ, so an edit of other fields doesn't set it.
    const std::vector<Value> held = controllerData(card);
    const QString odometer = card["Odometer"].toString();
    fields().store(card);
    if (!isAdded && controllerData(card) != held) card["Modified"] = true;
    // The time of the odometer, the card count and the card itself share this transaction, which
    // is handed to save together with the record.
    Transaction saving(context().workspace);
    if (card["Odometer"].toString() != odometer)
        setOdometerTypedAt(db(), card["CardNumber"].toString(), {QDate::currentDate(), QTime::currentTime()});
    if (isAdded) countNewCard(db(), *m_filter.account);
    source().save(&saving);
    // The news goes out after the save, so that listeners read the stored card. Only an added card
    // changes the count of its account, hence the second signal.
    emit news().cardsChanged();
    if (isAdded) emit news().accountsChanged();
    return true;
}

void CardsTab::removeRecord() {
    // Read before the removal, after which the card can't tell its account any more. The count is
    // updated after it, so that the removed card is left out, and within the same transaction.
    const QString account = stored("AcctNum").toString();
    Transaction removing(context().workspace);
    source().remove();
    AcctUpdateNumberOfCards(db(), account);
    removing.commit();
    emit news().cardsChanged();
    emit news().accountsChanged();
}

void CardsTab::applyToAll() {
    if (!m_card.checkFuelEconomy()) return;
    const BusyPointer busy;
    ShowStatusText(text(Text::UpdatingFuelEconomy), true);
    showErrors("frmtabs/CardCmdAppToAll_Click", [this] {
        applyFuelEconomyToAll(db(), m_card.estimate(), m_card.range());
        // A new card has no stored row to edit again. For a stored one the edit is started afresh,
        // since the mass update has written to the table beneath it.
        if (isNew()) return;
        source().rows().cancel();  // the fields keep the edits, and nobody else has changed the card
        source().rows().edit();
    });
    emit news().cardsChanged();
    updateState();
}

void CardsTab::CardReassignAccount() {
    // Reassigning needs one account as its source and a list of cards, not defaults; unsaved edits
    // are settled first.
    if (!m_filter.account || m_defaultsOf || !offerToSave(text(Text::SaveRecordQuestion))) return;
    frmReassign(context(), m_filter, this).exec();
}

void CardsTab::changeTypes() {
    const Operation operation;
    if (offerToSave(text(Text::SaveRecordQuestion)))
        ChngCard(context(), m_filter, stored("CardNumber").toString(), this).exec();
}

// ---- The defaults of a type ----

void CardsTab::toggleCardDefaults() {
    if (m_defaultsOf) {
        if (isChanged()) showMessage(this, "The card defaults has been changed");
        if (isChanged() && !save()) return;
        m_defaultsOf.reset();
    } else {
        if (m_filter.type == "A" || !offerToSave(text(Text::SaveRecordQuestion))) return;
        m_defaultsOf = m_filter.type;
    }
    showList();
    if (!m_defaultsOf) grid().setFocus();  // or the next key would replace the PIN of the card that is shown
}

}  // namespace console
