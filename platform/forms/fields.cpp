/*
 * Ties the controls of a page to the columns of a row, and checks entries when the operator goes
 * from one control to another. show() fills the bound controls and remembers what they then hold;
 * store() writes back those that isChanged() finds different. A lost focus reaches holdFocus()
 * through eventFilter(), and a pressed button asks the same mayGo() before it runs. A control must
 * be added before bind(), which passes over unknown ones.
 */
#include "fields.h"

#include "controls.h"
#include "datasource.h"
#include "messages.h"
#include "operation.h"
#include "steps.h"
#include "texts/shared/entries.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QStackedWidget>
#include <QTabWidget>
#include <QTimer>

/// Holds one value that keys and the wheel change, unlike a list, notes or a grid.
static bool isPlainField(const QWidget *widget) {
    return qobject_cast<const QLineEdit *>(widget) || qobject_cast<const QComboBox *>(widget) ||
           qobject_cast<const QAbstractSpinBox *>(widget) || qobject_cast<const QAbstractButton *>(widget);
}

/// A screen reader presses a button a moment later, when a box may have opened over the window.
static bool isBlocked(const QWidget *button) {
    const QWidget *modal = QApplication::activeModalWidget();
    // Only a box that blocks the whole application counts, and the buttons inside that box still
    // work.
    if (!modal || modal->windowModality() != Qt::ApplicationModal) return false;
    for (const QWidget *widget = button; widget; widget = widget->parentWidget())
        if (widget == modal) return false;
    return true;
}

Fields::Fields(QWidget *page) : QObject(page) {}

void Fields::add(const Control &control) {
    m_entries.push_back({control});
    control.widget->installEventFilter(this);
    whenEdited(control.widget, [this, widget = control.widget] {
        m_changed = true;
        find(widget)->edited = true;
        emit edited(widget);
    });
}

void Fields::add(QAbstractButton *button, std::function<void()> pressed, bool skipsChecks) {
    button->installEventFilter(this);
    connect(button, &QAbstractButton::clicked, this, [this, button, pressed, skipsChecks] {
        if (isBlocked(button)) return;
        const Operation operation;
        // An access key presses a button without taking the focus from the field.
        const Entry *from = find(QApplication::focusWidget());
        // skipsChecks spares the button confirmEntries() below but not this check, where mayGo()
        // looks at the button's own property of that name.
        if (from && !mayGo(*from, button)) return returnTo(from->widget);
        if (!skipsChecks && !confirmEntries(button->window())) return;
        showErrors(button->window()->objectName() + '/' + button->objectName() + "_Click", pressed);
    });
}

Fields::Entry *Fields::find(const QObject *widget) {
    for (Entry &entry : m_entries)
        if (entry.widget == widget) return &entry;
    return nullptr;
}

bool Fields::isEdited(const QWidget *control) const {
    return std::ranges::any_of(m_entries,
                               [&](const Entry &entry) { return entry.widget == control && entry.edited; });
}

void Fields::bind(QWidget *control, const QString &column) {
    if (Entry *entry = find(control)) entry->column = column;
}

void Fields::setOrder(const QStringList &names) {
    const QWidget *page = static_cast<QWidget *>(parent());
    QWidget *previous = nullptr;
    for (const QString &name : names) {
        auto *control = page->findChild<QWidget *>(name);
        if (previous && control) QWidget::setTabOrder(previous, control);
        previous = control;
    }
}

void Fields::follow(DataSource &source) {
    connect(&source, &DataSource::rowShown, this, [this, &source] { show(source.rows()); });
    // The signal tells only of later rows, so the current one is shown at once.
    show(source.rows());
}

void Fields::lock(bool locked) {
    // Controls without a column, such as a search field, stay usable while the row is locked.
    for (const Entry &entry : m_entries)
        if (!entry.column.isEmpty()) entry.widget->setEnabled(!locked);
}

