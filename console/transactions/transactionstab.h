/*
 * Ties together a mode, the rows that it lists and the controls for one of them. What may be seen
 * and changed is asked through view(), which follows m_mode, so that a new mode changes these
 * answers at once. The base class reaches the tab through the overridden methods to show, store
 * and remove a record, while edits come in through noteEdit(). The controls are plain pointers
 * that content() sets during construction, and no method may use them before that.
 */
#pragma once

#include "console/editor/recordtab.h"
#include "console/shell/recordeditor.h"
#include "transactionentry.h"
#include "transactionviews.h"

class QPlainTextEdit;

namespace console {

class KeyList;

/// The transactions: to look at, to correct in one of the editing modes, and to enter by hand.
class TransactionsTab : public RecordTab, public TransactionCommands {
    Q_OBJECT
public:
    explicit TransactionsTab(const TabContext &context);

    bool transExistIncomplete() const override;
    bool transExistBadOdometer() const override;
    void TransUpdateRecordsInStBar() override;
    void TransTabRefresh() override;
    void focusOdometer() override;
    void enterMode(TransactionMode mode) override;

    QSize sizeHint() const override;
    QString statusText() const override;
    void followSettings() override { transControlLock(); }
    void addCaptioned(CaptionedFields &fields) const override;

private:
    const TransactionView &view() const { return viewOf(m_mode); }
    LayoutItem content();

    // Showing
    void load(const QString &field, Qt::SortOrder order) override;
    void transLoadDatabase(const Query &query, TransactionMode mode);
    void recordShown() override;
    void focusAfterCancel() override;
    void transUpdateControls();
    void showAccountName();
    void transControlLock();
    // True in Browsing alone, the one view that sets adds.
    bool mayAdd() const override { return view().adds; }
    // Holds in Editing and Incomplete. In BadOdometers the odometer can be corrected, but nothing
    // deleted.
    bool mayDelete() const override { return view().edits == TransactionView::Everything; }

    // Editing
    void noteEdit(QWidget *control);
    void transAddNewRecord();
    TransactionCards shownCards() const;
    void showCards(const TransactionCards &cards);
    void followFirstCard();
    void followSecondCard();
    bool tidy(TextField *field);
    bool isComplete();
    bool store() override;
    void removeRecord() override;
    bool isEdited(std::initializer_list<const QWidget *> controls) const;
    std::vector<std::pair<QString, Value>> editedGroups() const;  // each field with its new value
    QStringList claimedFields() const override;

    void exportView();
    void showUserPrompts();

    TransactionMode m_mode = TransactionMode::Browsing;
    // Follows from the chosen cards through showCards() and goes back to true for each row shown.
    bool m_takesSecondCard = true;
    TransactionCards m_beforeFirstCard, m_beforeSecondCard;  // each choice of the card starts from this

    KeyList *m_site, *m_card1, *m_card2;
    DateField *m_date, *m_time;
    TextField *m_number, *m_sequence, *m_misc, *m_pump, *m_product, *m_price, *m_quantity, *m_total;
    TextField *m_odometer, *m_termCode, *m_pollDate;
    TextField *m_driverName, *m_vehicleName, *m_account, *m_accountName;
    QPlainTextEdit *m_reason;
    QWidget *m_receipt, *m_unreconciled;
    QPushButton *m_prompts, *m_export;
};

}  // namespace console
