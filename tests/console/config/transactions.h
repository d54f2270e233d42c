/*
 * Fills Transactions with a chosen number of generated rows in one SQL statement.
 */
#pragma once

#include "platform/database/database.h"

/// Transactions as polls bring them, evenly spread over 2025: of 20 sites, 4 products and 100 accounts.
inline void addYearOfTransactions(Database db, int count) {
    // Multiplying before dividing keeps rounding from adding up. With a count of 1000, rows lie
    // 31500 seconds apart; the span of 31500000 seconds, about 364.6 days, ends on December 31.
    db.execute(
        "WITH RECURSIVE number (n, at) AS (SELECT 0, '2025-01-01 00:00:01' UNION ALL"
        " SELECT n + 1, datetime('2025-01-01 00:00:01', ((n + 1) * 31500000 / ?1) || ' seconds')"
        " FROM number WHERE n + 1 < ?1)"
        " INSERT INTO Transactions (SiteID, TransNum, Date, Time, TermCode, SeqNum, Card1, Card2, Pump, "
        "ProdId, Qty,"
        " PPG, TransTotal, AcctNum, AcctName, DrvrName, VehcName, Odometer, PollDate)"
        " SELECT printf('%03d', n % 20), n, at, time(at), 'I', n % 1000, 1000 + n % 900, 5000 + n % 700, "
        "'011',"
        " printf('%02d', n % 4 + 1), 5 + n % 3001 / 100.0, 2.5, 25, 100 + n % 100, 'Springfield Haulage',"
        " 'Pat Miller', 'Truck ' || (n % 700), 100000 + n, date(at) FROM number",
        count);
}
