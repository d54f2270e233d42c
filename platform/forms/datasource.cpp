/*
 * Keeps one row of a recordset current and opens an edit on it whenever it is shown, so that
 * save() has the shown values to compare with. Calls that read, store or remove rows end in
 * tell(), which emits rowsChanged and then goes through showRow() to rowShown; moves end in
 * showRow() alone. moveTo() asks mayLeaveRow before it drops the open edit.
 */
#include "datasource.h"

#include "steps.h"
#include "waits.h"

void DataSource::open(Recordset rows) {
    m_rows = std::move(rows);
    m_failure.reset();
    tell();
}

void DataSource::close() {
    open({});
}

void DataSource::refresh(qint64 position) {
    requery(position);
    tell();
}

void DataSource::reload() {
    if (!hasRow()) return refresh();
    // Taken first, as requery() replaces the rows; if the record is gone, the clamped old place
    // stays current.
    const Recordset::Bookmark record = m_rows.bookmark();
    requery(position());
    if (const qint64 found = m_rows.positionOf(record); found >= 0) m_rows.moveTo(found);
    tell();
}

void DataSource::requery(qint64 position) {
    const BusyPointer busy;  // a million sorted rows take seconds
    m_rows.cancel();
    if (!m_rows.isOpen()) return;
    m_rows.requery();
    m_failure.reset();
    // With 5 rows left, an old position of 7 becomes 4, and -1 becomes 0.
    if (m_rows.count() > 0) m_rows.moveTo(std::clamp<qint64>(position, 0, m_rows.count() - 1));
}

bool DataSource::moveTo(qint64 position) {
    // moveLast() without rows asks for -1, which equals position() and so answers false.
    if (position == this->position() && !isNew()) return position >= 0;
    if (position < 0 || position >= count()) return false;

    // The question may end with the rows read again.
    const Recordset::Bookmark record = m_rows.bookmarkAt(position);
    if (mayLeaveRow && !mayLeaveRow()) return false;
    if (count() == 0) return false;
    const qint64 found = m_rows.positionOf(record, position);
    m_rows.cancel();
    m_rows.moveTo(found >= 0 ? found : std::min(position, count() - 1));
    showRow();
    return true;
}

bool DataSource::moveTo(const Recordset::Bookmark &bookmark) {
    if (hasRow() && m_rows.positionOf(bookmark) == position()) return true;
    if (mayLeaveRow && !mayLeaveRow()) return false;
    m_rows.cancel();
    m_rows.moveTo(bookmark);
    showRow();
    return true;
}

void DataSource::add() {
    m_rows.cancel();
    m_rows.add();
    m_isRowGone = false;
    emit rowShown();
}

void DataSource::save(Transaction *transaction) {
    const bool wasNew = isNew();
    if (transaction)
        m_rows.update(*transaction);
    else if (m_rows.editMode() != Recordset::NoEdit)
        m_rows.update();
    if (wasNew) m_rows.moveToLastModified();
    tell();
}

void DataSource::cancel() {
    m_rows.cancel();
    showRow();
}

void DataSource::remove() {
    m_rows.remove();
    if (m_rows.eof() && m_rows.count() > 0) m_rows.moveLast();
    tell();
}

void DataSource::noteFailure(const Error &error, const QString &source) {
    // The newest failure is kept, but only the first since the last reset is logged and signalled.
    if (std::exchange(m_failure, error)) return;
    logErrors(source, [&] { throw error; });
    emit failed();
}

void DataSource::tell() {
    emit rowsChanged();
    showRow();
}

void DataSource::showRow() {
    m_isRowGone = false;
    try {
        if (hasRow()) m_rows.edit();
    } catch (const Error &error) {
        // A deleted row is told by isRowGone(), not as a failure; rowShown follows either way.
        m_isRowGone = error.number() == ErrorNumber::RecordDeleted;
        if (!m_isRowGone && error.number() != ErrorNumber::EditPending)
            noteFailure(error, "DataSource/showRow");
    }
    emit rowShown();
}