void Fields::show(Recordset &rows) {
    m_showsNewRow = rows.editMode() == Recordset::Adding;
    // Another program may have deleted the row.
    const bool hasRow = m_showsNewRow || (rows.position() >= 0 && ignoreErrors([&] { rows.value(0); }));
    for (Entry &entry : m_entries) {
        entry.edited = false;
        if (entry.column.isEmpty()) continue;
        setControlValue(entry.widget, hasRow ? Value(rows[entry.column]) : Value());
        // Read back from the control, not taken from the row: if a control showed 1.239 as 1.24,
        // comparing with the row would report a change that nobody made.
        entry.shown = controlValue(entry.widget);
    }
    m_changed = false;
}

bool Fields::isChanged(const Entry &entry) const {
    if (entry.column.isEmpty()) return false;
    // On a new row all bound fields count. Otherwise `edited` catches a 5 overtyped with 6 and
    // then 5 again, and the comparison catches values that the program has set.
    return m_showsNewRow || entry.edited || controlValue(entry.widget) != entry.shown;
}

QStringList Fields::changedFields() const {
    QStringList fields;
    for (const Entry &entry : m_entries)
        if (isChanged(entry)) fields << entry.column;
    return fields;
}

void Fields::store(Recordset &rows) {
    for (const Entry &entry : m_entries) {
        if (!isChanged(entry)) continue;
        const Value value = controlValue(entry.widget);
        // An emptied field is stored as a default Value(), unless its entry asks to keep the empty
        // one.
        rows[entry.column] = value.isEmpty() && !entry.keepsEmpty ? Value() : value;
    }
}

/// Whether the operator may go from one control to another one of its window.
bool Fields::mayGo(const Control &from, const QWidget *to) {
    // A check may open a box and so move the focus, which leads back here; m_checking lets that
    // inner move pass instead of asking again.
    if (m_checking || !from.widget->isVisible()) return true;
    if (!from.widget->isEnabled()) return true;  // it has lost the focus by being locked
    if (!to || to == from.widget || to->window() != from.widget->window()) return true;
    if (to->property("skipsChecks").toBool()) return true;
    const QScopedValueRollback checking(m_checking, true);
    // The control's own mayLeave runs only once its text has passed, so it needn't deal with a
    // malformed entry.
    return confirmEntry(from.widget) && (!from.mayLeave || from.mayLeave());
}

/// The focus has just left the control: takes it back when the control's check says so.
bool Fields::holdFocus(const Control &control, bool clicked) {
    QWidget *next = QApplication::focusWidget();
    if (mayGo(control, next)) return false;
    if (clicked) {  // the click must not press what it was aimed at
        // A scroll area gets its mouse presses through its viewport, so that is the widget to
        // watch. `next` isn't null here, as mayGo() agrees when there is no next control.
        const auto *area = qobject_cast<QAbstractScrollArea *>(next);
        m_refused = area ? area->viewport() : next;
        m_refused->installEventFilter(this);
        // The press follows the change of focus directly. Forgetting the widget on the next turn
        // of the event loop keeps a later click from being swallowed.
        QTimer::singleShot(0, this, [this] { m_refused = nullptr; });
    }
    returnTo(control.widget);
    return true;
}

