#include "summarydialog.h"

#include "converter/core/messages.h"
#include "platform/system/files.h"

#include <QApplication>
#include <QDesktopServices>
#include <QLabel>
#include <QLocale>
#include <QPushButton>
#include <QUrl>

namespace {
enum Text {
    Title = 8520,
    Type,
    Date,
    Valid,
    Incomplete,
    Discarded,
    Duplicates,
    Inventory,
    Deliveries,
    DeliveryDups,
    Total,
    FirstType,
    Close = 8535,
    Previous,
    Next,
    Purge,
    ViewLog
};

constexpr std::pair<const char *, int> counts[] = {
    {"Successful", Valid},          {"Unsuccessful", Incomplete}, {"Discarded", Discarded},
    {"Duplicates", Duplicates},     {"InventoryRecs", Inventory}, {"DeliveryRecs", Deliveries},
    {"DeliveryDups", DeliveryDups}, {"NumRecords", Total}};

QFrame *line() {
    auto *line = new QFrame;
    line->setFrameShape(QFrame::HLine);
    line->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    return line;
}
}  // namespace

SummaryDialog::SummaryDialog(const Database &db, const QString &logFileName)
    : Form("frmSummary", message(Title), QApplication::activeWindow()),
      m_db(db),
      m_summaries(db.edit("TransProcessed")) {
    LayoutItems values = {plainText("lblImportType", "").labelled(message(Type)).to(m_type),
                          plainText("lblDate", "").labelled(message(Date)).to(m_date)};
    for (const auto &[field, text] : counts) {
        if (text == Total) values.push_back(line());
        QLabel *value;
        values.push_back(plainText(field, "").labelled(message(text)).to(value));
        value->setAlignment(Qt::AlignRight);
        value->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
        m_counts.push_back(value);
    }
    setContent(row({
        group("fraSummary", "", values),
        column({
            cancelButton("cmdClose", message(Close)).to(m_close),
            button("cmdPrevious", message(Previous), [this] { go(&Recordset::movePrevious); }).to(m_previous),
            button("cmdNext", message(Next), [this] { go(&Recordset::moveNext); }).to(m_next),
            button("cmdClear", message(Purge), [this] { purge(); }),
            button(
                "cmdViewLog", message(ViewLog),
                [logFileName] { QDesktopServices::openUrl(QUrl::fromLocalFile(actualPath(logFileName))); }),
        }),
    }));
    m_close->setDefault(true);
    m_date->setMinimumWidth(fontMetrics().horizontalAdvance("00 September 0000 00:00:00"));
    setFixedSize(sizeHint());
    m_summaries.moveLast();
    showSummary();
}

void SummaryDialog::go(void (Recordset::*move)()) {
    ignoreErrors([&] { (m_summaries.*move)(); }, [this] { showSummary(); });
}

void SummaryDialog::showSummary() {
    if (m_summaries.eof()) return;
    const int type = m_summaries["ImportType"].toInt();
    m_type->setText(type >= 0 && type <= 3 ? message(FirstType + type) : QString());
    m_date->setText(m_summaries["Date"].toDateTime().toString(dateFormat() + ' ' + timeFormat()));
    for (size_t i = 0; i < m_counts.size(); ++i)
        m_counts[i]->setText(QLocale().toString(m_summaries[counts[i].first].toLongLong()));
    m_previous->setEnabled(m_summaries.position() > 0);
    m_next->setEnabled(m_summaries.position() + 1 < m_summaries.count());
}

void SummaryDialog::purge() {
    if (!ignoreErrors([this] { m_db.execute("DELETE FROM TransProcessed"); })) return;
    for (QPushButton *button : findChildren<QPushButton *>()) button->setEnabled(button == m_close);
    for (QLabel *label : findChildren<QLabel *>()) label->setEnabled(false);
    for (QLabel *value : m_counts) value->clear();
    m_type->clear();
    m_date->clear();
    m_close->setFocus();
}
