/*
 * Keeps a position in a list of rows and reads them on demand, through a small cache that is soon
 * dropped. An edit copies the current row into memory, changes it there and writes it back
 * together with the row as it was at the start. The move methods end in moveTo(), which refuses to
 * leave an edit with changed fields. Position, cache and edit share one state, which is missing
 * while the recordset is closed.
 */
#include "recordset.h"

#include "keyedrows.h"

#include <algorithm>
#include <QElapsedTimer>

// The recordset comes first because it may refuse the value, and this copy then keeps the old one.
// Afterwards it holds the value as given, whereas the edit holds it converted to the field's type.
Field &Field::operator=(const Value &value) {
    m_recordset.setValue(m_index, value);
    Value::operator=(value);
    return *this;
}

struct Recordset::State {
    /// A row as it was a moment ago at most.
    const std::optional<Record> &row(qint64 position);
    const Record &current();
    void endUnchangedEdit();

    Database db;
    Query query;
    std::vector<Value> args;
    std::unique_ptr<KeyedRows> rows;
    qint64 position = 0;  // -1 before the first row, the count after the last one

    EditMode mode = NoEdit;
    Record edited, before;
    KeyedRows::Given given;
    qint64 modified = -1;  // the row that the last update wrote

    QHash<qint64, std::optional<Record>> read;
    quint64 readAtChange = 0;
    QElapsedTimer readAt;
};

// The cache is dropped as a whole: after a counted change, at 200 rows, or 200 ms after its first
// row was read, so the oldest row sets the age. The reference holds only until the next call,
// which may clear the hash or let it grow.
const std::optional<Record> &Recordset::State::row(qint64 position) {
    constexpr int most = 200, milliseconds = 200;
    if (readAtChange != Connection::changes() || read.size() >= most || readAt.hasExpired(milliseconds))
        read.clear();
    if (read.isEmpty()) {
        readAtChange = Connection::changes();
        readAt.start();
    }
    auto row = read.find(position);
    if (row == read.end()) row = read.insert(position, rows->read(position));
    return *row;
}

const Record &Recordset::State::current() {
    if (position < 0 || position >= rows->count())
        throw Error(ErrorNumber::NoCurrentRecord, "There is no current record.");
    const std::optional<Record> &record = row(position);
    if (!record) throw Error(ErrorNumber::RecordDeleted, "The record has been deleted.");
    return *record;
}

// An edit in which no field counts as changed is dropped silently; one with changes must be saved
// or cancelled first. The mode is tested too because the flags of a finished edit stay behind.
void Recordset::State::endUnchangedEdit() {
    if (mode != NoEdit && std::find(given.begin(), given.end(), true) != given.end())
        throw Error(ErrorNumber::EditPending, "The changes to this record have not been saved.");
    mode = NoEdit;
}

Recordset::Recordset() = default;
Recordset::Recordset(Recordset &&) noexcept = default;
Recordset &Recordset::operator=(Recordset &&) noexcept = default;
Recordset::~Recordset() = default;

Recordset::Recordset(const Database &db, const Query &query, const std::vector<Value> &args)
    : m_state(std::make_unique<State>()) {
    m_state->db = db;
    m_state->query = query;
    m_state->args = args;
    requery();
}

Recordset::State &Recordset::state() const {
    if (!m_state) throw Error(ErrorNumber::NoCurrentRecord, "No records are open.");
    return *m_state;
}

bool Recordset::isOpen() const {
    return m_state != nullptr;
}

void Recordset::requery() {
    State &state = this->state();
    state.endUnchangedEdit();
    // The new rows are complete before they replace the old, so a query that fails leaves the old
    // rows and position in place.
    state.rows = std::make_unique<KeyedRows>(state.db, state.query, state.args);
    state.modified = -1;
    state.read.clear();
    state.position = 0;
}

// ---- Moving ----

qint64 Recordset::count() const {
    return m_state ? m_state->rows->count() : 0;
}
bool Recordset::bof() const {
    return count() == 0 || m_state->position < 0;
}
bool Recordset::eof() const {
    return count() == 0 || m_state->position >= count();
}
qint64 Recordset::position() const {
    return bof() || eof() ? -1 : m_state->position;
}

void Recordset::moveFirst() {
    moveTo(qint64(0));
}
void Recordset::moveLast() {
    moveTo(std::max<qint64>(count() - 1, 0));
}

// From the last row this goes one further, to where eof() holds; only the next call throws. With 3
// rows, 2 leads to 3, and 3 to NoCurrentRecord.
void Recordset::moveNext() {
    if (eof()) throw Error(ErrorNumber::NoCurrentRecord, "There is no further record.");
    moveTo(state().position + 1);
}

void Recordset::movePrevious() {
    if (bof()) throw Error(ErrorNumber::NoCurrentRecord, "There is no earlier record.");
    moveTo(state().position - 1);
}

void Recordset::moveTo(qint64 position) {
    State &state = this->state();
    state.endUnchangedEdit();
    state.position = std::clamp<qint64>(position, -1, count());
    // The row moved to is read afresh instead of coming from the cache.
    state.read.remove(state.position);
}

Recordset::Bookmark Recordset::bookmarkAt(qint64 position) const {
    if (position < 0 || position >= count())
        throw Error(ErrorNumber::NoCurrentRecord, "There is no current record.");
    return state().rows->bookmark(position);
}

void Recordset::moveTo(const Bookmark &bookmark) {
    const qint64 position = positionOf(bookmark);
    if (position < 0) throw Error(ErrorNumber::InvalidBookmark, "The record is not there any more.");
    moveTo(position);
}

