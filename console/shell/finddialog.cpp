/*
 * Searches the rows of the tab that was current when the dialog was made. Find First reloads the
 * rows, turns the entries into a search and starts at the top; Find Next reuses that search from
 * the row after the current one. Both go through ExecuteFindProc, which moves the data source to
 * the hit, so the editor's own position is the only record of how far the search has come. The
 * source and the columns are references into the editor, which must outlive the dialog.
 */
#include "finddialog.h"

#include "common.h"
#include "platform/forms/datasource.h"
#include "platform/forms/grid.h"
#include "recordeditor.h"
#include "texts/console/shell.h"

#include <QPushButton>

namespace console {

static QString title(RecordEditor::Tab tab) {
    // Indexed by the tab, so the order must be that of RecordEditor::Tab.
    constexpr TextEntry names[] = {Text::InSiteTab, Text::InAccountTab, Text::InCardTab,
                                   Text::InTransactionTab};
    return text(Text::Find) + ' ' + text(names[tab]);
}

static std::vector<ListEntry> titles(const std::vector<GridColumn> &columns) {
    std::vector<ListEntry> entries;
    for (const GridColumn &column : columns) entries.push_back({column.title});
    return entries;
}

frmFind::frmFind(RecordEditor &editor)
    : Form("frmFind", title(editor.currentTab()), editor.window()),
      m_source(editor.source(editor.currentTab())),
      m_columns(editor.grid(editor.currentTab()).columns()) {
    // Positions in the two lists carry meaning: entered() uses one as an index into the columns
    // and casts the other to Match. Their order must stay in step with both.
    setContent(row({
        column({
            textField("txtFindWhat", text(Text::FindWhat)).width(24).to(m_findWhat),
            dropDown("cboSearch", text(Text::OnField), titles(m_columns)).width(24).to(m_field),
            dropDown("cboMatch", text(Text::Match),
                     {{text(Text::WholeField)}, {text(Text::StartOfField)}, {text(Text::AnyPartOfField)}})
                .width(24)
                .to(m_match),
        }),
        column({
            okButton("cmdFind", text(Text::FindFirst), [this] { findFirst(); }).to(m_first).disabled(),
            button("cmdNext", text(Text::FindNext), [this] { findNext(); }).to(m_next).disabled(),
            cancelButton("cmdCancel", text(Text::CloseFind)),
        }),
    }));
    // Returning before the connection below leaves both buttons disabled.
    if (m_columns.empty()) return;  // the tab has no records
    m_field->setCurrentIndex(0);
    m_match->setCurrentIndex(0);
    connect(m_findWhat, &QLineEdit::textChanged, this, [this] {
        m_first->setEnabled(true);
        m_next->setEnabled(true);
    });
}

Search frmFind::entered() const {
    const Recordset &rows = m_source.rows();
    const QString &field = m_columns.at(size_t(m_field->currentIndex())).field;
    const int index = rows.fieldIndex(field);
    // Thrown before the search is stored, so the next attempt reads the entries afresh.
    if (index < 0) throw Error(ErrorNumber::ItemNotFound, "There is no field " + field + ".");
    return Search::forText(m_findWhat->text(), field, rows.fieldType(index), Match(m_match->currentIndex()));
}

void frmFind::findFirst() {
    if (m_findWhat->text().isEmpty()) return m_findWhat->setFocus();
    // Without a stored search, ExecuteFindProc reloads the rows and reads the entries again.
    m_search.reset();
    // After a hit the button is off until the text changes, as it would find the same row again.
    // After a miss it stays on.
    m_first->setEnabled(!ExecuteFindProc(false));
}

void frmFind::findNext() {
    // Without a current row there is nothing to go on from, so the search starts at the top.
    ExecuteFindProc(m_source.hasRow());
}

bool frmFind::ExecuteFindProc(bool goesOn) {
    // The check is optional. A refusal to leave the row ends the search without a message and
    // counts as not found.
    if (m_source.mayLeaveRow && !m_source.mayLeaveRow()) return false;
    bool found = false;
    showErrors("frmFind/ExecuteFindProc", [&] {
        const BusyPointer busy;
        if (!m_search) {
            m_source.reload();  // the editor waits with what has come in until this dialog closes
            m_search = entered();
        }
        // With row 4 current, Find Next starts at row 5; without the step it would find row 4
        // again.
        const qint64 from = goesOn ? m_source.position() + 1 : 0;
        const qint64 position = m_source.rows().search(m_search->condition, m_search->values, from);
        // A negative position means no match. A hit that the source won't move to counts as not
        // found too.
        found = position >= 0 && m_source.moveTo(position);
        if (found) return;
        m_source.refresh();
        showMessage(this, text(Text::NothingFound));
    });
    return found;
}

}  // namespace console
