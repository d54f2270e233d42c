/*
 * Shows the rows of a data source as a table and keeps the highlighted row and the source's
 * current row in step. A move by mouse or keyboard goes to the source first, through moveSource(),
 * and the view follows if the source agrees; a move made elsewhere arrives by rowShown and ends in
 * showCurrentRow(). m_moving keeps the second path quiet while the first one runs. Model holds no
 * values, just the row count and the columns with their field numbers, which update() refreshes.
 * Failed reads leave blank cells and are told later, because they come up while Qt paints.
 */
#include "grid.h"

#include "controls.h"
#include "datasource.h"
#include "operation.h"
#include "steps.h"

#include <QAbstractTableModel>
#include <QApplication>
#include <QHeaderView>
#include <QLocale>
#include <QMouseEvent>
#include <QScopedValueRollback>

class Grid::Model : public QAbstractTableModel {
public:
    Model(DataSource &source, std::vector<GridColumn> columns, QObject *parent)
        : QAbstractTableModel(parent),
          m_source(source),
          m_showsAll(columns.empty()),
          m_columns(std::move(columns)) {}

    const std::vector<GridColumn> &columns() const { return m_columns; }

    void listNewRow() { m_listsNewRow = true; }
    // The blank row counts just while a record is being added, so it disappears with the first
    // update() after that.
    bool hasNewRow() const { return m_listsNewRow && m_source.rows().editMode() == Recordset::Adding; }

    // The blank row stands behind the source's own rows: with 5 of them it has index 5 and m_rows
    // is 6. This holds once update() has counted it.
    int currentRow() const { return hasNewRow() ? m_rows - 1 : int(m_source.position()); }