qint64 Recordset::positionOf(const Bookmark &bookmark, qint64 guess) const {
    return state().rows->find(bookmark, guess < 0 ? position() : guess);
}

void Recordset::moveToLastModified() {
    if (state().modified < 0) throw Error(ErrorNumber::NoCurrentRecord, "No record has been changed.");
    moveTo(state().modified);
}

bool Recordset::find(const QString &condition, const std::vector<Value> &args, qint64 from) {
    const qint64 position = search(condition, args, from);
    if (position >= 0) moveTo(position);
    return position >= 0;
}

qint64 Recordset::search(const QString &condition, const std::vector<Value> &args, qint64 from) const {
    return state().rows->find(condition, args, from);
}

// ---- Fields ----

int Recordset::fieldCount() const {
    return state().rows->columns().size();
}
QString Recordset::fieldName(int index) const {
    return QString::fromUtf8(state().rows->columns()[index].name);
}
int Recordset::fieldIndex(const QString &name) const {
    return state().rows->columns().find(name.toUtf8());
}
FieldType Recordset::fieldType(int index) const {
    return state().rows->columns()[index].type.value_or(FieldType::Memo);
}

Field Recordset::operator[](const char *name) {
    return (*this)[state().rows->columns().require(name)];
}
Field Recordset::operator[](const QString &name) {
    return (*this)[name.toUtf8().constData()];
}
Field Recordset::operator[](int index) {
    // The field refers to this recordset, so it must not outlive it.
    return Field(value(index), *this, index);
}

Value Recordset::value(int index) const {
    State &state = this->state();
    if (state.mode != NoEdit) return state.edited[size_t(index)];
    return state.current()[size_t(index)];
}

Value Recordset::valueAt(qint64 position, int index) const {
    if (position < 0 || position >= count()) return {};
    const std::optional<Record> &row = state().row(position);
    return row ? (*row)[size_t(index)] : Value();
}

void Recordset::setValue(int index, const Value &value) {
    State &state = this->state();
    const Column &column = state.rows->columns()[index];
    if (!state.rows->isWritable(index))
        throw Error(ErrorNumber::ReadOnly,
                    QStringLiteral("%1 can't be changed.").arg(QString::fromUtf8(column.name)));
    if (column.type == FieldType::Counter && state.mode != Adding)
        throw Error(ErrorNumber::ReadOnly, "The database numbers the records itself.");
    if (state.mode == NoEdit) edit();
    state.edited[size_t(index)] = converted(value, fieldType(index));
    // Setting a field back withdraws its change: from 5 to 7 it is marked, back to 5 it is not,
    // and a move may drop the edit again. A new record marks whatever was assigned, even a value
    // equal to its default.
    state.given[size_t(index)] =
        state.mode == Adding || !(state.edited[size_t(index)] == state.before[size_t(index)]);
}

// ---- Editing ----

Recordset::EditMode Recordset::editMode() const {
    return m_state ? m_state->mode : NoEdit;
}

void Recordset::add() {
    State &state = this->state();
    state.endUnchangedEdit();
    state.edited = state.rows->defaults();
    state.given.assign(state.edited.size(), false);
    state.mode = Adding;
}

void Recordset::edit() {
    State &state = this->state();
    state.endUnchangedEdit();
    // A cached row could already be out of date, and update() would then take the difference for a
    // change by others.
    state.read.remove(state.position);
    state.before = state.edited = state.current();
    state.given.assign(state.edited.size(), false);
    state.mode = Editing;
}

QStringList Recordset::editAgain() {
    State &state = this->state();
    if (state.mode == NoEdit) edit();
    state.read.remove(state.position);
    const Record now = state.rows->readAgain(state.position, state.before);
    QStringList changed;
    for (int i = 0; i < fieldCount(); ++i)
        if (!(now[size_t(i)] == state.before[size_t(i)])) changed << fieldName(i);
    // What was assigned so far is lost. Where the edit began with 5, set 7 and another program
    // wrote 6, the field is named and now holds 6.
    state.before = state.edited = now;
    state.given.assign(now.size(), false);
    return changed;
}

void Recordset::cancel() {
    if (m_state) m_state->mode = NoEdit;
}

void Recordset::update() {
    State &state = this->state();
    if (state.mode == NoEdit) throw Error(ErrorNumber::UpdateWithoutEdit, "No record is being edited.");
    if (state.mode == Adding)
        state.rows->insert(state.edited, state.given);
    else
        state.rows->update(state.position, state.edited, state.given, state.before);
    // Reached only when the write succeeded; a throw above leaves the edit open. An added row
    // stands last, so after an insert into 10 rows it is row 10, while the position stays.
    state.modified = state.mode == Adding ? count() - 1 : state.position;
    state.mode = NoEdit;
}

void Recordset::update(Transaction &transaction) {
    const EditMode mode = editMode();
    update();
    try {
        transaction.commit();
    } catch (const Error &) {
        // update() has already closed the edit, but its values and flags are still there, so
        // restoring the mode is enough to try again. An added row must leave the list first, since
        // its insertion was not committed.
        if (mode == Adding) state().rows->forgetInserted();
        state().mode = mode;
        throw;
    }
}

void Recordset::remove() {
    if (position() < 0) throw Error(ErrorNumber::NoCurrentRecord, "There is no current record.");
    State &state = this->state();
    state.rows->remove(state.position, state.mode == Editing ? &state.before : nullptr);
    state.mode = NoEdit;
    state.modified = -1;
    // Later rows move up by one, so cached positions no longer fit. The position itself stays: at
    // 1 of 3 rows it now means the former row 2.
    state.read.clear();
}