bool Fields::eventFilter(QObject *watched, QEvent *event) {
    auto *widget = static_cast<QWidget *>(watched);
    switch (event->type()) {
        case QEvent::MouseButtonPress:
            if (watched != m_refused) return false;
            m_refused = nullptr;
            return true;
        case QEvent::Wheel:  // scrolls the page, never the value of a field
            if (!isPlainField(widget)) return false;
            // Ignored, so that Qt offers the wheel to the parent; returning true keeps it from the
            // field itself.
            event->ignore();
            return true;
        case QEvent::KeyPress: {
            const int key = static_cast<QKeyEvent *>(event)->key();
            if (key != Qt::Key_Return && key != Qt::Key_Enter) return false;
            if (auto *button = qobject_cast<QPushButton *>(widget)) {
                // Qt's push button takes Return by itself only as a default or autoDefault button.
                button->click();
                return true;
            }
            if (!m_enterMovesOn && qobject_cast<SpinField *>(widget)) {
                event->ignore();  // on to the window: a spin box would forget that its text was typed
                return true;
            }
            if (!m_enterMovesOn || !find(widget) || !isPlainField(widget)) return false;
            // Return becomes a Tab, so the field is left with a tab reason and is checked like any
            // other on FocusOut. Notes and grids are not plain fields and keep their Return.
            QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
            QApplication::sendEvent(widget, &tab);
            return true;
        }
        case QEvent::FocusOut: {
            const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
            // An opened list or menu, or a change of window, doesn't mean that the operator has
            // left the field.
            if (reason == Qt::PopupFocusReason || reason == Qt::ActiveWindowFocusReason) return false;
            if (reason == Qt::OtherFocusReason) return false;  // the program moves on, not the operator
            const Entry *entry = find(widget);
            return entry && holdFocus(*entry, reason == Qt::MouseFocusReason);
        }
        case QEvent::EnabledChange:
            // WA_ForceDisabled tells that the control itself was disabled, not a parent of it.
            // Following the parent's state would disable the label on its own account, too.
            if (const Entry *entry = find(widget); entry && entry->label)
                entry->label->setEnabled(!widget->testAttribute(Qt::WA_ForceDisabled));
            return false;
        // These come when the control itself is shown or hidden, even on a page that is out of
        // sight, so a mere change of tabs leaves the label alone.
        case QEvent::ShowToParent:
        case QEvent::HideToParent:
            if (const Entry *entry = find(widget); entry && entry->label)
                entry->label->setVisible(event->type() == QEvent::ShowToParent);
            return false;
        default:
            return false;
    }
}

QLabel *labelOf(const QWidget *control) {
    for (QLabel *label : control->window()->findChildren<QLabel *>())
        if (label->buddy() == control) return label;
    return nullptr;
}

/// As a sentence calls it.
static QString nameOf(const QWidget *control) {
    const QLabel *label = labelOf(control);
    // Only the first line of the label is used, without its colon: "Name:" over a second line of
    // hints gives "Name" in quotes.
    const QString firstLine = label ? withoutAccessKey(label->text()).section('\n', 0, 0) : QString();
    const QString caption = QString(firstLine).remove(':').trimmed();
    return caption.isEmpty() ? text(shared::Text::ThisField) : '"' + caption + '"';
}

/// In sight, or on another page of tabs.
static bool isInUse(const QWidget *control) {
    // isHidden() is also true for the pages of a stack that aren't in front; those still count, as
    // their entries will be stored too.
    for (const QWidget *part = control; !part->isWindow(); part = part->parentWidget())
        if (part->isHidden() && !qobject_cast<QStackedWidget *>(part->parentWidget())) return false;
    return control->isEnabled();
}

static void bringIntoSight(QWidget *control) {
    for (QWidget *part = control; !part->isWindow(); part = part->parentWidget())
        if (auto *tabs = qobject_cast<QTabWidget *>(part->parentWidget()->parentWidget()))
            if (tabs->indexOf(part) >= 0) tabs->setCurrentWidget(part);
}

bool confirmEntry(QWidget *control) {
    const TextField *field = textFieldOf(control);
    // Setting a text by program clears isModified(), so a stored value that breaks the rules
    // doesn't hold up an operator who hasn't touched it.
    if (!field || !field->isModified() || !isInUse(control)) return true;
    const QString complaint = field->complaint(nameOf(control));
    if (complaint.isEmpty()) return true;
    // The page must be in front before the message, so that the field is seen behind it and can
    // take the focus afterwards.
    bringIntoSight(control);
    QApplication::beep();
    showMessage(control->window(), complaint);
    returnTo(control);
    return false;
}

bool confirmEntries(QWidget *page) {
    for (TextField *field : page->findChildren<TextField *>()) {
        QWidget *control = field->focusProxy() ? field->focusProxy() : field;  // its combo box or spin field
        // findChildren() also descends into child windows, whose entries are left to their own
        // checks. The first refusal ends the loop, so one message appears at a time.
        if (control->window() == page->window() && !confirmEntry(control)) return false;
    }
    return true;
}

void returnTo(QWidget *control) {
    // setFocus() without a reason means OtherFocusReason, which eventFilter() lets pass; otherwise
    // the control that loses the focus now would be checked in turn. Selecting the text lets the
    // next key replace it.
    control->setFocus();
    if (TextField *field = textFieldOf(control)) field->selectAll();
}
