/*
 * Opens an SQL text or the name of a table or query as rows that are read by position. A statement
 * that SelectParts can take apart and KeyedRows suits goes to KeyedRows; the rest is read into
 * memory at once by StoredRows, which answers changes with ReadOnly. StoredRows keeps the SQL and
 * its arguments because a search by condition runs the query again.
 */
#include "resultrows.h"

#include "keyedrows.h"
#include "schema.h"

#include <algorithm>

namespace {
/// Rows without records of their own, such as sums: a picture of the moment, for reading only.
class StoredRows : public ResultRows {
public:
    StoredRows(const Database &db, const QString &sql, const std::vector<Value> &args)
        : m_db(db), m_sql(sql), m_args(args) {
        Statement statement(m_db.connection(), sql, args);
        bool more = statement.step();
        // Has to be set before the first recordOf, which takes the number of values from
        // m_columns. A result without rows still gets its columns.
        m_columns = statement.columns();
        for (; more; more = statement.step()) m_records.push_back(recordOf(statement));
    }

    qint64 count() const override { return qint64(m_records.size()); }
    std::optional<Record> read(qint64 position) override { return m_records[size_t(position)]; }
    QByteArray bookmark(qint64 position) const override { return QByteArray::number(position); }
    // The bookmark is the position in digits, so the guess isn't needed. With 5 rows, "7" gives
    // -1, as does text that is no number.
    qint64 find(const QByteArray &bookmark, qint64) const override {
        bool ok;
        const qint64 position = bookmark.toLongLong(&ok);
        return ok && position < count() ? position : -1;
    }

    // Lets SQLite pick the matching rows, then looks for the first stored record that equals one
    // of them. A row that has changed since the picture was taken is therefore not found.
    qint64 find(const QString &condition, const std::vector<Value> &args, qint64 from) override {
        // The query's own arguments come first, as its placeholders stand before those of the
        // condition.
        std::vector<Value> all = m_args;
        all.insert(all.end(), args.begin(), args.end());
        std::vector<Record> matches;
        Statement statement(m_db.connection(), "SELECT * FROM (" + m_sql + ") WHERE " + condition, all);
        while (statement.step()) matches.push_back(recordOf(statement));
        // A start behind the end is cut to the end: from 10 with 4 records searches nothing and
        // gives -1.
        const auto found = std::find_first_of(m_records.begin() + std::min(from, count()), m_records.end(),
                                              matches.begin(), matches.end());
        return found == m_records.end() ? -1 : found - m_records.begin();
    }

    bool isWritable(int) const override { return false; }
    Record defaults() override { refuse(); }
    void insert(const Record &, const Given &) override { refuse(); }
    void forgetInserted() override {}
    void update(qint64, const Record &, const Given &, Record &) override { refuse(); }
    void remove(qint64) override { refuse(); }

private:
    [[noreturn]] static void refuse() {
        throw Error(ErrorNumber::ReadOnly, "These rows are sums or the like and can't be changed.");
    }

    Database m_db;
    QString m_sql;
    std::vector<Value> m_args;
    std::vector<Record> m_records;
};

bool isSelect(const QString &sql) {
    // The seventh character tells SELECT from a longer word: "SELECT *" is cut to "SELECT " and
    // matches, while a table named Selected gives "SELECTE" and doesn't.
    const QString start = sql.trimmed().left(7).toUpper().simplified();
    return start == u"SELECT" || start == u"WITH" || start == u"VALUES";
}
}  // namespace

Record ResultRows::recordOf(const Statement &statement) const {
    Record record;
    record.reserve(size_t(m_columns.size()));
    for (int i = 0; i < m_columns.size(); ++i) record.push_back(statement.value(i));
    return record;
}

std::unique_ptr<ResultRows> ResultRows::open(const Database &db, const QString &sql,
                                             const std::vector<Value> &args) {
    const QString select = isSelect(sql) ? sql : "SELECT * FROM " + quotedName(sql);
    const std::optional<SelectParts> parts = SelectParts::of(select);
    if (parts && KeyedRows::suits(db, *parts)) return std::make_unique<KeyedRows>(db, *parts, args);
    return std::make_unique<StoredRows>(db, select, args);
}