    /// Takes over how many rows there are now; True: also which columns.
    bool update() {
        const int rows = int(m_source.count()) + hasNewRow();
        const bool newColumns = findFields();
        if (newColumns) {
            beginResetModel();
            m_rows = rows;
            endResetModel();
        } else if (rows > m_rows) {
            // Rows are added or taken at the end, wherever the change took place: going from 5 to
            // 7 inserts 5 and 6. The view thus keeps its selection and current cell, which a reset
            // clears, and dataChanged below has the cells read again.
            beginInsertRows({}, m_rows, rows - 1);
            m_rows = rows;
            endInsertRows();
        } else if (rows < m_rows) {
            beginRemoveRows({}, rows, m_rows - 1);
            m_rows = rows;
            endRemoveRows();
        }
        if (rows > 0) emit dataChanged(index(0, 0), index(rows - 1, columnCount() - 1));
        return newColumns;
    }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : m_rows; }
    int columnCount(const QModelIndex &parent = {}) const override {
        return parent.isValid() ? 0 : int(m_columns.size());
    }

    QVariant data(const QModelIndex &index, int role) const override {
        if (!index.isValid() || (role != Qt::DisplayRole && role != Qt::TextAlignmentRole)) return {};
        // The source has no row at this index yet, so nothing may be read for it.
        if (hasNewRow() && index.row() == m_rows - 1) return {};
        const Value value = valueAt(index);
        const auto &format = m_columns[index.column()].format;
        const QString text = format ? format(value) : shownText(value);
        if (role == Qt::DisplayRole) return text;

        const int type = value.variant().typeId();
        bool isNumber = type == QMetaType::LongLong || type == QMetaType::Double;
        if (isNumber) text.toDouble(&isNumber);  // it may stand for a word
        return int((isNumber ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
        if (orientation != Qt::Horizontal) return {};
        if (role == Qt::DisplayRole) return m_columns[section].title;
        if (role == Qt::TextAlignmentRole) return int(Qt::AlignLeft | Qt::AlignVCenter);
        return {};
    }

private:
    Value valueAt(const QModelIndex &index) const {
        const int field = m_fields[index.column()];
        // Qt asks for cells while it paints, and an exception must not pass through its event
        // handling. The cell stays blank and the source keeps the error for tellFailure().
        try {
            return field < 0 ? Value() : m_source.rows().valueAt(index.row(), field);
        } catch (const Error &error) {
            m_source.noteFailure(error, "Grid/valueAt");
            return {};
        }
    }

    /// Finds the columns' fields in the rows; True when a grid of all fields got others.
    bool findFields() {
        const Recordset &rows = m_source.rows();
        bool newColumns = false;
        if (m_showsAll && rows.isOpen()) {
            std::vector<GridColumn> all;
            for (int i = 0; i < rows.fieldCount(); ++i) all.push_back({rows.fieldName(i), rows.fieldName(i)});
            // Names and their order decide. If the same fields come back, the columns stay as they
            // are, and so do the widths that the operator has given them.
            newColumns = !std::equal(all.begin(), all.end(), m_columns.begin(), m_columns.end(),
                                     [](const auto &a, const auto &b) { return a.field == b.field; });
            if (newColumns) m_columns = std::move(all);
        }
        // Looked up at each update, since a field may have another number after the rows were
        // reopened. There is one entry per column; -1, while the rows are closed, makes valueAt()
        // return an empty value.
        m_fields.clear();
        for (const GridColumn &column : m_columns)
            m_fields.push_back(rows.isOpen() ? rows.fieldIndex(column.field) : -1);
        return newColumns;
    }

    DataSource &m_source;
    const bool m_showsAll;
    std::vector<GridColumn> m_columns;
    std::vector<int> m_fields;
    int m_rows = 0;
    bool m_listsNewRow = false;
};

Grid::Grid(const QString &name, DataSource &source, std::vector<GridColumn> columns, QWidget *parent)
    : QTableView(parent), m_source(source), m_model(new Model(source, std::move(columns), this)) {
    setObjectName(name);
    setModel(m_model);
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setEditTriggers(NoEditTriggers);
    setAlternatingRowColors(true);
    setWordWrap(false);
    setTabKeyNavigation(false);
    setContextMenuPolicy(Qt::CustomContextMenu);
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    horizontalHeader()->setSectionsClickable(false);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setStretchLastSection(true);
    // Sections that aren't clickable report no clicks, so eventFilter() recognises them from the
    // raw press and release, with the right button too.
    horizontalHeader()->viewport()->installEventFilter(this);

    connect(&source, &DataSource::rowsChanged, this, &Grid::showRows);
    connect(&source, &DataSource::rowShown, this, &Grid::showCurrentRow);
    connect(&source, &DataSource::failed, this, &Grid::tellFailure,
            Qt::QueuedConnection);  // not while painting
    // The source may have its rows already, and the signals tell just of later changes.
    m_model->update();
    sizeColumns();
    showCurrentRow();
}

const std::vector<GridColumn> &Grid::columns() const {
    return m_model->columns();
}

void Grid::listNewRow() {
    m_model->listNewRow();
    // Runs after the constructor's connection to showCurrentRow(), which still works with the old
    // row count. So the count is taken first here, and the row is shown once more, now the blank
    // one if a record is being added.
    connect(&m_source, &DataSource::rowShown, this, [this] {
        m_model->update();
        showCurrentRow();
    });
}

void Grid::showOrder(const QString &field, Qt::SortOrder order) {
    const auto column = std::find_if(columns().begin(), columns().end(), [&](const GridColumn &column) {
        return column.field.compare(field, Qt::CaseInsensitive) == 0;
    });
    QHeaderView &header = *horizontalHeader();
    // Comes before the width is measured, because the size hint has room for the arrow only while
    // the indicator is shown. For a field without a column the arrow is taken away.
    header.setSortIndicatorShown(column != columns().end());
    if (column == columns().end()) return;
    const int section = int(column - columns().begin());
    header.setSortIndicator(section, order);
    setColumnWidth(section,
                   std::max(columnWidth(section), header.sectionSizeHint(section)));  // with the arrow
}

void Grid::showRows() {
    if (m_model->update()) sizeColumns();
}

void Grid::sizeColumns() {
    for (int i = 0; i < int(columns().size()); ++i) {
        const int characters = columns()[i].width;
        const int title = horizontalHeader()->sectionSizeHint(i);
        // With digits 7 pixels wide, a width of 20 characters gives 150 pixels, unless the title
        // needs more. A width of 0 gives 10, so the title decides.
        setColumnWidth(i, std::max(title, fontMetrics().horizontalAdvance('0') * characters + 10));
    }
}

void Grid::showCurrentRow() {
    // The view is about to set its current cell itself, after moveSource() returns.
    if (m_moving) return;
    const int row = m_model->currentRow();
    const QModelIndex index = m_model->index(row, std::max(0, currentIndex().column()));
    // A current row that is selected already is left alone, since setting it again could drop the
    // other rows of an extended selection.
    if (currentIndex().row() != row || !selectionModel()->isSelected(index)) setCurrentIndex(index);
    scrollTo(index);
}

/// Once, and not before the operator looks at the rows.
void Grid::tellFailure() {
    whenIdle(this, [this] {
        const std::optional<Error> failure = m_source.failure();  // a copy: a repair reads the rows again
        // The order of the tests matters: while the grid is hidden, m_toldFailure isn't touched,
        // so the failure can still be told when the grid appears. After that, the same text isn't
        // told twice in a row.
        if (!isVisible() || !failure || std::exchange(m_toldFailure, failure->text()) == failure->text())
            return;
        showError(*failure);
    });
}

bool Grid::event(QEvent *event) {
    // A failure that came while the grid was hidden was not told then. Queued, so that the grid is
    // on the screen first.
    if (event->type() == QEvent::Show && m_source.failure())
        QMetaObject::invokeMethod(this, &Grid::tellFailure, Qt::QueuedConnection);
    const bool isMenuKey = event->type() == QEvent::ContextMenu &&
                           static_cast<QContextMenuEvent *>(event)->reason() == QContextMenuEvent::Keyboard;
    if (isMenuKey && currentIndex().isValid())
        emit headerClicked(columns()[currentIndex().column()].field, Qt::RightButton);
    return QTableView::event(event);
}

void Grid::mousePressEvent(QMouseEvent *event) {
    const QModelIndex index = indexAt(event->pos());
    // If the source refuses to move, the press is dropped and the view keeps its row. A press
    // beside the rows moves nothing and is passed on.
    if (!index.isValid() || moveSource(index)) QTableView::mousePressEvent(event);
}

void Grid::mouseMoveEvent(QMouseEvent *event) {
    const QModelIndex index = indexAt(event->pos());
    // Dragging with a button held moves the source along from row to row; outside the rows such a
    // move is dropped. Without a button the source stays where it is.
    if (!event->buttons() || (index.isValid() && moveSource(index))) QTableView::mouseMoveEvent(event);
}

/// Where one row is highlighted, it is the source's current one.
QItemSelectionModel::SelectionFlags Grid::selectionCommand(const QModelIndex &index,
                                                           const QEvent *event) const {
    if (selectionMode() != SingleSelection) return QTableView::selectionCommand(index, event);
    // The view may ask for a row that the source hasn't moved to. NoUpdate then leaves the
    // highlight where it is.
    if (index.row() != m_model->currentRow()) return QItemSelectionModel::NoUpdate;
    return QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows;
}

QModelIndex Grid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) {
    const QModelIndex index = QTableView::moveCursor(action, modifiers);
    // Qt makes the returned cell the current one, so a refused move returns the present cell.
    return !index.isValid() || moveSource(index) ? index : currentIndex();
}

