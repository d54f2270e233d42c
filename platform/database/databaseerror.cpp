/*
 * Turns a failed SQLite call into a thrown Error with a number and a sentence for the operator.
 * throwDatabaseError goes from the narrowest clue to the widest: broken check rules and triggers,
 * refused deletes, the table of result codes, known pieces of message text, and last a general
 * sentence. throwOpenError words its failures around the path of the file and leaves other codes
 * to throwDatabaseError. The message belongs to the connection and the next call on it may replace
 * it, so the error must be thrown before anything else uses that connection.
 */
#include "databaseerror.h"

#include "connection.h"

#include <QDir>

namespace {
struct Failure {
    // find() looks through the whole table for the exact code before it tries the primary one. So
    // SQLITE_CONSTRAINT_NOTNULL, 1299, gets its own row, although its low byte is 19,
    // SQLITE_CONSTRAINT.
    int result;  // an extended result code, or the primary one for all others
    int number;
    const char *text;  // %1: what SQLite names, such as the fields
};

constexpr Failure failures[] = {
    {SQLITE_CONSTRAINT_UNIQUE, ErrorNumber::DuplicateKey, "Another record already has the same %1."},
    {SQLITE_CONSTRAINT_PRIMARYKEY, ErrorNumber::DuplicateKey, "Another record already has the same %1."},
    {SQLITE_CONSTRAINT_ROWID, ErrorNumber::DuplicateKey, "Another record already has the same %1."},
    {SQLITE_CONSTRAINT_NOTNULL, ErrorNumber::ValueRequired, "%1 needs a value."},
    {SQLITE_CONSTRAINT_FOREIGNKEY, ErrorNumber::RelatedRecordMissing,
     "The record that this one belongs to doesn't exist."},
    {SQLITE_CONSTRAINT, ErrorNumber::StatementFailed, "The database refuses this value: %1."},
    {SQLITE_MISMATCH, ErrorNumber::WrongType, "A value doesn't suit the type of its field."},
    {SQLITE_TOOBIG, ErrorNumber::TextTooLong, "A value is too long for the database."},
    {SQLITE_BUSY, ErrorNumber::Locked, "The database is in use by another task. Try again in a moment."},
    {SQLITE_LOCKED, ErrorNumber::Locked, "The database is in use by another task. Try again in a moment."},
    {SQLITE_READONLY, ErrorNumber::ReadOnly, "The database can only be read, not changed."},
    {SQLITE_PERM, ErrorNumber::PermissionDenied, "The database file may not be used by this user."},
    {SQLITE_FULL, ErrorNumber::DatabaseFull, "The disk is full. Nothing was saved."},
    {SQLITE_IOERR_SHMSIZE, ErrorNumber::DatabaseFull, "The disk is full. Nothing was saved."},
    {SQLITE_CORRUPT, ErrorNumber::DatabaseDamaged, "The database file is damaged and needs repair."},
    {SQLITE_NOTADB, ErrorNumber::NotADatabase, "The file is not a database."},
    {SQLITE_CANTOPEN, ErrorNumber::CannotOpenFile, "The database file can't be opened."},
};

/// What SQLite tells only by its message.
constexpr struct {
    // The name is what follows this piece, or what stands before it when nothing follows: "no such
    // table: Card" gives "Card", "table Card already exists" gives "table Card".
    const char *message;
    int number;
    const char *text;
} messages[] = {
    {"no such table: ", ErrorNumber::TableNotFound, "The database has no table %1."},
    {"no such column: ", ErrorNumber::UnknownName, "The database has no field %1."},
    {"duplicate column name: ", ErrorNumber::FieldExists, "The table already has a field %1."},
    {" has no column named ", ErrorNumber::UnknownName, "The table has no field %1."},
    {" already exists", ErrorNumber::TableExists, "The database already has this item: %1."},
};

// A text without %1 comes back as it is, and a percent sign within the name is left alone.
QString filled(const char *text, const QString &name) {
    return QString::fromUtf8(text).replace(QLatin1String("%1"), name);
}

/// "Card.AcctNum, Card.Name" in a message becomes "AcctNum, Name".
QString fieldsIn(const QString &message) {
    QStringList fields = message.mid(message.indexOf(": ") + 2).split(", ");
    // Without a dot indexOf gives -1, so mid(0) keeps the whole field.
    for (QString &field : fields) field = field.mid(field.indexOf('.') + 1);
    return fields.join(", ");
}

/// The schema names the rules of a table after the field: "Name_size".
constexpr struct {
    // Tried from the top. Every name ends with the empty suffix, so that row must stay last; it
    // also makes sure that the loop in throwRuleError ends with a throw.
    const char *suffix;
    int number;
    const char *text;
} rules[] = {
    {"_size", ErrorNumber::TextTooLong, "The text for %1 is too long."},
    {"_empty", ErrorNumber::EmptyNotAllowed, "%1 can't be an empty text."},
    {"_key", ErrorNumber::ValueRequired, "%1 needs a value."},
    {"", ErrorNumber::RuleBroken, "%1 can't have this value."},
};

[[noreturn]] void throwRuleError(const QString &message) {
    // "CHECK constraint failed: Name_size" leaves "Name_size". Cutting at the last underscore then
    // gives "Name", and "Acct_Num_size" gives "Acct_Num".
    const QString name = message.mid(message.indexOf(": ") + 2);
    for (const auto &[suffix, number, text] : rules)
        if (name.endsWith(QLatin1String(suffix))) throw Error(number, filled(text, name.section('_', 0, -2)));
    Q_UNREACHABLE();
}

/// Relations are kept by triggers that say "3200 The record …".
[[noreturn]] void throwTriggerError(const QString &message) {
    bool ok;
    // "3200 The record …" becomes number 3200 with the rest as its text. Where the first word is
    // no number, the whole message is kept under StatementFailed.
    const int number = message.section(' ', 0, 0).toInt(&ok);
    throw Error(ok ? number : int(ErrorNumber::StatementFailed), ok ? message.section(' ', 1) : message);
}

const Failure *find(int result) {
    for (const int code : {result, result & 0xff})
        for (const Failure &failure : failures)
            if (failure.result == code) return &failure;
    return nullptr;
}
}  // namespace

