/*
 * Reads tables and indexes straight from the pages of an SQLite file, so that rows can be had
 * where SQL would stop at damage. page() parses a page's head and cell positions, rows() and
 * readIndex() fetch a cell's bytes through payload(), and readRecord() turns them into values.
 * readTable() marks the pages it has read in m_seen, and readStrayLeaves() offers the leaves
 * without a mark, so the known trees must be read first. count() and readIndex() leave the marks
 * alone.
 */
#include "pagereader.h"

#include <sqlite3.h>
#include <algorithm>
#include <bit>
#include <optional>

namespace {
// Also ends a walk through pages that point back at each other, which count() and readIndex()
// don't notice otherwise.
constexpr int deepest = 20;  // no tree has more levels

/// Takes numbers from a piece of a page; past its end they are 0 and it is no longer good.
class Bytes {
public:
    explicit Bytes(QByteArrayView bytes) : m_bytes(bytes) {}

    bool good() const { return m_good; }
    bool atEnd() const { return m_bytes.isEmpty(); }
    QByteArrayView rest() const { return m_bytes; }
    // A failure sticks, so a caller may take several numbers and ask good() once at the end.
    QByteArrayView take(quint64 size) {
        if (size > quint64(m_bytes.size())) {
            m_good = false;
            return {};
        }
        const QByteArrayView taken = m_bytes.first(qsizetype(size));
        m_bytes = m_bytes.sliced(qsizetype(size));
        return taken;
    }
    quint64 number(int size) {
        quint64 number = 0;
        for (const char byte : take(quint64(size))) number = number << 8 | uchar(byte);
        return number;
    }
    /// Seven bits to a byte, as long as the eighth is set.
    quint64 varint() {
        quint64 number = 0;
        for (int i = 0; i < 8; ++i) {
            const quint64 byte = this->number(1);
            number = number << 7 | (byte & 0x7f);
            if (byte < 0x80) return number;
        }
        // A ninth byte counts with all its eight bits: 8 * 7 + 8 = 64. A short example: 0x81 0x00
        // ends in the loop with 1 << 7 | 0 = 128.
        return number << 8 | this->number(1);
    }

private:
    QByteArrayView m_bytes;
    bool m_good = true;
};

qint64 signedNumber(Bytes &bytes, int size) {
    // Shifting the sign bit to the top and back copies it downwards: the single byte 0xFF becomes
    // -1, not 255.
    const int unused = 64 - 8 * size;
    return qint64(bytes.number(size) << unused) >> unused;
}

Value readValue(Bytes &bytes, quint64 type) {
    constexpr int sizes[] = {0, 1, 2, 3, 4, 6, 8};
    // Must come before signedNumber(), where a size of 0 would mean a shift by all 64 bits.
    if (type == 0) return {};
    if (type <= 6) return signedNumber(bytes, sizes[type]);
    if (type == 7) return std::bit_cast<double>(bytes.number(8));
    if (type <= 9) return qint64(type - 8);
    // From 12 on the type holds the length too: 16 is a blob and 17 a text, both of 2 bytes.
    const QByteArrayView content = bytes.take((type - 12) / 2);
    return type % 2 ? Value(QString::fromUtf8(content)) : Value(content.toByteArray());
}

/// A record begins with the size of its head and the types in it; the values follow. Nothing unless all
/// of it fits together.
std::optional<std::vector<Value>> readRecord(QByteArrayView record) {
    const quint64 headSize = Bytes(record).varint();
    if (headSize > quint64(record.size())) return {};
    Bytes head(record.first(qsizetype(headSize))), content(record.sliced(qsizetype(headSize)));
    // Passes over the size itself. The empty result of a failed payload() is turned down here.
    head.varint();
    std::vector<Value> values;
    while (head.good() && content.good() && !head.atEnd()) {
        const quint64 type = head.varint();
        if (type == 10 || type == 11) return {};
        values.push_back(readValue(content, type));
    }
    // Leftover content rejects the record as well, since types and values then don't belong
    // together.
    if (!head.good() || !content.good() || !content.atEnd()) return {};
    return values;
}
}  // namespace

