/*
 * Runs the dialogs that move listed cards to another account or card type. CardMoveForm shows the
 * cards, gathers the choice in run() and calls moveCards(), which each derived dialog implements,
 * inside a transaction. After the commit it announces the change, then closes if all cards were
 * moved, or reads the list again so that more can follow.
 */
#include "cardmoves.h"

#include "cardlists.h"
#include "platform/forms/grid.h"
#include "texts/console/cards.h"
#include "texts/console/common.h"

#include <QCheckBox>
#include <QLabel>
#include <QScopeGuard>

namespace console {

// The derived class supplies the control for the target, and m_target is set while the content is
// laid out. m_cards is declared before m_list because the grid is constructed with it.
CardMoveForm::CardMoveForm(const Texts &texts, const TabContext &context, const CardFilter &listed,
                           LayoutItem target, const QString &note, QWidget *parent)
    : Form(texts.name, text(texts.title), parent),
      m_context(context),
      m_list(
          new Grid("lstCard", m_cards,
                   {{"CardNumber", text(Text::CardNumberColumn), 12}, {"Name", text(Text::CardNameColumn)}})),
      m_listed(listed),
      m_placard(new QLabel(text(Text::ReloadingCards), m_list)) {
    m_placard->setObjectName("txtReload");
    m_placard->setFrameShape(QFrame::StyledPanel);
    m_placard->setAutoFillBackground(true);
    m_placard->setMargin(12);
    m_placard->hide();
    m_list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    m_list->setMinimumSize(400, 240);
    LayoutItems choice = {checkBox("chkAssignAll", text(texts.all)).to(m_all)};
    if (!note.isEmpty()) choice.push_back(buttons({plainText("lblLabel", note)}));
    setContent(column({
        column({plainText("lblCards", text(texts.list)), m_list, row(choice)}),
        target.width(36).to(m_target),
        buttons({button(texts.command, text(texts.move), [this] { run(); }).to(m_move),
                 cancelButton("cmdCancel", text(Text::Cancel))}),
    }));
    m_target->setCurrentIndex(0);
    // The list is disabled while all cards are chosen, so that the selection shown can't come to
    // differ from what run() will move.
    connect(m_all, &QCheckBox::toggled, this, [this](bool all) {
        if (all)
            m_list->selectAll();
        else
            m_list->clearSelection();
        m_list->setEnabled(!all);
    });
    m_cards.open(openCards(context.db, listed));
    updateButtons();
}

// Has to run after each reading of the cards. The target list can be empty too, when there is no
// other account to move to.
void CardMoveForm::updateButtons() {
    m_move->setEnabled(m_cards.count() > 0 && m_target->count() > 0);
    m_all->setEnabled(m_cards.count() > 0);
}

void CardMoveForm::run() {
    const BusyPointer busy;
    // Without numbers, the choice means every card that matches the filter.
    CardChoice cards = {m_listed};
    if (!m_all->isChecked()) {
        // Creates an empty list, which means no cards. Left unset, a move with nothing selected
        // would take all of them.
        cards.numbers.emplace();
        const Recordset &rows = m_cards.rows();
        // Walks rows, not cells, so a range that spans both columns gives each of its cards once.
        for (const QItemSelectionRange &range : m_list->selectionModel()->selection())
            for (int row = range.top(); row <= range.bottom(); ++row)
                *cards.numbers << rows.valueAt(row, rows.fieldIndex("CardNumber")).toString();
    }
    // All updates of one move are committed together. The signals wait for the commit, so that
    // listeners who read again find the cards in their new place.
    Transaction moving(m_context.workspace);
    moveCards(cards, m_target->currentData().toString());
    moving.commit();
    emit m_context.news.cardsChanged();
    emit m_context.news.accountsChanged();

    // Nothing remains to be picked after moving all, so the dialog closes.
    if (m_all->isChecked()) return accept();
    reload();
}

void CardMoveForm::reload() {
    // The size has to be settled first, because the next line centres by it: in a list of 400 by
    // 240, a placard of 100 by 40 goes to (150, 100).
    m_placard->adjustSize();
    m_placard->move(m_list->rect().center() - m_placard->rect().center());
    m_placard->show();
    m_placard->repaint();  // no events are handled until the list is read
    // Hides the placard even if reading the cards throws.
    const auto shown = qScopeGuard([this] { m_placard->hide(); });
    m_cards.refresh();
    m_list->clearSelection();
    updateButtons();
}

// ---- To another account ----

static std::vector<ListEntry> otherAccounts(const Database &db, const QString &source) {
    std::vector<ListEntry> accounts;
    // An empty source means the maintenance cards themselves, which can't be their own target.
    if (!source.isEmpty()) accounts.push_back({"Maintance Card", ""});
    // Each label pads the number and its comma to 22 characters, so that the names line up in a
    // fixed-width font. The data is the bare number.
    for (const Row &row : db.read(
             "SELECT AcctNum, Name FROM Account WHERE NOT Deleted AND AcctNum <> ? ORDER BY AcctNum", source))
        accounts.push_back(
            {(row[0].toString() + ',').leftJustified(22) + row[1].toString(), row[0].toString()});
    return accounts;
}

// The filter must have an account, as it is dereferenced here. The note warns that the type of the
// filter doesn't limit a move of all cards; moveCards() shows why.
frmReassign::frmReassign(const TabContext &context, const CardFilter &listed, QWidget *parent)
    : CardMoveForm({"frmReassign", "CmdReassign", Text::ReassignTitle, Text::AssociatedCards,
                    Text::ReassignAll, Text::ReassignButton},
                   context, listed,
                   dropDown("cboAccount", text(Text::AssignTo), otherAccounts(context.db, *listed.account)),
                   listed.type == "A" ? "" : "\"All Cards\" moves those of the other types too.", parent) {
    m_list->clearSelection();
}

// Passes on the account but not the type, which falls back to "A". With the single cards of an
// account listed, moving all therefore takes its driver and vehicle cards along.
void frmReassign::moveCards(const CardChoice &cards, const QString &account) {
    reassignCards(m_context.db, {{cards.among.account}, cards.numbers}, account);
}

// ---- To another type ----

static QString nameOf(const QString &type) {
    // The filter type "A" matches no letter and ends at the text below.
    for (const auto &[name, letter] : cardTypes())
        if (letter == type) return name;
    return "the user has not selected.";
}

// The target starts at the type that is listed, if there is one, and the list at the card the
// caller was on.
ChngCard::ChngCard(const TabContext &context, const CardFilter &listed, const QString &currentCard,
                   QWidget *parent)
    : CardMoveForm({"ChngCard", "CmdChange", Text::ChangeTypeTitle, Text::CardsInAccount,
                    Text::ChangeAllCards, Text::ChangeTypeButton},
                   context, listed, dropDown("cboCardType", text(Text::ChangeTypeTo), cardTypes()),
                   text(Text::CurrentCardType) + nameOf(listed.type), parent) {
    if (listed.type != "A") m_target->select(listed.type);
    m_cards.moveTo(m_cards.rows().search("CardNumber = ?", {currentCard}, 0));
}

void ChngCard::moveCards(const CardChoice &cards, const QString &type) {
    // Unlike frmReassign, this keeps the whole filter, so a change of all cards stays within the
    // listed type.
    changeCardType(m_context.db, cards, type);
}

}  // namespace console
