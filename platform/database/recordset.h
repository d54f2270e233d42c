#pragma once

#include "database.h"
#include "fieldtype.h"

/// One field of a recordset's current row. Assigning to it begins an edit where none is open.
class Field : public Value {
public:
    Field &operator=(const Value &value);
    Field &operator=(const Field &other) { return *this = static_cast<const Value &>(other); }

private:
    friend class Recordset;
    Field(const Value &value, Recordset &recordset, int index)
        : Value(value), m_recordset(recordset), m_index(index) {}
    Recordset &m_recordset;
    int m_index;
};

/// The records of a Query, editable and scrollable. It knows which rows belong to it and in which
/// order from the moment it is opened, and reads each row afresh when it is looked at, so that a
/// million rows cost little. Added rows stand last until requery(). An edit is held in memory until
/// update(): it locks nothing, and a row that another program changed or deleted meanwhile gives
/// RecordChanged or RecordDeleted; a record whose key was changed elsewhere counts as deleted.
/// A failed update() keeps the edit open, and whatever would drop it gives EditPending: cancel() first.
class Recordset {
public:
    using Bookmark = QByteArray;  // of a record; it holds after requery(), and in another order too

    Recordset();  // closed
    Recordset(const Database &db, const Query &query, const std::vector<Value> &args);
    Recordset(const Database &db, const QString &sql, const std::vector<Value> &args)
        : Recordset(db, Query::of(sql), args) {}
    Recordset(Recordset &&) noexcept;
    Recordset &operator=(Recordset &&) noexcept;
    ~Recordset();

    bool isOpen() const;
    qint64 count() const;
    bool bof() const;
    bool eof() const;         // also for an empty result
    qint64 position() const;  // from 0; -1 without a current row
    void moveFirst();
    void moveLast();
    void moveNext();
    void movePrevious();
    void moveTo(qint64 position);
    Bookmark bookmark() const { return bookmarkAt(position()); }
    Bookmark bookmarkAt(qint64 position) const;
    void moveTo(const Bookmark &bookmark);  // InvalidBookmark when the row is not there any more
    qint64 positionOf(const Bookmark &bookmark, qint64 guess = -1) const;  // -1 then
    void moveToLastModified();  // the row that the last update() wrote

    /// Finds a row by an SQL condition, from the first row or after the current one. Without a
    /// match the current row stays and the answer is False.
    template <class... Args>
    bool findFirst(const QString &condition, const Args &...args) {
        return find(condition, {Value(args)...}, 0);
    }
    template <class... Args>
    bool findNext(const QString &condition, const Args &...args) {
        return find(condition, {Value(args)...}, position() + 1);
    }
    bool find(const QString &condition, const std::vector<Value> &args, qint64 from);
    /// The same without moving there; -1: no row from that position on meets the condition.
    qint64 search(const QString &condition, const std::vector<Value> &args, qint64 from) const;

    int fieldCount() const;
    QString fieldName(int index) const;
    int fieldIndex(const QString &name) const;  // "Name" or "Table.Name"; -1 when there is none
    FieldType fieldType(int index) const;
    Field operator[](const char *name);
    Field operator[](const QString &name);
    Field operator[](int index);
    Value value(int index) const;                     // of the current row, or of the edit that is open
    Value valueAt(qint64 position, int index) const;  // of any row, for a grid; moves nothing
    void setValue(int index, const Value &value);

    enum EditMode { NoEdit, Editing, Adding };
    EditMode editMode() const;
    void add();
    void edit();
    /// Begins the edit anew, on the row as it is now. Names the fields that others have changed since it
    /// began.
    QStringList editAgain();
    void cancel();
    void update();
    /// Ends the transaction around it too. Where that fails, the edit stays open as well.
    void update(Transaction &transaction);
    /// Afterwards the next row is the current one. A record that is gone already only loses its row.
    void remove();
    void requery();  // runs the SELECT again; the first row becomes the current one

private:
    struct State;
    State &state() const;
    std::unique_ptr<State> m_state;
};

template <class... Args>
Recordset Database::edit(const QString &sql, const Args &...args) const {
    return Recordset(*this, sql, {Value(args)...});
}

template <class... Args>
Recordset Database::edit(const Query &query, const Args &...args) const {
    return Recordset(*this, query, {Value(args)...});
}