PageReader::PageReader(sqlite3 *db) {
    // Goes below SQLite's page cache, so changes that are still in a write-ahead log are not seen.
    sqlite3_file_control(db, "main", SQLITE_FCNTL_FILE_POINTER, &m_file);
    const QByteArray content = read(16, 5);
    Bytes head(content);
    m_pageSize = int(head.number(2));
    if (m_pageSize == 1) m_pageSize = 65536;
    head.take(2);
    m_usableSize = m_pageSize - int(head.number(1));
    // A failed read gives a size of 0, by which the file size would be divided below.
    if (m_pageSize < 512 || !std::has_single_bit(quint32(m_pageSize))) m_pageSize = m_usableSize = 4096;

    sqlite3_int64 size = 0;
    m_file->pMethods->xFileSize(m_file, &size);
    m_seen.resize(size_t(size / m_pageSize) + 1);
}

bool PageReader::readTable(quint32 firstPage, const Leaf &leaf, int depth) {
    const bool isNew = firstPage > 0 && firstPage < m_seen.size() && !m_seen[firstPage] && depth < deepest;
    const Page page = isNew ? this->page(firstPage) : Page();
    if (page.type == Page::Unreadable || page.isIndex()) return false;
    m_seen[firstPage] = true;
    if (!page.isInner()) {
        const std::vector<Row> found = rows(page);
        leaf(found);
        // The readable rows have been handed over by now; false tells that some are missing.
        return page.cellCount == int(found.size());
    }
    bool isWhole = page.cellCount == int(page.cells.size());
    // &= doesn't stop at a false, so the children after a damaged one are still read.
    for (const quint32 child : page.children()) isWhole &= readTable(child, leaf, depth + 1);
    return isWhole;
}

void PageReader::readStrayLeaves(const std::function<bool(const std::vector<Row> &)> &take) {
    for (quint32 number = 1; number < m_seen.size(); ++number) {
        const Page page = m_seen[number] ? Page() : this->page(number);
        // Where take declines, the page stays unmarked, and a later call offers it again.
        if (page.type == Page::Leaf) m_seen[number] = take(rows(page));
    }
}

qint64 PageReader::count(quint32 firstPage, int depth) const {
    const Page page = firstPage > 0 && depth < deepest ? this->page(firstPage) : Page();
    if (page.type == Page::Unreadable) return -1;
    qint64 count = page.type == Page::Inner ? 0 : page.cellCount;  // inner pages of an index hold entries too
    for (const quint32 child : page.children()) {
        const qint64 below = this->count(child, depth + 1);
        if (below < 0) return -1;
        count += below;
    }
    return count;
}

// Stops at the first trouble, but the entries before it have been handed over already. An inner
// page's entries come before those of its children, so they don't arrive in the order of the
// index.
bool PageReader::readIndex(quint32 firstPage, const Entry &entry, int depth) const {
    const Page page = firstPage > 0 && depth < deepest ? this->page(firstPage) : Page();
    if (!page.isIndex() || page.cellCount > int(page.cells.size())) return false;
    for (const int cell : page.cells) {
        Bytes bytes(QByteArrayView(page.content).sliced(cell));
        if (page.isInner()) bytes.take(4);
        const quint64 size = bytes.varint();
        // With 4096 usable bytes, an index cell keeps at most 4084 * 64 / 255 - 23 = 1002 bytes on
        // its page.
        const auto values =
            readRecord(payload(bytes.rest(), size, quint64(m_usableSize - 12) * 64 / 255 - 23));
        if (!values) return false;
        entry(*values);
    }
    const std::vector<quint32> children = page.children();
    return std::all_of(children.begin(), children.end(),
                       [&](quint32 child) { return readIndex(child, entry, depth + 1); });
}

