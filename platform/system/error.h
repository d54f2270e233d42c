/*
 * Carries a failure through the program as a number to test and a text to show. Deriving from
 * std::exception lets code that knows nothing of Error catch it and read what().
 */
#pragma once

#include <exception>
#include <QString>

/// A failure with the number that callers test for and a text that a person can read.
class Error : public std::exception {
public:
    Error(int number, const QString &text);

    int number() const { return m_number; }
    QString text() const { return m_text; }
    // Must not throw, so it converts nothing and hands out the UTF-8 stored by the constructor;
    // the pointer holds only as long as this Error lives unchanged.
    const char *what() const noexcept override { return m_utf8.constData(); }

private:
    int m_number;
    QString m_text;
    QByteArray m_utf8;
};

/// The numbers that callers tell apart.
namespace ErrorNumber {
// Unscoped and based on int, so that a name passes as an Error's number without a cast, just like
// an int defined elsewhere.
enum : int {
    Overflow = 6,
    TypeMismatch = 13,
    FileNotFound = 53,
    DiskFull = 61,
    PermissionDenied = 70,
    PathNotFound = 76,
    ComponentMissing = 429,

    TableExists = 3010,
    EditPending = 3019,
    UpdateWithoutEdit = 3020,
    NoCurrentRecord = 3021,
    DuplicateKey = 3022,
    DatabaseNotFound = 3024,
    DatabaseFull = 3026,
    ReadOnly = 3027,
    InvalidPath = 3044,
    DatabaseInUse = 3045,
    DatabaseDamaged = 3049,
    CannotOpenFile = 3051,
    UnknownName = 3061,
    TableNotFound = 3078,
    InvalidBookmark = 3159,
    TextTooLong = 3163,
    RecordDeleted = 3167,
    FieldExists = 3191,
    RecordChanged = 3197,
    RelatedRecords = 3200,
    RelatedRecordMissing = 3201,
    DatabaseExists = 3204,
    Locked = 3260,
    ItemNotFound = 3265,
    PropertyNotFound = 3270,
    ItemInUse = 3281,
    ValueRequired = 3314,
    EmptyNotAllowed = 3315,
    RuleBroken = 3317,
    NotADatabase = 3343,
    OpenedExclusively = 3356,
    ObjectExists = 3367,
    WrongType = 3421,
    StatementFailed = 3075,
};
}
