#include "recordtab.h"

#include "console/shell/common.h"
#include "platform/forms/messages.h"
#include "platform/forms/steps.h"
#include "platform/forms/waits.h"
#include "texts/console/editor.h"

#include <QApplication>
#include <QMenu>
#include <QPushButton>

namespace console {

RecordTab::RecordTab(const Texts &texts, const QString &prefix, const QString &gridName,
                     std::vector<GridColumn> columns)
    : m_texts(texts),
      m_prefix(prefix),
      m_grid(new Grid(gridName, m_source, std::move(columns), this)),
      m_menu(new QMenu("Sort", this)) {
    m_grid->hide();  // until it has its place
    m_source.mayLeaveRow = [this] { return offerToSave(text(Text::SaveRecordQuestion)); };
    connect(m_grid, &Grid::headerClicked, this, &RecordTab::showMenu);
    addMenu();
}

LayoutItems RecordTab::recordButtons() {
    return {
        button(m_prefix + "CmdAdd", text(Text::New), [this] { addOrSave(); }).to(m_addButton),
        button(m_prefix + "CmdDelete", text(Text::Delete), [this] { remove(); }).to(m_deleteButton),
        button(m_prefix + "CmdCancel", text(Text::Cancel), [this] { cancel(); })
            .skipsChecks()
            .to(m_cancelButton),
    };
}

void RecordTab::setContent(const LayoutItem &content) {
    m_fields = layOut(this, content);
    m_fields->follow(m_source);
    m_grid->show();
    connect(m_fields, &Fields::edited, this, &RecordTab::updateState);
    connect(&m_source, &DataSource::rowShown, this, &RecordTab::showRecord);
}

// ---- What can be done ----

bool RecordTab::isNew() const {
    return m_source.rows().editMode() == Recordset::Adding;
}

bool RecordTab::isChanged() const {
    return m_fields && m_fields->changed();
}

bool RecordTab::canAddOrSave() const {
    return isChanged() || (!isNew() && m_source.rows().isOpen() && mayAdd());
}

bool RecordTab::canDelete() const {
    return !canCancel() && m_source.hasRow() && mayDelete();
}

QString RecordTab::statusText() const {
    return text(isChanged()                 ? m_texts.changed
                : isNew() && m_texts.adding ? m_texts.adding
                                            : m_texts.browsing);
}

void RecordTab::updateState() {
    m_addButton->setText(text(isChanged() ? Text::Save : Text::New));
    m_addButton->setEnabled(canAddOrSave());
    m_deleteButton->setEnabled(canDelete());
    m_cancelButton->setEnabled(canCancel());
    m_grid->setEnabled(!isNew());
    emit stateChanged();
}

// ---- The record buttons ----

void RecordTab::addOrSave() {
    if (isChanged())
        save();
    else if (canAddOrSave())
        m_source.add();
}

bool RecordTab::save() {
    if (m_texts.saving) ShowStatusText(text(m_texts.saving), true);
    bool saved = false;
    try {
        saved = store();
    } catch (const Error &error) {
        tellWhyNotSaved(error);
    }
    updateState();
    return saved;
}

void RecordTab::cancel() {
    if (canCancel()) m_source.cancel();
}

void RecordTab::remove() {
    if (!canDelete()) return;
    QApplication::beep();
    if (ask(this, text(Text::DeleteRecordQuestion)) == QMessageBox::Yes) {
        const Recordset::Bookmark record = m_source.rows().bookmark();
        try {
            removeRecord();
        } catch (const Error &error) {
            tellWhyNotRemoved(error);
            m_source.refresh();
            ignoreErrors([&] { m_source.moveTo(record); });
            return;
        }
    }
    updateState();
    m_addButton->setFocus();
}

void RecordTab::tellWhyNotRemoved(const Error &error) {
    showErrors("frmtabs/" + m_prefix + "CmdDelete_Click", [&] { throw error; });
}

bool RecordTab::offerToSave(const QString &question) {
    if (!isChanged()) return true;
    if (ask(this, question) == QMessageBox::Yes) return save();
    cancel();
    return true;
}

// ---- What others do with the records ----

void RecordTab::showRecord() {
    if (m_outdated && !canCancel()) return refresh();
    recordShown();
    updateState();
    const bool isGone = m_source.hasRow() && m_source.rows().editMode() == Recordset::NoEdit;
    if (isGone) QMetaObject::invokeMethod(this, &RecordTab::tellThatRecordIsGone, Qt::QueuedConnection);
}

void RecordTab::refresh() {
    m_outdated = canCancel();
    if (!m_outdated) m_source.refresh();
}

void RecordTab::tellWhyNotSaved(const Error &error) {
    switch (error.number()) {
        case ErrorNumber::RecordDeleted:
            return tellThatRecordIsGone();
        case ErrorNumber::RecordChanged:
            return showMessage(this,
                               "Another user has changed this record while you were editing it.\n\n"
                               "Save again to keep your changes, or cancel to see the other user's.",
                               QMessageBox::Warning);
        default:
            showErrors("frmtabs/" + m_prefix + "TabFormSave", [&] { throw error; });
    }
}

void RecordTab::tellThatRecordIsGone() {
    showMessage(this, "Another user has deleted this record.", QMessageBox::Warning);
    m_source.refresh(m_source.position());
}

// ---- The grid's menu ----

void RecordTab::addMenu() {
    m_menu->setObjectName("mnuSort");
    const auto add = [](QMenu *menu, const char *name, const char *caption, auto chosen) {
        menu->addAction(caption, menu, chosen)->setObjectName(name);
    };
    add(m_menu, "mnuUp", "Sort Ascending", [this] { sort(Qt::AscendingOrder); });
    add(m_menu, "mnuDonw", "Sort Descending", [this] { sort(Qt::DescendingOrder); });
    m_menu->addSeparator();
    QMenu *go = m_menu->addMenu("Goto");
    go->menuAction()->setObjectName("mnuGoto");
    add(go, "mnuFirst", "First", [this] { m_source.moveFirst(); });
    add(go, "mnuLast", "Last", [this] { m_source.moveLast(); });
    add(go, "mnuPrevious", "Previous", [this] { m_source.movePrevious(); });
    add(go, "mnuNext", "Next", [this] { m_source.moveNext(); });
}

void RecordTab::showMenu(const QString &field, Qt::MouseButton button) {
    m_sortField = field;
    for (QAction *item : m_menu->actions()) item->setEnabled(m_source.count() > 0);
    if (button == Qt::RightButton) m_menu->popup(QCursor::pos());
}

void RecordTab::sort(Qt::SortOrder order) {
    if (m_sortField.isEmpty() || !m_source.mayLeaveRow()) return;
    const BusyPointer busy;
    load(m_sortField, order);
}

}  // namespace console
