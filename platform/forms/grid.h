#pragma once

#include "platform/database/value.h"

#include <functional>
#include <QTableView>
#include <vector>

class DataSource;

struct GridColumn {
    QString field;
    QString title;
    int width = 0;                                      // in characters; 0: as wide as the title
    std::function<QString(const Value &)> format = {};  // in place of the system's own
};

/// A read-only grid over a data source. It reads only the rows that it shows, and its current row
/// and that of the source are always the same. customContextMenuRequested() asks for a row's menu.
/// It tells the operator when the rows can't be read.
/// setSelectionMode(ExtendedSelection) lets the operator select several rows.
class Grid : public QTableView {
    Q_OBJECT
public:
    /// Without columns it shows every field, titled with the field's name.
    Grid(const QString &name, DataSource &source, std::vector<GridColumn> columns = {},
         QWidget *parent = nullptr);

    const std::vector<GridColumn> &columns() const;

    void listNewRow();  // shows a record that is being added as a blank row behind the others
    void showOrder(const QString &field, Qt::SortOrder order);  // as an arrow in the column's header

    void keyboardSearch(const QString &) override {}  // would read every row

signals:
    /// A column's header was clicked: the field to sort by. The right button asks for the menu,
    /// and so does the keyboard's menu key, for the current column.
    void headerClicked(const QString &field, Qt::MouseButton button);

protected:
    bool event(QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index,
                                                         const QEvent *event) const override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    class Model;

    void showRows();
    void showCurrentRow();
    void sizeColumns();
    void tellFailure();
    bool moveSource(const QModelIndex &index);

    DataSource &m_source;
    Model *m_model;
    bool m_moving = false;  // the operator moves within the grid
    QPoint m_headerPress;
    QString m_toldFailure;
};

/// How a grid shows a value: dates and times as the system writes them, Yes or No in words.
QString shownText(const Value &value);
