/*
 * Edits one code table at a time in a grid of lines that is built once and reused for each table.
 * showTable() reads the table into m_rows and fills the lines; SaveTheForm() collects the lines
 * and passes them to storeCodes() along with m_rows, which therefore has to hold what was last
 * read or stored. The changed flag of fields() decides whether leaving a table or the dialog asks
 * first, and whether the second button cancels or closes.
 */
#include "frmmiscconfig.h"

#include "console/shell/common.h"
#include "texts/console/config.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

namespace console {

// Indexed by Column, so the order must match that enumeration.
static constexpr TextEntry headings[] = {Text::CodeHeading, Text::Code61Heading, Text::DescriptionHeading,
                                         Text::ShortNameHeading, Text::AffectsMpgHeading};

frmMiscConfig::frmMiscConfig(const Database &db, bool any6100s, int table, QWidget *parent)
    : Form("frmMiscConfig", text(Text::CodeTablesTitle), parent),
      m_db(db),
      m_any6100s(any6100s),
      m_table(table),
      m_tables(new QListWidget) {
    m_tables->setObjectName("listTables");
    for (const CodeTable &entry : codeTables()) m_tables->addItem(entry.title);
    auto *page = new QWidget;
    page->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setContent(column({
        row({column(
                 {plainText("lblSelectTable", text(Text::SelectCodeTable)), LayoutItem(m_tables).width(22)}),
             page}),
        buttons({button("cmdSave", text(Text::Save), [this] { SaveTheForm(); }).to(m_save),
                 cancelButton("cmdClose", text(Text::Close), [this] { cmdClose_Click(); }).to(m_close)}),
    }));
    m_close->setProperty("takesOneClick", true);  // Cancel becomes Close
    addLines(page);
    // Measured before showTable() hides lines and columns, so the size allows for all sixteen
    // lines.
    page->setMinimumSize(page->sizeHint());  // the same for every table
    setTabOrder(m_lines.back().affectsMpg, m_tables);
    setTabOrder(m_tables, m_save);
    setTabOrder(m_save, m_close);

    // Selected before the signal is connected, so that the first table is loaded just once, by
    // showTable() below.
    m_tables->setCurrentRow(table);
    m_tables->setFocus();
    showTable();
    // Queued, so the question about saving and a possible jump back come after the list has
    // finished its own change of row.
    connect(m_tables, &QListWidget::currentRowChanged, this, &frmMiscConfig::listTables_Click,
            Qt::QueuedConnection);
    connect(&fields(), &Fields::edited, this, [this] { setUnsaved(true); });
}

void frmMiscConfig::addLines(QWidget *page) {
    m_grid = new QGridLayout(page);
    m_grid->setContentsMargins(12, 0, 0, 0);
    m_grid->setHorizontalSpacing(12);
    m_grid->setVerticalSpacing(3);
    m_grid->setColumnStretch(Description, 1);
    // Headings take row 0 and the lines rows 1 to 16; the empty row 17 absorbs spare height.
    m_grid->setRowStretch(CodeTable::Lines + 1, 1);
    for (int column = 0; column < Columns; ++column)
        m_grid->addWidget(new QLabel(text(headings[column])), 0, column);

    // Sized once before the loop, because each check below keeps a reference to its line, which a
    // later resize could leave dangling.
    m_lines.resize(CodeTable::Lines);
    for (int n = 0; n < CodeTable::Lines; ++n) {
        Line &line = m_lines[n];
        const QString number = QString::number(n);
        const LayoutItem items[] = {
            textField("txtCode" + number, {}, 2).readOnly().to(line.code),
            textField("txtCode61" + number, {}, 3)
                .wholeNumber()
                .check([this, &line] { return !line.code61->text().isEmpty() || refuseCode61(line.code61); })
                .to(line.code61),
            textField("txtDescription" + number, {}, 100).to(line.description),
            textField("txtShortName" + number, {}, 4).width(6).keys(Keys::AlphaNum).to(line.shortName),
            checkBox("Check1" + number, {}).to(line.affectsMpg),
        };
        for (int column = 0; column < Columns; ++column) {
            m_grid->addWidget(items[column].control.widget, n + 1, column,
                              column == AffectsMpg ? Qt::AlignHCenter : Qt::Alignment());
            fields().add(items[column].control);
        }
        // Tab skips the read-only code, but a click still allows selecting and copying it.
        line.code->setFocusPolicy(Qt::ClickFocus);
    }
}

void frmMiscConfig::listTables_Click(int table) {
    // Drops queued calls for a row that is no longer selected, and the one caused by setting the
    // list back to m_table.
    if (table == m_table || table != m_tables->currentRow()) return;
    if (!offerToSave()) return m_tables->setCurrentRow(m_table);
    // Changes only after offerToSave(), since SaveTheForm() stores into the table that m_table
    // names.
    m_table = table;
    showTable();
}

void frmMiscConfig::showTable() {
    const CodeTable &table = codeTables()[m_table];
    // If reading fails the rows stay empty, so only headings are visible and there is nothing to
    // store.
    m_rows.clear();
    showErrors("frmMiscConfig/listTables_Click", [&] { m_rows = readCodes(m_db, table); });

    // In the order of Column. With five rows read, grid rows 0 to 5 are shown and 6 to 16 hidden.
    const bool has[] = {true, m_any6100s && table.code61Field, true, table.isOfProducts, table.isOfProducts};
    for (int row = 0; row <= CodeTable::Lines; ++row)  // the first has the headings
        for (int column = 0; column < Columns; ++column)
            m_grid->itemAtPosition(row, column)
                ->widget()
                ->setVisible(has[column] && row <= int(m_rows.size()));

    for (int n = 0; n < int(m_rows.size()); ++n) {
        const Line &line = m_lines[n];
        // With the default of 16 no line is fixed, as the last index is 15.
        const bool isFixed = n >= table.firstFixedLine;
        line.code->setText(m_rows[n].code);
        line.code61->setText(m_rows[n].code61);
        line.description->setText(m_rows[n].description);
        line.description->setCursorPosition(0);
        line.description->setReadOnly(isFixed);
        // A fixed description borrows the look of the read-only code box; the default palette
        // undoes that when the next table uses the line.
        line.description->setPalette(isFixed ? line.code->palette() : QPalette());
        line.shortName->setText(m_rows[n].shortName);
        line.affectsMpg->setChecked(m_rows[n].affectsMpg);
        for (int column = 0; column < Columns; ++column)
            m_grid->itemAtPosition(n + 1, column)
                ->widget()
                ->setAccessibleName(text(headings[column]) + ' ' + m_rows[n].code);
    }
    // Comes last, so that filling the boxes can't leave the form marked as changed.
    setUnsaved(false);
}

void frmMiscConfig::setUnsaved(bool changed) {
    fields().setChanged(changed);
    m_save->setEnabled(changed);
    m_close->setText(text(changed ? Text::Cancel : Text::Close));
}

// True means that the caller may go on: nothing was edited, the edits were given up, or they were
// stored. Cancelling the question or a failed save keeps the table and its edits in place.
bool frmMiscConfig::offerToSave() {
    if (!fields().changed()) return true;
    const QMessageBox::StandardButton answer = askToSave(this, text(Text::SaveChangesQuestion));
    return answer == QMessageBox::No || (answer == QMessageBox::Yes && SaveTheForm());
}

bool frmMiscConfig::refuseCode61(TextField *box) {
    showMessage(this, text(Text::EntryRequired));
    box->setFocus();
    return false;
}

bool frmMiscConfig::SaveTheForm() {
    CodeRows edited;
    for (size_t n = 0; n < m_rows.size(); ++n) {
        const Line &line = m_lines[n];
        // Refused only where the row had such a code. Tables without one have empty boxes here and
        // must still be storable; hidden boxes hold the values that were read.
        if (line.code61->text().isEmpty() && !m_rows[n].code61.isEmpty()) return refuseCode61(line.code61);
        edited.push_back({m_rows[n].code, line.code61->text(), line.description->text(),
                          line.shortName->text(), line.affectsMpg->isChecked()});
    }
    return showErrors("frmMiscConfig/SaveTheForm", [&] {
        storeCodes(m_db, codeTables()[m_table], m_rows, edited);
        // The stored rows become the basis that the next save is compared with. If storeCodes()
        // throws, this is skipped and the edits stay unsaved.
        m_rows = edited;
        m_saved = true;
        setUnsaved(false);
    });
}

/// It is the Cancel button while there are edits.
void frmMiscConfig::cmdClose_Click() {
    // Reading the table again discards the edits and clears the changed flag, so the button turns
    // back into Close and the next click leaves the dialog.
    if (fields().changed())
        showTable();
    else
        accept();
}

}  // namespace console
