/*
 * Shows the stored summaries of imports one at a time, starting with the last record. The
 * constructor builds a label for each entry of a table of field names, and showSummary() fills
 * them from the current record in the same order. Previous and Next move the recordset and show it
 * again; a purge empties the dialog and leaves nothing to do but close it.
 */
#include "summarydialog.h"

#include "converter/core/importsummary.h"
#include "converter/core/messages.h"
#include "platform/forms/textviewer.h"

#include <QApplication>
#include <QLabel>
#include <QLocale>
#include <QPushButton>

namespace converter {

namespace {
// The stored ImportType is the index here, so the order must not change.
constexpr TextEntry types[] = {Text::IncompleteImport, Text::LetterCodedImport, Text::R410Import,
                               Text::GaugeImport};

// The first part names both the label and the field of the record that it shows.
constexpr std::pair<const char *, TextEntry> counts[] = {
    {"Successful", Text::ValidRecords},         {"Unsuccessful", Text::IncompleteRecords},
    {"Discarded", Text::DiscardedRecords},      {"Duplicates", Text::Duplicates},
    {"InventoryRecs", Text::InventoryRecords},  {"DeliveryRecs", Text::DeliveryRecords},
    {"DeliveryDups", Text::DeliveryDuplicates}, {"NumRecords", Text::TotalRecords}};

QFrame *line() {
    auto *line = new QFrame;
    line->setFrameShape(QFrame::HLine);
    line->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    return line;
}
}  // namespace

SummaryDialog::SummaryDialog(const Database &db, const QString &logFileName)
    : Form("frmSummary", text(Text::SummaryTitle), QApplication::activeWindow()),
      m_db(db),
      m_summaries(db.edit("TransProcessed")) {
    LayoutItems values = {plainText("lblImportType", "").labelled(text(Text::ImportType)).to(m_type),
                          plainText("lblDate", "").labelled(text(Text::ImportDate)).to(m_date)};
    for (const auto &[field, label] : counts) {
        if (label == Text::TotalRecords) values.push_back(line());
        // Set by to() in the next statement, before it is used.
        QLabel *value;
        values.push_back(plainText(field, "").labelled(text(label)).to(value));
        value->setAlignment(Qt::AlignRight);
        value->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
        m_counts.push_back(value);
    }
    setContent(row({
        group("fraSummary", "", values),
        column({
            cancelButton("cmdClose", text(Text::Close)).to(m_close),
            button("cmdPrevious", text(Text::Previous), [this] { go(&Recordset::movePrevious); })
                .to(m_previous),
            button("cmdNext", text(Text::Next), [this] { go(&Recordset::moveNext); }).to(m_next),
            button("cmdClear", text(Text::Purge), [this] { purge(); }),
            button("cmdViewLog", text(Text::ViewLog), [logFileName] { openTextFile(logFileName); }),
        }),
    }));
    m_close->setDefault(true);
    // The size is fixed while the labels are still empty, so room for a long date has to be kept
    // now.
    m_date->setMinimumWidth(fontMetrics().horizontalAdvance("00 September 0000 00:00:00"));
    setFixedSize(sizeHint());
    m_summaries.moveLast();
    showSummary();
}

// Takes the Recordset method to call, so that both directions share the same handling of errors.
void SummaryDialog::go(void (Recordset::*move)()) {
    ignoreErrors([&] { (m_summaries.*move)(); }, [this] { showSummary(); });
}

void SummaryDialog::showSummary() {
    // Without a current record there is nothing to read, so the labels stay as they are.
    if (m_summaries.eof()) return;
    const int type = m_summaries["ImportType"].toInt();
    // An unknown type leaves the label empty instead of reaching outside the array.
    m_type->setText(type >= 0 && type <= 3 ? text(types[type]) : QString());
    m_date->setText(m_summaries["Date"].toDateTime().toString(dateFormat() + ' ' + timeFormat()));
    for (size_t i = 0; i < m_counts.size(); ++i)
        m_counts[i]->setText(QLocale().toString(m_summaries[counts[i].first].toLongLong()));
    // Positions count from 0: of three records, the one at 2 is the last, since 2 + 1 is not below
    // 3.
    m_previous->setEnabled(m_summaries.position() > 0);
    m_next->setEnabled(m_summaries.position() + 1 < m_summaries.count());
}

void SummaryDialog::purge() {
    // If the purge fails, the dialog stays as it was and can still be used.
    if (!showErrors("frmSummary/cmdClear_Click", [this] { purgeSummaries(m_db); })) return;
    // Previous and Next must go too, because m_summaries was opened before the purge.
    for (QPushButton *button : findChildren<QPushButton *>()) button->setEnabled(button == m_close);
    for (QLabel *label : findChildren<QLabel *>()) label->setEnabled(false);
    // The labels found above include the captions, which are greyed but keep their text; the
    // values alone are cleared.
    for (QLabel *value : m_counts) value->clear();
    m_type->clear();
    m_date->clear();
    m_close->setFocus();
}

}  // namespace converter