void throwDatabaseError(sqlite3 *db, int result, const Prepared *statement) {
    const QString message = QString::fromUtf8(sqlite3_errmsg(db));
    // Checks and triggers come before find(), which would take both for a plain SQLITE_CONSTRAINT
    // and lose their own texts.
    if (result == SQLITE_CONSTRAINT_CHECK) throwRuleError(message);
    if (result == SQLITE_CONSTRAINT_TRIGGER) throwTriggerError(message);
    // SQLite has one code for a missing parent and for a parent that still has children. Only the
    // statement tells them apart; without it the text is that of the missing parent.
    if (result == SQLITE_CONSTRAINT_FOREIGNKEY && statement && statement->deletes)
        throw Error(ErrorNumber::RelatedRecords, "The record can't be deleted: other records belong to it.");
    if (const Failure *failure = find(result))
        throw Error(failure->number, filled(failure->text, fieldsIn(message)));
    for (const auto &[part, number, text] : messages) {
        const qsizetype at = message.indexOf(QLatin1String(part));
        if (at < 0) continue;
        const QString name = message.mid(at + qstrlen(part));
        throw Error(number, filled(text, name.isEmpty() ? message.left(at) : name));
    }
    throw Error(ErrorNumber::StatementFailed, filled("The database could not do this: %1.", message));
}

void throwOpenError(sqlite3 *db, int result, const QString &path, bool exclusive) {
    const QString name = QDir::toNativeSeparators(path);
    // The low byte is the primary code, so the extended variants of a failure share its case.
    switch (result & 0xff) {
        case SQLITE_BUSY:
        case SQLITE_LOCKED:
            // Who asked for sole use decides the text: this caller, whom any other user of the
            // file stops, or the other program, which keeps this caller out.
            if (exclusive)
                throw Error(ErrorNumber::DatabaseInUse, filled("%1 is open in another program.", name));
            throw Error(ErrorNumber::OpenedExclusively,
                        filled("%1 is in use by another program that needs it for itself.", name));
        case SQLITE_NOTADB:
            throw Error(ErrorNumber::NotADatabase, filled("%1 is not a database.", name));
        case SQLITE_CORRUPT:
            throw Error(ErrorNumber::DatabaseDamaged, filled("%1 is damaged and needs repair.", name));
        case SQLITE_CANTOPEN:
        case SQLITE_READONLY:
        case SQLITE_PERM:
        case SQLITE_AUTH:
            throw Error(ErrorNumber::CannotOpenFile,
                        filled("%1 can't be opened. This user may have no right to change it.", name));
        default:
            // Never returns, so the switch needs no break here.
            throwDatabaseError(db, result);
    }
}
