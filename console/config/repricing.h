#pragma once

#include "platform/system/progress.h"

#include <map>
#include <optional>
#include <QDate>
#include <QStringList>

namespace console {

/// New prices for transactions that are there already. Network transactions keep theirs.
struct Repricing {
    std::map<int, qint64> prices;  // in thousandths, by product number
    QDate firstDay, lastDay;

    bool everyAccount = false;  // also transactions without an account; else only these:
    QStringList accounts = {};
    bool withoutAccount = false;
};

/// A price as it is typed, in thousandths; none where it is no number from 0 to 9999.999.
std::optional<qint64> priceOf(const QString &typed);

/// Changes all of the transactions or, where it fails or is cancelled, none. The answer tells how many there
/// were of each product; there is no answer when it was cancelled.
using RepricedCounts = std::map<int, qint64>;
std::optional<RepricedCounts> reprice(const QString &mainPath, const Repricing &repricing,
                                      Progress &progress);

}  // namespace console
