#pragma once

#include "platform/database/database.h"
#include "platform/forms/form.h"
#include "repricing.h"

#include <QTimer>

class QTreeWidget;

namespace console {

class WorkPanel;

/// Gives the transactions of some accounts, days and products new prices.
class frmReprice : public Form {
    Q_OBJECT
public:
    frmReprice(const Database &db, QWidget *parent);

    bool hasRun() const { return m_hasRun; }

protected:
    bool mayClose(Closing) override;

private:
    static constexpr int Products = 32, ProductsOnPage = 16;

    LayoutItem content();
    LayoutItem pricePage(int page);
    void LoadProdNames(const Database &db);
    void LoadAccts(const Database &db);
    void addSelectMenu();
    void showPage(int page);
    bool checkPrice(TextField &box);

    Repricing chosen() const;
    void cmdPrice_Click();
    void run(const Repricing &repricing);
    void showOutcome(const QString &status);
    void EnableButtons(bool enabled);

    const QString m_mainPath;
    const QDate m_lastArchived;
    QStringList m_productNames;  // from product 1 on
    TextField *m_prices[Products];
    QWidget *m_pages[2];
    QTreeWidget *m_accounts;
    DateField *m_start, *m_end;
    QPushButton *m_otherPage, *m_price, *m_clear;
    WorkPanel *m_work;
    QTimer m_outcomeShown;
    bool m_hasRun = false;
};

}  // namespace console
