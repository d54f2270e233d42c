#pragma once

#include "value.h"

#include <functional>
#include <vector>

struct sqlite3;
struct sqlite3_file;

/// Reads rows from the pages of a damaged database itself, past the damage at which SQLite stops.
/// A table is a tree of pages: inner pages lead to others by the row ids there, leaves hold the rows.
class PageReader {
public:
    explicit PageReader(sqlite3 *db);  // the file must stand alone, without a journal

    struct Row {
        qint64 id;
        std::vector<Value> values;  // fewer than the table's fields where it got some later
    };
    using Leaf = std::function<void(const std::vector<Row> &rows)>;
    struct Range {
        qint64 above;
        qint64 upTo;
    };

    /// Reads the tree that begins at a page. Gives the ranges of row ids that it doesn't lead to any more.
    std::vector<Range> readTable(quint32 firstPage, const Leaf &leaf);
    /// Offers the leaves that no tree has led to so far. A leaf that is taken is not offered again.
    void readStrayLeaves(const std::function<bool(const std::vector<Row> &rows)> &take);
    int spoiledRows() const { return m_spoiledRows; }  // so far: on leaves that could be read otherwise
    /// How many rows an index knows of; -1 where it is damaged.
    qint64 countIndex(quint32 firstPage, int depth = 0) const;

private:
    struct Page {
        enum Type : int { Unreadable = 0, IndexInner = 2, Inner = 5, IndexLeaf = 10, Leaf = 13 };
        Type type = Unreadable;
        QByteArray content;
        std::vector<int> cells;  // where they begin
        int cellCount = 0;       // with those that begin nowhere
        quint32 lastChild = 0;   // of an inner page
    };

    void readTree(quint32 number, Range range, int depth, const Leaf &leaf, std::vector<Range> &missing);
    QByteArray read(qint64 offset, int size) const;  // empty where the file has ended
    Page page(quint32 number) const;
    std::vector<Row> rows(const Page &leaf) const;                // those that can be read
    QByteArray payload(QByteArrayView cell, quint64 size) const;  // empty where a part is missing

    sqlite3_file *m_file = nullptr;
    int m_pageSize = 0;
    int m_usableSize = 0;
    int m_spoiledRows = 0;
    std::vector<bool> m_seen;  // by page number
};
