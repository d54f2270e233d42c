/*
 * Times the opening, reading and adding of transactions through the database layer and through
 * SQLite alone. Fleet makes the database once, at its first use; the opening and reading measures
 * share it, while the adding ones work on new copies, so it keeps its million rows. Both sides add
 * the same rows, which transaction makes and bareTransaction turns into what SQLite binds.
 * Measures that open or read check what they got, so that skipped work fails instead of looking
 * fast.
 */
#include "baredatabase.h"
#include "benchmark.h"
#include "platform/database/database.h"
#include "platform/database/schematext.h"

#include <QFile>
#include <QTemporaryDir>

// One table as large as a busy fleet's, with all its fields, written and read through the layer and
// through SQLite alone. Both sides use the same settings, and the file stands in the system's cache.

namespace {
constexpr int storedRows = 1000000, addedRows = 200000, screen = 40;

// The order of these 49 fields is a contract: transaction lists its values in it, and addBare
// inserts without naming columns. A new field needs a value there and one more parameter in
// addBare. The index ByDate has the order in which the opening measures sort.
const QString definition = QStringLiteral(R"(
table Transactions
    SiteID           Text 3
    TransNum         Text 4
    Date             DateTime
    Time             DateTime
    TermCode         Text 1
    SeqNum           Text 5
    Card1            Text 19
    Card2            Text 19
    FltLkUserID      Text 50
    Pump             Text 3
    ProdId           Text 2
    Qty              Double
    PPG              Double
    TransTotal       Double
    BasicAcctNum     Text 50
    AcctNum          Text 20
    AcctName         Text 9
    DrvrName         Text 9
    VehcName         Text 9
    MiscKB           Text 10
    Odometer         Text 8
    BadOd            YesNo
    ODReason         Integer
    MPG              Double
    MilesTraveled    Double
    UserEntry1       Text 50
    UserEntry2       Text 50
    UserEntry3       Text 50
    UserEntry4       Text 50
    UserEntry5       Text 50
    UserEntry6       Text 50
    UserEntry7       Text 50
    UserEntry8       Text 50
    UserEntry9       Text 50
    DrvrMsg          Text 50
    VehcMsg          Text 50
    CardMsg          Text 50
    Receipt          YesNo
    NetworkTrans     YesNo
    ManualEntry      YesNo
    ManualFix        YesNo
    OdomMod          YesNo
    DontIncludeInRec YesNo
    Reconciled       YesNo
    Exported2Fleet   YesNo
    R410Trans        YesNo
    TextRec          Memo
    Reason           Text 50
    PollDate         DateTime
    index ByDate Date, Time
    index ByNumber SiteID, TransNum, Date
)");

/// What an importer holds of a transaction when it writes it: a value for each field.
std::vector<Value> transaction(int n) {
    // Adding 100000000 keeps the leading zeros, so the parts have a fixed length. For n = 1050607
    // the digits are 101050607, the card ends in 01050607 and fills its 19 characters, the number
    // is 0607, the sequence 50607, the odometer 050607 and the account ACCT0506.
    const QString digits = QString::number(100000000 + n), card = "60123456789" + digits.right(8);
    const QString number = digits.right(4), sequence = digits.right(5), odometer = digits.right(6);
    const QString account = "ACCT" + digits.mid(3, 4), driver = "Drv " + digits.right(4);
    // Each row is a week after the one before, wrapped at 1800 days: row 1 falls on January 8,
    // 2020, and row 258 on January 7. The order of the rows is thus not that of their dates, and
    // sorting has work to do.
    const QDate date = QDate(2020, 1, 1).addDays(n * 7LL % 1800);
    const double quantity = n % 5000 / 100.0, price = 3.459;
    const Value none;
    return {'0' + digits.right(2),
            number,
            date,
            QTime(0, 0).addSecs(int(n * 61LL % 86400)),
            "1",
            sequence,
            card,
            none,
            none,
            QString::number(n % 8 + 1),
            n % 3 ? "01" : "04",
            quantity,
            price,
            quantity * price,
            account,
            account,
            account,
            driver,
            none,
            "",
            odometer,
            n % 50 == 0,
            n % 50 ? none : Value(2),
            14.5,
            n % 400 * 1.0,
            "4711",
            none,
            none,
            none,
            none,
            none,
            none,
            none,
            none,
            none,
            none,
            none,
            n % 2 == 0,
            false,
            false,
            false,
            false,
            false,
            true,
            false,
            false,
            'T' + number + digits + card + "  00012500 0003459 01 04 " + odometer,
            none,
            date.addDays(1)};
}

/// The same as plain SQLite takes it.
struct Cell {
    // One of SQLite's type codes. It decides what addBare binds: text for SQLITE_TEXT, number for
    // floats and integers, neither for a null.
    int type;
    QByteArray text;
    double number;
};

std::vector<Cell> bareTransaction(int n) {
    std::vector<Cell> cells;
    for (const Value &value : transaction(n)) {
        const QVariant content = value.variant();
        // Null is asked first, whatever type the content has. What is neither a double, a bool nor
        // a long long goes as text.
        const int type = value.isNull()                          ? SQLITE_NULL
                         : content.typeId() == QMetaType::Double ? SQLITE_FLOAT
                         : content.typeId() == QMetaType::Bool || content.typeId() == QMetaType::LongLong
                             ? SQLITE_INTEGER
                             : SQLITE_TEXT;
        // Both forms are filled in whatever the type. This happens while the row is prepared, so
        // it costs the bare side no time.
        cells.push_back({type, value.toString().toUtf8(), content.toDouble()});
    }
    return cells;
}

/// Adds the rows from `first` on in one transaction, by a function that writes one batch of prepared
/// rows. Preparing them takes no part in the time.
template <class Make, class Write>
double timeToAdd(int first, int count, Make make, Write write) {
    // Each round makes and writes a full batch, so count must be a multiple of 1000: 1500 would
    // add 2000 rows.
    constexpr int batch = 1000;
    double time = 0;
    // The row type follows from what make returns, so one loop serves both Cells and Values. A
    // batch stays in place until the next is made, which addBare needs for the texts that it binds
    // without a copy.
    std::vector<decltype(make(0))> rows(batch);
    for (int n = first; n < first + count; n += batch) {
        for (int i = 0; i < batch; ++i) rows[size_t(i)] = make(n + i);
        time += seconds([&] { write(rows); });
    }
    return time;
}

double addBare(const QString &path, int first, int count) {
    BareDatabase db(path);
    double time = seconds([&] { db.run("BEGIN IMMEDIATE"); });
    // One parameter and 48 more match the 49 fields of the definition. Preparing the statement
    // isn't timed.
    const BareStatement insert =
        db.prepare("INSERT INTO Transactions VALUES (?" + QByteArray(",?").repeated(48) + ')');
    sqlite3_stmt *statement = insert.get();
    time += timeToAdd(first, count, bareTransaction, [&](const std::vector<std::vector<Cell>> &rows) {
        for (const std::vector<Cell> &row : rows) {
            int index = 0;
            for (const Cell &cell : row) {
                // SQLite numbers parameters from 1, so the index is raised before it is used.
                ++index;
                // SQLite keeps only a pointer to the text. The cell outlives the step below, and
                // every parameter is bound anew before the next one.
                if (cell.type == SQLITE_TEXT)
                    sqlite3_bind_text(statement, index, cell.text.constData(), -1, SQLITE_STATIC);
                else if (cell.type == SQLITE_FLOAT)
                    sqlite3_bind_double(statement, index, cell.number);
                else if (cell.type == SQLITE_INTEGER)
                    sqlite3_bind_int(statement, index, int(cell.number));
                else
                    sqlite3_bind_null(statement, index);
            }
            // An INSERT gives no row, so step() also resets the statement here, and the next row
            // can be bound.
            db.step(insert);
        }
    });
    // The commit belongs to the time, since it brings the rows to the disk.
    return time + seconds([&] { db.run("COMMIT"); });
}

/// A database with the stored rows, made at its first use.
class Fleet {
public:
    // The first call makes a million rows. Callers therefore call it before their clock starts.
    static const Fleet &get() {
        static const Fleet fleet;
        return fleet;
    }
    QString path() const { return m_folder.filePath("Fleet.db"); }
    QString copy() const {
        const QString copy = m_folder.filePath("Copy.db");
        // QFile::copy doesn't overwrite. Without the removal, later runs would add to the rows of
        // earlier ones.
        QFile::remove(copy);
        // Only the main file is copied. Connections to it must be closed by then, as SQLite moves
        // the write-ahead log into the main file when the last one closes.
        QFile::copy(path(), copy);
        return copy;
    }

private:
    Fleet() {
        // The journal mode is stored in the file, so later connections of both sides work with the
        // write-ahead log. This connection closes at the end of the statement, before the
        // workspace opens the file.
        BareDatabase(path()).run("PRAGMA journal_mode = WAL; PRAGMA user_version = 1");
        Workspace workspace;
        build(workspace.open(path()), definition);
        addBare(path(), 0, storedRows);
    }
    QTemporaryDir m_folder;
};

// The names are converted once, outside the timed loops that look fields up by them.
std::vector<QByteArray> fieldsOf(const Recordset &table) {
    std::vector<QByteArray> fields;
    for (int i = 0; i < table.fieldCount(); ++i) fields.push_back(table.fieldName(i).toUtf8());
    return fields;
}

double addOurs(const QString &path, int first, int count) {
    Workspace workspace;
    Database db = workspace.open(path);
    Recordset table;
    double time = seconds([&] {
        workspace.begin();
        // WHERE FALSE yields the fields without rows, so the stored million isn't fetched just to
        // add to it.
        table = db.edit("SELECT * FROM Transactions WHERE FALSE");
    });
    const std::vector<QByteArray> fields = fieldsOf(table);
    time += timeToAdd(first, count, transaction, [&](const std::vector<std::vector<Value>> &rows) {
        for (const std::vector<Value> &row : rows) {
            table.add();
            // The i-th value belongs to the i-th field, since both follow the definition's order.
            for (size_t i = 0; i < row.size(); ++i) table[fields[i].constData()] = row[i];
            table.update();
        }
    });
    return time + seconds([&] { workspace.commit(); });
}

/// Texts become QStrings on both sides.
double readBare() {
    BareDatabase db(Fleet::get().path());
    return seconds([&] {
        const BareStatement rows = db.prepare("SELECT * FROM Transactions");
        const int fields = sqlite3_column_count(rows.get());
        double sum = 0;
        while (db.step(rows))
            for (int i = 0; i < fields; ++i) {
                sqlite3_value *value = sqlite3_column_value(rows.get(), i);
                const int type = sqlite3_value_type(value);
                if (type == SQLITE_TEXT) {
                    const auto *text = reinterpret_cast<const char *>(sqlite3_value_text(value));
                    // The sum uses each text's length, so the QString has to be made, and it gives
                    // the check below something to test.
                    sum += double(QString::fromUtf8(text, sqlite3_value_bytes(value)).size());
                } else if (type != SQLITE_NULL) {
                    sum += sqlite3_value_double(value);
                }
            }
        require(sum > 0, "Nothing was read.");
    });
}

double readOurs() {
    Workspace workspace;
    Database db = workspace.open(Fleet::get().path());
    // An empty result is enough to learn the names, before the clock starts.
    const std::vector<QByteArray> fields = fieldsOf(db.edit("SELECT * FROM Transactions WHERE FALSE"));
    return seconds([&] {
        int values = 0;
        for (const Row &row : db.read("SELECT * FROM Transactions"))
            for (const QByteArray &field : fields) {
                const Value value = row[field.constData()];
                // Each field is fetched, nulls included; only the count leaves them out.
                if (!value.isNull()) ++values;
            }
        require(values > 0, "Nothing was read.");
    });
}

double openBare() {
    BareDatabase db(Fleet::get().path());
    return seconds([&] {
        // The bare side fetches the row ids in sorted order and no other fields.
        const BareStatement rows = db.prepare("SELECT rowid FROM Transactions ORDER BY Date, Time");
        std::vector<sqlite3_int64> ids;
        while (db.step(rows)) ids.push_back(sqlite3_column_int64(rows.get(), 0));
        require(ids.size() == storedRows, "Rows are missing.");
    });
}

double openOurs() {
    Workspace workspace;
    Database db = workspace.open(Fleet::get().path());
    return seconds([&] {
        const Recordset rows = db.edit("SELECT * FROM Transactions ORDER BY Date, Time");
        // Our side reads all fields of the first 40 rows, as many as a screen shows, and then must
        // know the count of all.
        for (int row = 0; row < screen; ++row)
            for (int i = 0; i < rows.fieldCount(); ++i) rows.valueAt(row, i);
        require(rows.count() == storedRows, "Rows are missing.");
    });
}

double megabytesToOpen() {
    // Makes the database beforehand, or the peak would include the making of it.
    Fleet::get();
    return peakMegabytes(openOurs);
}

Measure onCopy(double (*add)(const QString &path, int first, int count)) {
    // Each of the three runs adds rows 1,000,000 to 1,199,999 to a new copy, made before add
    // starts its clock.
    return bestOf(3, [add] { return add(Fleet::get().copy(), storedRows, addedRows); });
}
}  // namespace

int main(int argc, char **argv) {
    // Against the constant of 100 with a limit of 1, opening may take up to 100 MB. The other
    // limits let our side take half as long again as the bare one.
    return runBenchmarks({{"open_sorted", 1.5, bare(bestOf(3, openBare)), bestOf(3, openOurs)},
                          {"open_sorted_memory", 1, constant(100), megabytesToOpen},
                          {"read_rows", 1.5, bare(bestOf(3, readBare)), bestOf(3, readOurs)},
                          {"add_rows", 1.5, bare(onCopy(addBare)), onCopy(addOurs)}},
                         argc, argv);
}
