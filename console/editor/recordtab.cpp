/*
 * Couples a data source, a grid and entry fields, and turns button presses into adding, saving,
 * cancelling and deleting. Edits and row changes both lead to updateState(), which works out the
 * buttons anew and emits stateChanged(). Reading again is put off: refresh() sets m_outdated, and
 * readAgain() reloads once no operation is under way and no edit is open. A tab has to pass the
 * items of recordButtons() to setContent() before updateState() runs, since the buttons are null
 * until then.
 */
#include "recordtab.h"

#include "console/shell/common.h"
#include "platform/database/schema.h"
#include "platform/forms/messages.h"
#include "platform/forms/operation.h"
#include "platform/forms/steps.h"
#include "platform/forms/waits.h"
#include "texts/console/editor.h"

#include <QApplication>
#include <QGridLayout>
#include <QMenu>
#include <QPushButton>

namespace console {

RecordTab::RecordTab(const TabContext &context, const Texts &texts, const QString &prefix,
                     const QString &gridName, std::vector<GridColumn> columns)
    : m_context(context),
      m_texts(texts),
      m_prefix(prefix),
      m_grid(new Grid(gridName, m_source, std::move(columns), this)),
      m_menu(new QMenu("Sort", this)) {
    m_grid->hide();  // until it has its place
    // sort() asks through this hook too, before it replaces the rows.
    m_source.mayLeaveRow = [this] { return offerToSave(text(Text::SaveRecordQuestion)); };
    connect(m_grid, &Grid::headerClicked, this, &RecordTab::showMenu);
    // Queued, so that listeners run from the event loop and not in the midst of the call that
    // failed.
    connect(&m_source, &DataSource::failed, this, &RecordTab::stateChanged, Qt::QueuedConnection);
    addMenu();
}

LayoutItems RecordTab::recordButtons() {
    return {
        button(m_prefix + "CmdAdd", text(Text::New), [this] { addOrSave(); }).to(m_addButton),
        button(m_prefix + "CmdDelete", text(Text::Delete), [this] { remove(); }).to(m_deleteButton),
        button(m_prefix + "CmdCancel", text(Text::Cancel), [this] { cancel(); })
            .skipsChecks()
            .to(m_cancelButton),
    };
}

void RecordTab::setContent(const LayoutItem &content) {
    m_fields = layOut(this, content);
    m_fields->follow(m_source);
    m_grid->show();
    auto *lines = qobject_cast<QGridLayout *>(layout());
    // The comparison gives the grid's line a stretch of 1 and the others 0. Each line needs an
    // item in its first column, as the result of itemAtPosition() is used unchecked.
    for (int i = 0; i < lines->rowCount(); ++i)  // a higher window shows more records, not more notes
        lines->setRowStretch(i, lines->itemAtPosition(i, 0)->widget() == m_grid);
    // Connected after the layout, because both slots lead to updateState(), which needs the
    // buttons.
    connect(m_fields, &Fields::edited, this, &RecordTab::updateState);
    connect(&m_source, &DataSource::rowShown, this, &RecordTab::showRecord);
}

Value RecordTab::stored(const char *field) const {
    const Recordset &rows = m_source.rows();
    Value value;  // the grid tells when a row can't be read
    // A failed read leaves the value as it was constructed.
    if (!isNew() && m_source.hasRow())
        ignoreErrors([&] { value = rows.valueAt(rows.position(), rows.fieldIndex(field)); });
    return value;
}

// ---- What can be done ----

bool RecordTab::isNew() const {
    return m_source.isNew();
}

bool RecordTab::isChanged() const {
    // There are no fields before setContent(), and so no changes either.
    return m_fields && m_fields->changed();
}

bool RecordTab::canAddOrSave() const {
    // A new record without edits gives false: the button stays disabled until the first edit, and
    // then it saves.
    return isChanged() || (!isNew() && m_source.rows().isOpen() && mayAdd());
}

bool RecordTab::canDelete() const {
    return !canCancel() && m_source.hasRow() && mayDelete();
}

QString RecordTab::statusText() const {
    // Edits come first, so a new record that has been typed into counts as changed, not as adding.
    return text(isChanged()                 ? m_texts.changed
                : isNew() && m_texts.adding ? m_texts.adding
                                            : m_texts.browsing);
}

void RecordTab::updateState() {
    // Looked up before the buttons change, since Qt passes the focus on when the widget that has
    // it is disabled.
    const auto *pressed = qobject_cast<QPushButton *>(focusWidget());
    m_addButton->setText(text(isChanged() ? Text::Save : Text::New));
    m_addButton->setEnabled(canAddOrSave());
    m_deleteButton->setEnabled(canDelete());
    m_cancelButton->setEnabled(canCancel());
    // While a record is being added, no other row can be picked in the grid.
    m_grid->setEnabled(!isNew());
    if (pressed && !pressed->isEnabled()) m_grid->setFocus();  // not whatever button comes next
    emit stateChanged();
}

// ---- The record buttons ----

void RecordTab::addOrSave() {
    if (isChanged())
        save();
    else if (canAddOrSave())
        m_source.add();
}

bool RecordTab::save() {
    const Operation operation;
    if (!confirmEntries(this)) return false;  // a menu saves without leaving the field
    if (m_texts.saving) ShowStatusText(text(m_texts.saving), true);
    // Noted before store(), which may end the adding.
    const bool wasNew = isNew();
    bool saved = false;
    try {
        // Inside the try block, so that a clash is told like a failure of store(), which is then
        // not reached.
        takeOverOthersChanges();
        saved = store();
    } catch (const Error &error) {
        tellWhyNotSaved(error);
    }
    updateState();
    if (saved && wasNew) refresh();  // it stands last until then, whatever the order
    return saved;
}

/// The edits are stored upon the record as it is now. A poll or an export changes records too.
void RecordTab::takeOverOthersChanges() {
    if (isNew()) return;
    const QStringList claimed = claimedFields();
    // If the operator has changed only Name and somebody else another field, the save goes on by
    // default; if both have changed Name, it stops here. Case is ignored, as SQL ignores it in
    // column names.
    for (const QString &field : m_source.rows().editAgain())
        if (claimed.contains(field, Qt::CaseInsensitive))
            throw Error(ErrorNumber::RecordChanged, "Somebody else has changed " + field + " meanwhile.");
}

void RecordTab::cancel() {
    if (!canCancel()) return;
    // offerToSave() calls this directly instead of cancel(), and so leaves the focus where it is.
    m_source.cancel();
    focusAfterCancel();
}

void RecordTab::remove() {
    if (!canDelete()) return;
    const Operation operation;
    if (confirmRemoval()) {
        try {
            removeRecord();
        } catch (const Error &error) {
            if (error.number() == ErrorNumber::RecordDeleted) return tellThatRecordIsGone();
            tellWhyNotRemoved(error);
            // The reload waits until the operation above has ended.
            return refresh();
        }
    }
    updateState();
    // Must follow updateState(), which sends the focus to the grid if the delete button has been
    // disabled.
    m_addButton->setFocus();
}

/// Alt+D is the key of the Records menu too, so an Enter that was meant for the menu must not delete.
bool RecordTab::confirmRemoval() {
    QApplication::beep();
    return confirm(this, text(Text::DeleteRecordQuestion));
}

void RecordTab::tellWhyNotRemoved(const Error &error) {
    // Thrown again inside showErrors(), which reports what the function throws.
    showErrors("frmtabs/" + m_prefix + "CmdDelete_Click", [&] { throw error; });
}

bool RecordTab::offerToSave(const QString &question) {
    if (!isChanged()) return true;
    const Operation operation;
    const QMessageBox::StandardButton answer = askToSave(this, question);
    if (answer == QMessageBox::Yes) return save();
    if (answer == QMessageBox::No) m_source.cancel();
    // Any answer but Yes and No gives false and keeps the edits, so the caller must stay on the
    // record.
    return answer == QMessageBox::No;
}

// ---- What others do with the records ----

void RecordTab::showRecord() {
    recordShown();
    updateState();
    // True when a refresh came during an edit: readAgain() returned early then and left m_outdated
    // set, so the reload is made up for here.
    const bool readsAgain = m_outdated && !canCancel();
    if (!readsAgain && !m_source.isRowGone()) return;
    const Operation showing;  // makes whenIdle() wait: our caller still uses the rows
    whenIdle(this, [this] {
        // Tested again, because the state may have changed before the program became idle. A due
        // reload goes first, and then no message is shown.
        if (!m_outdated && m_source.isRowGone())
            tellThatRecordIsGone();
        else
            readAgain();
    });
}

void RecordTab::refresh() {
    // Several calls before the program is idle cause one reload: the first readAgain() clears the
    // flag and the others return at once.
    m_outdated = true;
    whenIdle(this, [this] { readAgain(); });
}

void RecordTab::showAgain() {
    // Without edits there is nothing to drop, and cancel() just shows the stored record.
    if (!canCancel()) m_source.cancel();
}

void RecordTab::readAgain() {
    if (!m_outdated || canCancel()) return;
    // Cleared before the reload, which comes back to showRecord(); a flag still set there would
    // ask for another reload each time.
    m_outdated = false;
    readRecords("frmtabs/" + m_prefix + "TabRefresh", [this] { m_source.reload(); });
}

void RecordTab::readRecords(const QString &procedure, const std::function<void()> &read) {
    try {
        read();
    } catch (const Error &error) {
        m_source.noteFailure(error, procedure);
    }
}

void RecordTab::tellWhyNotSaved(const Error &error) {
    switch (error.number()) {
        case ErrorNumber::RecordDeleted:
            return tellThatRecordIsGone();
        case ErrorNumber::RecordChanged:
            // The edits are not dropped here, so the operator can save again.
            return tellThatRecordIsChanged(this);
        default:
            showErrors("frmtabs/" + m_prefix + "TabFormSave", [&] { throw error; });
    }
}

void tellThatRecordIsChanged(QWidget *window) {
    showMessage(window,
                "Another user has changed this record while you were editing it.\n\n"
                "Save again to keep your changes, or cancel to see the other user's.",
                QMessageBox::Warning);
}

void RecordTab::tellThatRecordIsGone() {
    showMessage(this, "Another user has deleted this record.", QMessageBox::Warning);
    m_source.refresh(m_source.position());
}

// ---- The grid's menu ----

void RecordTab::addMenu() {
    m_menu->setObjectName("mnuSort");
    const auto add = [](QMenu *menu, const char *name, const char *caption, auto chosen) {
        // The operation lasts as long as the chosen action, so a reload that it asks for starts
        // only afterwards.
        QAction *item = menu->addAction(caption, menu, [chosen] {
            const Operation operation;
            chosen();
        });
        item->setObjectName(name);
        return item;
    };
    QAction *up = add(m_menu, "mnuUp", "Sort Ascending", [this] { sort(Qt::AscendingOrder); });
    QAction *down = add(m_menu, "mnuDonw", "Sort Descending", [this] { sort(Qt::DescendingOrder); });
    m_menu->addSeparator();
    QMenu *go = m_menu->addMenu("Goto");
    go->menuAction()->setObjectName("mnuGoto");
    add(go, "mnuFirst", "First", [this] { m_source.moveFirst(); });
    add(go, "mnuLast", "Last", [this] { m_source.moveLast(); });
    add(go, "mnuPrevious", "Previous", [this] { m_source.movePrevious(); });
    add(go, "mnuNext", "Next", [this] { m_source.moveNext(); });
    // The pointers are copied, as these local variables are gone when the menu opens. The count is
    // asked at each opening because it changes in between.
    connect(m_menu, &QMenu::aboutToShow, this, [=, this] {
        for (QAction *item : {up, down, go->menuAction()}) item->setEnabled(m_source.count() > 0);
    });
}

void RecordTab::showMenu(const QString &field, Qt::MouseButton button) {
    // Kept for every mouse button, so a left click also sets the column for a later sort.
    m_sortField = field;
    const bool byPointer = m_grid->rect().contains(m_grid->mapFromGlobal(QCursor::pos()));
    // If the pointer is outside the grid, the menu opens at the grid's centre.
    if (button == Qt::RightButton)
        m_menu->popup(byPointer ? QCursor::pos() : m_grid->mapToGlobal(m_grid->rect().center()));
}

void RecordTab::sort(Qt::SortOrder order) {
    // The field is empty until a header has been clicked.
    if (!m_sortField.isEmpty() && m_source.mayLeaveRow())
        readRecords("frmtabs/mnuSort_Click", [&] { showSorted(m_sortField, order); });
}

void RecordTab::showSorted(const QString &field, Qt::SortOrder order) {
    const BusyPointer busy;
    load(field, order);
    // Comes after load(), so that a failed load leaves the shown order as it was.
    m_grid->showOrder(field, order);
}

QString orderBy(const QString &field, Qt::SortOrder order) {
    const bool isNumber = field == "Odometer";  // but stored as text
    // Adding 0 makes SQL compare numbers: as text "1000" sorts before "900", but as numbers 900
    // comes first. A descending sort by Odometer yields the quoted name followed by " + 0 DESC".
    return quotedName(field) + (isNumber ? " + 0" : "") + (order == Qt::DescendingOrder ? " DESC" : "");
}

}  // namespace console
