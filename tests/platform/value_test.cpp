/*
 * Checks how a Value reads as other types and how converted() fits it to the type of a database
 * field. Tables pair an input and a field type with either the expected result or the number of
 * the Error thrown.
 */
#include "platform/database/fieldtype.h"
#include "platform/system/error.h"

#include <gtest/gtest.h>

TEST(Value, TurnsIntoWhatTheCallerAsksFor) {
    EXPECT_EQ(Value(true).toString(), "1");
    EXPECT_EQ(Value(true).toInt(), 1);
    EXPECT_EQ(Value().toString(), "");
    // Both read as "", yet an empty text is not Null.
    EXPECT_FALSE(Value("") == Value());
    EXPECT_EQ(Value("12.5").toDouble(), 12.5);
    EXPECT_EQ(Value("2026-02-28 23:59:01").toDateTime(), QDateTime(QDate(2026, 2, 28), QTime(23, 59, 1)));
    // A time of midnight is left out of the text.
    EXPECT_EQ(Value(QDateTime(QDate(2026, 2, 28), QTime(0, 0))).toString(), "2026-02-28");
    EXPECT_EQ(Value("08:15:00").toTime(), QTime(8, 15));
}

TEST(Value, ConvertsToTheTypeOfAField) {
    const struct {
        Value value;
        FieldType type;
        Value expected;
    } cases[] = {
        {"12", FieldType::Byte, 12},
        {2.5, FieldType::Integer, 2},
        {" 12.25 ", FieldType::Double, 12.25},
        {true, FieldType::Long, 1},
        {-1, FieldType::YesNo, true},
        {"false", FieldType::YesNo, false},
        {12.5, FieldType::Text, "12.5"},
        {1000000.0, FieldType::Text, "1000000"},
        {"2/28/26", FieldType::DateTime, QDate(2026, 2, 28)},
        {"12/31/9999 12:58:58 PM", FieldType::DateTime, "9999-12-31 12:58:58"},
        {"12:05 AM", FieldType::DateTime, QTime(0, 5)},
        {Value(), FieldType::Byte, Value()},
    };
    for (const auto &[value, type, expected] : cases) {
        const Value result = converted(value, type);
        // Compared as text, so that 12 matches however it is stored. Null and "" look alike that
        // way, hence the second check.
        EXPECT_EQ(result.toString(), expected.toString()) << value.toString().toStdString();
        EXPECT_EQ(result.isNull(), expected.isNull());
    }
}

TEST(Value, RefusesWhatAFieldCannotHold) {
    // A number outside the field's range is an Overflow, such as 256 for a Byte, which ends at
    // 255. What cannot be read as the type at all is a WrongType, such as February 30.
    const struct {
        Value value;
        FieldType type;
        int error;
    } cases[] = {
        {256, FieldType::Byte, ErrorNumber::Overflow},
        {"40000", FieldType::Integer, ErrorNumber::Overflow},
        {3e9, FieldType::Long, ErrorNumber::Overflow},
        {"", FieldType::Double, ErrorNumber::WrongType},
        {"twelve", FieldType::Byte, ErrorNumber::WrongType},
        {"2/30/2026", FieldType::DateTime, ErrorNumber::WrongType},
        {45000, FieldType::DateTime, ErrorNumber::WrongType},
    };
    for (const auto &[value, type, error] : cases) {
        try {
            converted(value, type);
            // Reached only if nothing was thrown.
            ADD_FAILURE() << value.toString().toStdString();
        } catch (const Error &refused) {
            EXPECT_EQ(refused.number(), error) << value.toString().toStdString();
        }
    }
}
