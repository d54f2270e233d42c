#pragma once

#include "platform/database/recordset.h"
#include "platform/system/error.h"

#include <functional>
#include <optional>
#include <QObject>

/// The rows behind a grid and its fields, with the current one of them. What save() stores is compared
/// with the row as it was when it was shown: RecordChanged or RecordDeleted tell that somebody else was
/// faster. The edit stays open then, and a second save() stores it over the other one.
class DataSource : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    void open(Recordset rows);  // shows the first row
    void close();
    void refresh(qint64 position = 0);  // reads the rows again; where there are fewer, shows the last one
    void reload();  // the same, and stays on the current record wherever it stands now, or else at its place

    Recordset &rows() { return m_rows; }
    const Recordset &rows() const { return m_rows; }
    bool hasRow() const { return position() >= 0; }
    qint64 count() const { return m_rows.count(); }
    qint64 position() const { return m_rows.position(); }  // -1 without a current row
    bool isNew() const { return m_rows.editMode() == Recordset::Adding; }
    bool isRowGone() const { return m_isRowGone; }  // somebody else has deleted the current one
    bool showsRow() const { return m_rows.editMode() != Recordset::NoEdit; }  // it can be read, or is new

    /// Asked before the operator leaves the current row; False stays there.
    std::function<bool()> mayLeaveRow;

    /// Each answers whether that row is now the current one.
    bool moveFirst() { return moveTo(qint64(0)); }
    bool moveLast() { return moveTo(count() - 1); }
    bool moveNext() { return moveTo(std::min(position() + 1, count() - 1)); }
    bool movePrevious() { return moveTo(std::max(position() - 1, qint64(0))); }
    bool moveTo(qint64 position);
    bool moveTo(const Recordset::Bookmark &bookmark);  // InvalidBookmark when it is gone

    void add();  // begins a new row
    /// Stores the row's edit, and ends the transaction around it. A failure leaves the edit open.
    void save(Transaction *transaction = nullptr);
    void cancel();  // drops it and shows what is stored
    void remove();  // and shows the next row, or the last one

    /// Why rows are missing or blank, until they are read anew. The first failure is logged.
    const std::optional<Error> &failure() const { return m_failure; }
    void noteFailure(const Error &error, const QString &source);

signals:
    void failed();
    void rowsChanged();  // other rows, or other values in them
    void rowShown();     // the current row is another one or has other values

private:
    void requery(qint64 position);
    void tell();
    void showRow();

    Recordset m_rows;
    std::optional<Error> m_failure;
    bool m_isRowGone = false;
};