/// The view itself then selects the row, or adds it to those that are selected.
bool Grid::moveSource(const QModelIndex &index) {
    const Operation operation;  // the rows keep their positions, should the operator be asked to save
    // Silences showCurrentRow() for the rowShown that the move may cause. The old value comes back
    // even if moveTo() throws.
    const QScopedValueRollback moving(m_moving, true);
    return m_source.moveTo(qint64(index.row()));
}

bool Grid::eventFilter(QObject *watched, QEvent *event) {
    if (watched == horizontalHeader()->viewport() && event->type() == QEvent::MouseButtonPress)
        m_headerPress = static_cast<QMouseEvent *>(event)->pos();
    if (watched == horizontalHeader()->viewport() && event->type() == QEvent::MouseButtonRelease) {
        const auto *mouse = static_cast<QMouseEvent *>(event);
        // Tells a click from dragging a column's edge. If the drag distance is 10, a release 3
        // pixels right and 1 down of the press (3 + 1 = 4) is a click, one 12 pixels away isn't.
        const bool isClick =
            (mouse->pos() - m_headerPress).manhattanLength() < QApplication::startDragDistance();
        const int column = horizontalHeader()->logicalIndexAt(mouse->pos());
        if (isClick && column >= 0) emit headerClicked(columns()[column].field, mouse->button());
    }
    return QTableView::eventFilter(watched, event);
}

QString shownText(const Value &value) {
    if (std::holds_alternative<bool>(value.data()))
        return value.toBool() ? QStringLiteral("Yes") : QStringLiteral("No");
    // A moment may have a date, a time or both. The invalid part is left out together with the
    // space, so a mere date shows no midnight.
    const auto *moment = std::get_if<Moment>(&value.data());
    if (!moment) return value.toString();
    QStringList parts;
    if (moment->date.isValid()) parts << QLocale().toString(moment->date, dateFormat());
    if (moment->time.isValid()) parts << QLocale().toString(moment->time, timeFormat());
    return parts.join(' ');
}
