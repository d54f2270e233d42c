#include "frmreprice.h"

#include "console/shell/common.h"
#include "console/shell/plainlist.h"
#include "domain/archive.h"
#include "texts/console/config.h"
#include "workpanel.h"

#include <QAction>
#include <QApplication>
#include <QPushButton>

namespace console {

frmReprice::frmReprice(const Database &db, QWidget *parent)
    : Form("frmReprice", text(Text::RepriceTitle), parent),
      m_mainPath(db.path()),
      m_lastArchived(lastArchiveDate(db)),
      m_accounts(plainList("lvwAccts", {text(Text::RepriceAccountId), text(Text::RepriceAccountName)})),
      m_work(new WorkPanel) {
    const BusyPointer busy;
    m_productNames.resize(Products);
    logErrors("frmReprice.LoadProdNames", [&] { LoadProdNames(db); });
    setContent(content());
    m_otherPage->setProperty("takesOneClick", true);
    m_accounts->setSelectionMode(QAbstractItemView::ExtendedSelection);
    m_accounts->setColumnWidth(0, 1800 / TwipsPerPixel);
    m_accounts->setMinimumWidth((1800 + 3500) / TwipsPerPixel);
    addSelectMenu();
    logErrors("frmReprice.LoadAccts", [&] { LoadAccts(db); });

    const QDate today = QDate::currentDate();
    m_start->setValue(today.addDays(1 - today.day()));
    m_end->setValue(today);
    showPage(0);
    m_start->setFocus();
    m_outcomeShown.setSingleShot(true);
    connect(&m_outcomeShown, &QTimer::timeout, m_work, &QWidget::hide);
    rememberPlace(this, consoleSettings, "frmReprice", {600, 10});
}

LayoutItem frmReprice::content() {
    const auto clear = [this] {
        for (TextField *box : m_prices) box->clear();
    };
    return column({
        row({
            column({
                row({dateField("dtpStart", text(Text::RepriceFrom)).to(m_start),
                     dateField("dtpEnd", text(Text::RepriceTo)).to(m_end)}),
                m_accounts,
                column({m_work}),
            }),
            column({pricePage(0), pricePage(1)}),
        }),
        buttons({
            button("cmdProds", {}, [this] { showPage(m_pages[1]->isHidden()); }).to(m_otherPage),
            button("cmdClear", text(Text::ClearPrices), clear).skipsChecks().to(m_clear),
            button("cmdPrice", text(Text::RepriceNow), [this] { cmdPrice_Click(); }).to(m_price),
            cancelButton("cmdCancel", text(Text::Cancel)),
        }),
    });
}

LayoutItem frmReprice::pricePage(int page) {
    LayoutItems boxes;
    for (int i = page * ProductsOnPage; i < (page + 1) * ProductsOnPage; ++i) {
        QString name = fontMetrics().elidedText(m_productNames[i], Qt::ElideRight,
                                                fontMetrics().averageCharWidth() * 30);
        boxes.push_back(textField(QString("txtPrice%1").arg(i), name.replace('&', "&&") + ':', 10)
                            .decimalNumber()
                            .check([this, i] { return checkPrice(*m_prices[i]); })
                            .to(m_prices[i]));
    }
    return group(QString("fraProds%1").arg(page),
                 text(page ? Text::PricesOfLastProducts : Text::PricesOfFirstProducts), boxes)
        .to(m_pages[page]);
}

void frmReprice::LoadProdNames(const Database &db) {
    for (const Row &product : db.read("SELECT CAST(ProdId AS INTEGER), Description FROM Products"))
        if (const int number = product[0].toInt(); number >= 1 && number <= Products)
            m_productNames[number - 1] = product[1].toString();
}

void frmReprice::LoadAccts(const Database &db) {
    QList<QTreeWidgetItem *> rows;
    new QTreeWidgetItem(m_accounts, {text(Text::RepriceMaintenance), text(Text::RepriceNoAccount)});
    for (const Row &account : db.read("SELECT AcctNum, Name FROM Account WHERE NOT Deleted ORDER BY AcctNum"))
        rows << new QTreeWidgetItem({account[0].toString(), account[1].toString()});
    m_accounts->addTopLevelItems(rows);
}

void frmReprice::addSelectMenu() {
    const auto offer = [this](TextEntry caption, QItemSelectionModel::SelectionFlag change) {
        m_accounts->addAction(text(caption), this, [this, change] {
            const QAbstractItemModel *rows = m_accounts->model();
            m_accounts->selectionModel()->select(
                QItemSelection(rows->index(0, 0), rows->index(rows->rowCount() - 1, 1)), change);
        });
    };
    offer(Text::SelectAllAccounts, QItemSelectionModel::Select);
    offer(Text::UnselectAllAccounts, QItemSelectionModel::Deselect);
    m_accounts->addAction(QString())->setSeparator(true);
    offer(Text::InvertAccounts, QItemSelectionModel::Toggle);
    m_accounts->setContextMenuPolicy(Qt::ActionsContextMenu);
}

void frmReprice::showPage(int page) {
    m_pages[page]->setMinimumWidth(std::max(m_pages[0]->sizeHint().width(), m_pages[1]->sizeHint().width()));
    m_pages[1 - page]->hide();
    m_pages[page]->show();
    m_otherPage->setText(text(page ? Text::FirstProducts : Text::LastProducts));
    m_prices[page * ProductsOnPage]->setFocus();
}

bool frmReprice::checkPrice(TextField &box) {
    if (box.text().isEmpty()) return true;
    const std::optional<qint64> price = priceOf(box.text());
    if (!price) {
        showMessage(this, text(Text::RepricePriceTooHigh));
        box.selectAll();
        return false;
    }
    box.setText(QString::number(double(*price) / 1000, 'f', 3));
    return true;
}

Repricing frmReprice::chosen() const {
    Repricing repricing{{}, m_start->date(), m_end->date()};
    for (int i = 0; i < Products; ++i)
        if (const auto price = priceOf(m_prices[i]->text())) repricing.prices[i + 1] = *price;
    const QList<QTreeWidgetItem *> selected = m_accounts->selectedItems();
    repricing.everyAccount = selected.size() == m_accounts->topLevelItemCount();
    if (repricing.everyAccount) return repricing;
    for (const QTreeWidgetItem *account : selected)
        if (account == m_accounts->topLevelItem(0))
            repricing.withoutAccount = true;
        else
            repricing.accounts << account->text(0);
    return repricing;
}

void frmReprice::cmdPrice_Click() {
    if (!m_accounts->selectionModel()->hasSelection())
        return showMessage(this, text(Text::RepriceNeedsAccount), QMessageBox::Information, windowTitle());
    for (TextField *box : m_prices)
        if (!checkPrice(*box)) return box->setFocus();
    const auto words = [](QDate day) { return day.toString("MM/dd/yyyy"); };
    QString question = text(Text::RepriceReach).arg(words(m_start->date()), words(m_end->date())) + "\n\n" +
                       text(Text::RepriceWarning);
    if (m_start->date() <= m_lastArchived)
        question.prepend(text(Text::ArchivedPricesStay).arg(words(m_lastArchived)) + "\n\n");
    QApplication::beep();
    if (ask(this, question, QMessageBox::Yes | QMessageBox::No, QMessageBox::Question, windowTitle()) !=
        QMessageBox::Yes)
        return;

    const Repricing repricing = chosen();
    if (repricing.prices.empty()) return showOutcome(text(Text::NothingToReprice));
    EnableButtons(false);
    showErrors("frmReprice.cmdPrice_Click", [&] { run(repricing); });
    EnableButtons(true);
}

void frmReprice::run(const Repricing &repricing) {
    QStringList names;
    for (const auto &[product, price] : repricing.prices) names << m_productNames[product - 1];
    std::optional<RepricedCounts> counts;
    m_outcomeShown.stop();
    m_hasRun = true;
    m_work->run(text(Text::RepricingStarted), [&](Progress &progress) {
        progress.setFromTo(text(Text::RepricingProducts) + names.join(", "));
        counts = reprice(m_mainPath, repricing, progress);
    });
    if (!counts)
        return showMessage(this, text(Text::RepriceCancelled), QMessageBox::Information, windowTitle());

    qint64 all = 0;
    QStringList without;
    for (const auto &[product, count] : *counts) {
        all += count;
        if (count == 0) without << m_productNames[product - 1];
    }
    const QString total = text(Text::RepricedTotal) + QString::number(all);
    showOutcome(without.isEmpty() ? total
                                  : total + '\n' + text(Text::NothingFoundToReprice) + without.join(", "));
}

void frmReprice::showOutcome(const QString &status) {
    m_work->showOutcome(status);
    m_outcomeShown.start(1500 * int(status.count('\n') + 1));
}

/// Cancel stays, to end the run.
void frmReprice::EnableButtons(bool enabled) {
    m_price->setEnabled(enabled);
    m_clear->setEnabled(enabled);
}

bool frmReprice::mayClose(Closing) {
    m_work->cancel();
    return !m_work->isRunning();
}

}  // namespace console
