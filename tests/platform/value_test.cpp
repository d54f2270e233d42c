#include "platform/value.h"

#include <gtest/gtest.h>

TEST(Value, TurnsIntoWhatTheCallerAsksFor) {
    EXPECT_EQ(Value(true).toString(), "-1");
    EXPECT_EQ(Value(true).toInt(), -1);
    EXPECT_EQ(Value().toString(), "");
    EXPECT_FALSE(Value("") == Value());
    EXPECT_EQ(Value("12.5").toDouble(), 12.5);
    EXPECT_EQ(Value("2026-02-28 23:59:01").toDateTime(), QDateTime(QDate(2026, 2, 28), QTime(23, 59, 1)));
    EXPECT_EQ(Value(QDateTime(QDate(2026, 2, 28), QTime(0, 0))).toString(), "2026-02-28");
    EXPECT_EQ(Value("08:15:00").toTime(), QTime(8, 15));
}
