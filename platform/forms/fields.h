#pragma once

#include "platform/database/recordset.h"

#include <functional>
#include <QObject>
#include <QPointer>
#include <vector>

class DataSource;
class QAbstractButton;
class QLabel;
class QWidget;

/// The controls that a layout has put on one page. It gives them the manners that all forms share
/// (Enter moves on, a check can hold the operator in a field, a label follows its control), knows
/// whether the operator has changed any of them, and carries values between them and a row.
class Fields : public QObject {
    Q_OBJECT
public:
    explicit Fields(QWidget *page);

    bool changed() const { return m_changed; }
    void setChanged(bool changed) { m_changed = changed; }
    bool isEdited(const QWidget *control) const;  // by the operator, since the row is shown
    QStringList changedFields() const;            // of the row, which store() would put into its edit

    void show(Recordset &rows);       // the current row, or empty fields without one; clears changed()
    void store(Recordset &rows);      // puts what was edited or differs from the row shown into its edit
    void follow(DataSource &source);  // shows each row that becomes the current one
    void lock(bool locked);           // the controls that show a field of the row
    void bind(QWidget *control, const QString &column);  // to another field of the row; empty: to none

    void setOrder(const QStringList &names);  // of the focus, where it is not the order of the layout
    void letEnterPressOK() { m_enterMovesOn = false; }  // in place of moving on

    struct Control {
        QWidget *widget = nullptr;
        QLabel *label = nullptr;
        QString column = {};
        bool keepsEmpty = false;  // an empty text is stored as such, not as Null
        std::function<bool()> mayLeave = {};
    };
    void add(const Control &control);
    /// An error that the press ends with is shown and logged, from "form/button_Click".
    void add(QAbstractButton *button, std::function<void()> pressed, bool skipsChecks);

signals:
    void edited(QWidget *control);  // by the operator

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct Entry : Control {
        Value shown = {};
        bool edited = false;  // by the operator, even if it holds the value shown again
    };
    Entry *find(const QObject *widget);
    bool isChanged(const Entry &entry) const;
    bool mayGo(const Control &from, const QWidget *to);
    bool holdFocus(const Control &control, bool clicked);

    std::vector<Entry> m_entries;
    QPointer<QWidget> m_refused;  // was clicked while a check held the operator elsewhere
    bool m_changed = false;
    bool m_showsNewRow = false;  // which takes all that its fields show
    bool m_enterMovesOn = true;
    bool m_checking = false;
};

QLabel *labelOf(const QWidget *control);

/// Whether what the operator has typed is a value that the control takes. If not, he is told and led back.
/// Leaving a field and pressing a button ask by themselves; whatever else stores entries asks first.
bool confirmEntry(QWidget *control);
bool confirmEntries(QWidget *page);

/// Leads the operator back to a control that was refused, with its text selected.
void returnTo(QWidget *control);