std::vector<quint32> PageReader::Page::children() const {
    std::vector<quint32> children;
    if (!isInner()) return children;
    for (const int cell : cells)
        children.push_back(quint32(Bytes(QByteArrayView(content).sliced(cell)).number(4)));
    // The last child stands in the page's head, so n cells make n + 1 children.
    children.push_back(lastChild);
    return children;
}

QByteArray PageReader::read(qint64 offset, int size) const {
    QByteArray content(size, 0);
    const int result = m_file->pMethods->xRead(m_file, content.data(), size, offset);
    // A read that reaches past the end of the file fails too, rather than giving zeros.
    return result == SQLITE_OK ? content : QByteArray();
}

PageReader::Page PageReader::page(quint32 number) const {
    Page page;
    page.content = read(qint64(number - 1) * m_pageSize, m_pageSize);
    Bytes head(page.content);
    if (number == 1) head.take(100);  // the head of the file
    const auto type = Page::Type(head.number(1));
    const bool isInner = type == Page::Inner || type == Page::IndexInner;
    if (!isInner && type != Page::Leaf && type != Page::IndexLeaf) return {};
    head.take(2);
    page.cellCount = int(head.number(2));
    head.take(3);
    if (isInner) page.lastChild = quint32(head.number(4));
    for (int i = 0; i < page.cellCount && head.good(); ++i) {
        const auto cell = int(head.number(2));
        // Keeps sliced(cell) within the page. cellCount stays as stored, so callers can tell that
        // cells are missing.
        if (cell < m_pageSize) page.cells.push_back(cell);
    }
    page.type = head.good() ? type : Page::Unreadable;
    return page;
}

std::vector<PageReader::Row> PageReader::rows(const Page &leaf) const {
    std::vector<Row> rows;
    for (const int cell : leaf.cells) {
        const QByteArrayView stored = QByteArrayView(leaf.content).sliced(cell);
        Bytes bytes(stored);
        const quint64 size = bytes.varint();
        const auto id = qint64(bytes.varint());
        // A damaged cell costs its own row; the others on the leaf are still read.
        if (!bytes.good()) continue;
        if (auto values = readRecord(payload(bytes.rest(), size, quint64(m_usableSize) - 35)))
            rows.push_back({id, std::move(*values)});
    }
    return rows;
}

/// What doesn't fit on the leaf goes on in a chain of other pages.
QByteArray PageReader::payload(QByteArrayView cell, quint64 size, quint64 most) const {
    const quint64 least = quint64(m_usableSize - 12) * 32 / 255 - 23;
    const quint64 perPage = quint64(m_usableSize) - 4;
    if (size > m_seen.size() * quint64(m_pageSize)) return {};
    quint64 here = size;
    if (size > most) {
        // Fills the chained pages completely where it can. With 4096 usable bytes, least is 489
        // and perPage 4092: of 5000 bytes on a table leaf, 489 + 4511 % 4092 = 908 stay here and
        // 4092 fill one page. Of 4500, this gives 4500, more than the 4061 allowed, so 489 stay.
        here = least + (size - least) % perPage;
        if (here > most) here = least;
    }
    Bytes bytes(cell);
    QByteArray payload = bytes.take(here).toByteArray();
    quint64 next = here < size ? bytes.number(4) : 0;
    while (bytes.good() && quint64(payload.size()) < size) {
        // A chain that ends too early gives no content and fails below. One that runs in circles
        // ends as well, because each round adds bytes until size is reached.
        const QByteArray content = next ? read(qint64(next - 1) * m_pageSize, m_pageSize) : QByteArray();
        Bytes more(content);
        next = more.number(4);
        payload += more.take(std::min(perPage, size - quint64(payload.size())));
        if (!more.good()) return {};
    }
    return bytes.good() ? payload : QByteArray();
}
