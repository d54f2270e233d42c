#include "staging.h"

#include "archivedrows.h"
#include "messages.h"

namespace converter {

namespace {
QString fieldNames(const char *except = "") {
    QStringList names;
    for (const FuellingField &field : fuellingFields())
        if (qstrcmp(field.name, except) != 0) names << '"' + QString(field.name) + '"';
    return names.join(", ");
}

constexpr char ReadKeys[] =
    "SELECT rowid, SiteID, Date, TransNum, iif(Reason IS NULL, NULL, Qty), TextRec FROM temp.Polled"
    " WHERE rowid > ? AND rowid <= ? AND ";
}  // namespace

Staging::Staging(const Database &db) : m_db(db) {
    // Like the table of incomplete transactions, so that a value that doesn't fit is refused at its line.
    const QString table = db.value("SELECT sql FROM sqlite_schema WHERE name = 'TransIncomplete'").toString();
    m_db.execute("PRAGMA temp.journal_mode = MEMORY");
    m_db.execute("PRAGMA temp.secure_delete = OFF");  // or dropping the table would copy it into memory
    m_db.execute("CREATE TEMP TABLE Polled " + table.mid(table.indexOf('(')));
    m_db.execute("CREATE UNIQUE INDEX temp.PolledRecord ON Polled (TextRec) WHERE Reason IS NOT NULL");

    const QStringList marks(int(fuellingFields().size()), "?");
    m_insert = "INSERT INTO temp.Polled (" + fieldNames() + ") VALUES (" + marks.join(", ") +
               ") ON CONFLICT DO NOTHING";
    m_db.execute("SAVEPOINT polled");  // locks nothing but the temporary table
    m_open = true;
}

Staging::~Staging() {
    try {
        finish();
        m_db.execute("DROP TABLE temp.Polled");
    } catch (const Error &) {  // the table goes with the connection anyway
    }
}

void Staging::add(const Fuelling &fuelling) {
    std::vector<Value> values;
    values.reserve(fuellingFields().size());
    for (const FuellingField &field : fuellingFields()) values.push_back(field.value(fuelling));
    m_rows += m_db.executeWith(m_insert, values);
    ++m_records;
    if (!fuelling.reason.isEmpty()) m_hasIncomplete = true;
}

void Staging::finish() {
    if (std::exchange(m_open, false)) m_db.execute("RELEASE polled");
}

void Staging::moveIn(const ArchivedRows &archived, Fleet *fleet, ImportSummary &summary, Progress &progress) {
    constexpr qint64 step = 10'000;  // rows between two checks for a cancel
    const QString insert =
        "INSERT INTO %1 (%2) SELECT %2 FROM temp.Polled WHERE rowid > ? AND rowid <= ? AND Reason IS ";
    const QString toTransactions =
        insert.arg("Transactions", fieldNames("TextRec")) + "NULL ON CONFLICT DO NOTHING";
    const QString toIncomplete = insert.arg("TransIncomplete", fieldNames()) + "NOT NULL";
    const qint64 before = progress.value(), rest = progress.maximum() - before;
    qint64 successful = 0, unsuccessful = 0;
    dropWaiting();
    for (qint64 first = 0; first < m_rows; first += step) {
        if (progress.cancelRequested()) throw failure(Text::Cancelled);
        dropArchived(archived, first, first + step);
        const qint64 added = m_db.execute(toTransactions, first, first + step);
        if (fleet) noteUses(*fleet, added);
        successful += added;
        if (m_hasIncomplete) {
            dropStoredIncomplete(first, first + step);
            unsuccessful += m_db.execute(toIncomplete, first, first + step);
        }
        progress.advance(before + rest * std::min(first + step, m_rows) / m_rows);
    }
    summary.count(ImportSummary::Successful, successful);
    summary.count(ImportSummary::Unsuccessful, unsuccessful);
    summary.count(ImportSummary::Duplicate, m_records - successful - unsuccessful);
}

/// What waits in TransIncomplete, with what the operator has mended in it, comes in from there only, even if
/// its line is complete by now. The text of an R410's line may have changed with the numbers of its cards.
void Staging::dropWaiting() {
    constexpr auto waiting =
        " SELECT Polled.rowid FROM temp.Polled CROSS JOIN TransIncomplete AS Waiting ON ";
    m_db.execute(QString("DELETE FROM temp.Polled WHERE rowid IN (") + waiting +
                 "Waiting.TextRec = Polled.TextRec UNION ALL" + waiting +
                 "Waiting.SiteID = Polled.SiteID AND Waiting.Date = Polled.Date"
                 " AND Waiting.TransNum = Polled.TransNum AND Waiting.Qty = Polled.Qty"
                 " AND Waiting.TransNum <> '')");
}

void Staging::dropArchived(const ArchivedRows &archived, qint64 after, qint64 last) {
    const Value lastDate = archived.lastFuellingDate();
    if (lastDate.isNull()) return;
    drop(m_db.read(QString(ReadKeys) + "Date <= ?", after, last, lastDate),
         [&](const FuellingKey &fuelling) { return archived.hasFuelling(fuelling); });
}

void Staging::dropStoredIncomplete(qint64 after, qint64 last) {
    drop(m_db.read(QString(ReadKeys) + "Reason IS NOT NULL", after, last),
         [&](const FuellingKey &fuelling) { return fuelling.isIn(m_db); });
}

void Staging::drop(Rows rows, const std::function<bool(const FuellingKey &)> &isStored) {
    QStringList stored;
    for (const Row &row : rows)
        if (isStored({row[1], row[2], row[3], row[4], row[5]})) stored += row[0].toString();
    m_db.execute("DELETE FROM temp.Polled WHERE rowid IN (SELECT value FROM json_each(?))",
                 '[' + stored.join(',') + ']');
}

/// Reads only the rows just added to Transactions (its last), so that a duplicate changes no card.
void Staging::noteUses(Fleet &fleet, qint64 newRows) const {
    for (const Row &row : m_db.read(
             "SELECT Card1, Card2, AcctNum, Date, iif(ODReason IS NULL, Odometer, NULL) FROM Transactions"
             " WHERE rowid > (SELECT max(rowid) FROM Transactions) - ? ORDER BY rowid",
             newRows)) {
        const auto field = [&](int index) { return row.text(index).toString(); };
        const QUtf8StringView date = row.text(3);
        fleet.noteUse(
            {field(0), field(1), field(2), Moment::fromIso({date.data(), date.size()}).value(), field(4)});
    }
}

}  // namespace converter
