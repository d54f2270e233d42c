#include "datasource.h"

#include "steps.h"

void DataSource::open(Recordset rows) {
    m_rows = std::move(rows);
    tell();
}

void DataSource::close() {
    open({});
}

void DataSource::refresh(qint64 position) {
    if (m_rows.isOpen()) m_rows.requery();
    if (m_rows.count() > 0) m_rows.moveTo(std::clamp<qint64>(position, 0, m_rows.count() - 1));
    tell();
}

bool DataSource::moveTo(qint64 position) {
    const bool isNew = m_rows.editMode() == Recordset::Adding;
    if (position == this->position() && !isNew) return position >= 0;
    if (position < 0 || position >= count() || (mayLeaveRow && !mayLeaveRow())) return false;
    m_rows.moveTo(position);
    showRow();
    return true;
}

bool DataSource::moveTo(const Recordset::Bookmark &bookmark) {
    if (hasRow() && m_rows.bookmark() == bookmark) return true;
    if (mayLeaveRow && !mayLeaveRow()) return false;
    m_rows.moveTo(bookmark);
    showRow();
    return true;
}

void DataSource::add() {
    m_rows.add();
    emit rowShown();
}

void DataSource::save(Transaction *transaction) {
    const bool isNew = m_rows.editMode() == Recordset::Adding;
    if (transaction)
        m_rows.update(*transaction);
    else if (m_rows.editMode() != Recordset::NoEdit)
        m_rows.update();
    if (isNew) m_rows.moveToLastModified();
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

void DataSource::tell() {
    emit rowsChanged();
    showRow();
}

void DataSource::showRow() {
    if (hasRow()) ignoreErrors([this] { m_rows.edit(); });  // fails for a row that somebody has deleted
    emit rowShown();
}
