#include "repricing.h"

#include "domain/sale.h"
#include "platform/database/bulk.h"
#include "slices.h"
#include "texts/console/config.h"

#include <cmath>
#include <QRegularExpression>

namespace console {

namespace {
/// A total has ten characters; one that needs more goes without its cents.
double totalFor(double quantity, qint64 price) {
    if (std::isnan(quantity)) throw Error(ErrorNumber::TypeMismatch, text(Text::RepriceNoQuantity));
    const qint64 thousandths = std::llround(std::clamp(quantity * 1000, -1e18, 1e18));
    const qint64 cents = totalOf(thousandths, price, 2);
    if (cents > -100'000'000 && cents < 1'000'000'000) return double(cents) / 100;
    const qint64 whole = totalOf(thousandths, price, 0);
    if (QString::number(whole).size() > 10)
        throw Error(ErrorNumber::Overflow, text(Text::RepriceTotalTooLarge));
    return double(whole);
}

QVariantList productIds(const Repricing &repricing) {
    QVariantList ids;
    for (const auto &[product, price] : repricing.prices)
        ids << QString::number(product).rightJustified(2, '0');
    return ids;
}
}  // namespace

std::optional<qint64> priceOf(const QString &typed) {
    static const QRegularExpression form(R"(^0*(\d{0,4})(?:\.(\d*))?$)");
    const QRegularExpressionMatch parts = form.match(typed);
    if (!parts.hasMatch() || typed.isEmpty() || typed == ".") return {};
    const qint64 tenThousandths =
        (parts.captured(1) + parts.captured(2).leftJustified(4, '0', true)).toLongLong();
    if (tenThousandths > 99'999'990) return {};
    return (tenThousandths + 5) / 10;
}

std::optional<RepricedCounts> reprice(const QString &mainPath, const Repricing &repricing,
                                      Progress &progress) {
    Workspace workspace("Reprice");
    Database db = workspace.open(mainPath);
    Transaction run(db);

    RepricedCounts counts;
    for (const auto &[product, price] : repricing.prices) counts[product] = 0;
    const SqlFunction newPrice(db, "new_price", [&](std::span<const double> product) {
        ++counts[int(product[0])];
        return double(repricing.prices.at(int(product[0]))) / 1000;
    });
    const SqlFunction newTotal(db, "new_total", [&](std::span<const double> productAndQty) {
        return totalFor(productAndQty[1], repricing.prices.at(int(productAndQty[0])));
    });

    // One pass for all products, because other programs can't write until it ends.
    const Slices slices(db, "Transactions", "Date", repricing.firstDay, repricing.lastDay);
    const QString update =
        "UPDATE Transactions SET PPG = new_price(ProdId), TransTotal = new_total(ProdId, Qty) WHERE " +
        slices.condition() +
        " AND NOT NetworkTrans AND +ProdId IN (SELECT value FROM json_each(?))"
        " AND (? OR +AcctNum IN (SELECT value FROM json_each(?)) OR (? AND AcctNum IS NULL))";
    const std::vector<Value> choice = {listValue(productIds(repricing)), repricing.everyAccount,
                                       listValue({repricing.accounts.begin(), repricing.accounts.end()}),
                                       repricing.withoutAccount};
    progress.start(slices.count());
    for (qint64 slice = 0; slice < slices.count() && !progress.cancelRequested(); ++slice) {
        std::vector<Value> values = slices.values(slice);
        values.insert(values.end(), choice.begin(), choice.end());
        db.executeWith(update, values);
        progress.advance(slice + 1);
    }
    if (progress.cancelRequested()) return {};
    run.commit();
    return counts;
}

}  // namespace console
