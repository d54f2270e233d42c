#pragma once

#include "value.h"

#include <functional>
#include <vector>

struct sqlite3;
struct sqlite3_file;

/// Reads rows from the pages of a damaged database itself, past the damage at which SQLite stops.
/// A table is a tree of pages: inner pages lead to others, leaves hold the rows.
class PageReader {
public:
    explicit PageReader(sqlite3 *db);  // the file must stand alone, without a journal

    struct Row {
        qint64 id;
        std::vector<Value> values;  // fewer than the table's fields where it got some later
    };
    using Leaf = std::function<void(const std::vector<Row> &rows)>;

    /// Reads the tree that begins at a page. False: some of its pages or rows can't be read.
    bool readTable(quint32 firstPage, const Leaf &leaf, int depth = 0);
    /// Offers the leaves that no tree has led to so far. A leaf that is taken is not offered again.
    void readStrayLeaves(const std::function<bool(const std::vector<Row> &rows)> &take);
    /// How many rows a table has or an index knows of; -1 where one of its pages is damaged.
    qint64 count(quint32 firstPage, int depth = 0) const;
    /// Reads the entries of an index: the values of its fields, then the row id. False: it is damaged.
    using Entry = std::function<void(const std::vector<Value> &values)>;
    bool readIndex(quint32 firstPage, const Entry &entry, int depth = 0) const;

private:
    struct Page {
        enum Type : int { Unreadable = 0, IndexInner = 2, Inner = 5, IndexLeaf = 10, Leaf = 13 };
        Type type = Unreadable;
        QByteArray content;
        std::vector<int> cells;  // where they begin
        int cellCount = 0;       // with those that begin nowhere
        quint32 lastChild = 0;   // of an inner page

        bool isIndex() const { return type == IndexInner || type == IndexLeaf; }
        bool isInner() const { return type == Inner || type == IndexInner; }
        std::vector<quint32> children() const;
    };

    QByteArray read(qint64 offset, int size) const;  // empty where the file has ended
    Page page(quint32 number) const;
    std::vector<Row> rows(const Page &leaf) const;  // those that can be read
    /// Empty where a part is missing. `most` is what may stand on the page itself.
    QByteArray payload(QByteArrayView cell, quint64 size, quint64 most) const;

    sqlite3_file *m_file = nullptr;
    int m_pageSize = 0;
    int m_usableSize = 0;
    std::vector<bool> m_seen;  // by page number
};
