/*
 * Edits the employees of one site, with a list to choose from and fields for the chosen one.
 * `m_employees` holds the rows and leads: its signals fill the list, move the highlight and set
 * the buttons, and a click in the list only asks it to move. Before it leaves a row it calls
 * `offerToSave`, which may save through `FormSave` or hold it back. List and rows share their
 * numbering, so a list index is also a row position.
 */
#include "frmemployees.h"

#include "console/shell/common.h"
#include "texts/console/editor.h"
#include "texts/console/sites.h"

#include <QApplication>
#include <QListWidget>
#include <QPushButton>

namespace console {

frmEmployees::frmEmployees(const Database &db, const Site &site, QWidget *parent)
    : Form("frmEmployees", site.titled("Site Employees"), parent),
      m_siteId(site.id),
      m_list(new QListWidget) {
    m_list->setObjectName("listName");
    setContent(content());
    fields().setOrder({"listName",  "txtLastName", "txtFirstName", "txtSSN",    "txtAddress1",
                       "txtCity",   "txtState",    "txtZipCode",   "txtPhNum",  "txtCellPager",
                       "chkMng",    "chkMainCont", "cmdNew",       "CmdDelete", "cmdOK",
                       "cmdCancel", "CmdApply",    "dtpHireDate",  "txtNotes",  "txtEmpId"});
    rememberPlace(this, consoleSettings, "frmEmployee", {2400, 1500});

    fields().follow(m_employees);
    connect(&fields(), &Fields::edited, this, &frmEmployees::updateButtons);
    connect(&m_employees, &DataSource::rowsChanged, this, &frmEmployees::LoadMyList);
    connect(&m_employees, &DataSource::rowShown, this, &frmEmployees::showEmployee);
    // Queued, as a click highlights its row only after this signal, whatever the operator answers.
    connect(m_list, &QListWidget::currentRowChanged, this, &frmEmployees::choose, Qt::QueuedConnection);
    // Lets the operator keep, drop or go on with open edits before another row is shown. A false
    // answer keeps the present row.
    m_employees.mayLeaveRow = [this] { return offerToSave(); };
    // Opened last, when the signals and the question above are in place, so that nothing the
    // opening reports is missed.
    m_employees.open(db.edit("SELECT * FROM SiteEmps WHERE SiteID = ?", site.id));
}

LayoutItem frmEmployees::content() {
    // Makes the check of a field that must not be empty. It takes the member pointer by reference
    // because the check is built before `to` has filled that pointer in; the pointer is read only
    // when the check runs.
    const auto required = [this](TextField *&field, const char *message) {
        return [this, &field, message] {
            if (!field->text().isEmpty()) return true;
            showMessage(this, message);
            return false;
        };
    };
    return column({
        row({
            LayoutItem(m_list).width(20),
            group(
                "fraPData", text(Text::PersonalData),
                {
                    textField("txtLastName", text(Text::LastName), 50)
                        .bind("LastName")
                        .check(required(m_lastName, "Employee's last name is a required entry."))
                        .to(m_lastName),
                    textField("txtFirstName", text(Text::FirstName), 50).bind("FirstName"),
                    textField("txtSSN", text(Text::SocialSecurityNumber), 11)
                        .width(14)
                        .keys("[-0-9.]")
                        .secret()
                        .bind("SSN")
                        .keepEmpty(),
                    textField("txtAddress1", text(Text::EmployeeAddress), 100)
                        .keys(Keys::AlphaNum)
                        .bind("Address1"),
                    textField("txtCity", text(Text::EmployeeCity), 50).keys(Keys::AlphaNum).bind("City"),
                    textField("txtState", text(Text::EmployeeState), 20).keys(Keys::AlphaNum).bind("State"),
                    textField("txtZipCode", text(Text::EmployeeZipCode), 20)
                        .keys(Keys::AlphaNum)
                        .bind("ZipCode"),
                    textField("txtPhNum", text(Text::HomePhone), 30).keys(Keys::Phone).bind("Phone"),
                    textField("txtCellPager", text(Text::CellPhone), 30).keys(Keys::Phone).bind("CellPhone"),
                }),
            group("fraSData", text(Text::SitePersonalData),
                  {
                      textField("txtEmpId", text(Text::EmployeeId), 25)
                          .keys(Keys::AlphaNum)
                          .bind("EmpID")
                          .check(required(m_id, "Employee ID is a required entry."))
                          .to(m_id),
                      dateField("dtpHireDate", text(Text::HireDate)).bind("HireDate"),
                      notesField("txtNotes", text(Text::EmployeeNotes)).bind("Memo"),
                      checkBox("chkMng", text(Text::Manager)).bind("Manager"),
                      checkBox("chkMainCont", text(Text::MainContact)).bind("MainCont"),
                  }),
        }),
        row({
            button("cmdNew", text(Text::New), [this] { addNew(); }).to(m_new),
            button("CmdDelete", text(Text::Delete), [this] { remove(); }).to(m_delete),
            buttons({
                okButton("cmdOK", text(Text::OK), [this] { ok(); }).to(m_ok),
                cancelButton("cmdCancel", text(Text::Cancel)),
                button("CmdApply", text(Text::Apply), [this] { FormSave(); }).to(m_apply),
            }),
        }),
    });
}

// ---- Showing employees ----

void frmEmployees::LoadMyList() {
    // Clearing and filling the list changes its current row. Without the blocker that would reach
    // `choose` as if the operator had clicked.
    const QSignalBlocker quiet(m_list);
    m_list->clear();
    const Recordset &rows = m_employees.rows();
    // Adds exactly one item per row, in the order of the rows, as `choose` and `showEmployee` use
    // the index for both. Skipping a row here would make a click open the wrong employee.
    for (qint64 row = 0; row < rows.count(); ++row) {
        const auto value = [&](const char *field) { return rows.valueAt(row, rows.fieldIndex(field)); };
        QString name = value("LastName").toString();
        // "Smith" and "Ann" give "Smith, Ann"; a null first name leaves just "Smith". Without any
        // name the employee ID is listed, so that the item can still be recognised.
        if (!value("FirstName").isNull()) name += ", " + value("FirstName").toString();
        m_list->addItem(name.isEmpty() ? value("EmpID").toString() : name);
    }
}

void frmEmployees::showEmployee() {
    const QSignalBlocker quiet(m_list);
    // A new employee is not in the list yet, so nothing is highlighted. The signal is blocked, or
    // setting the row would ask for a move again.
    m_list->setCurrentRow(isNew() ? -1 : int(m_employees.position()));
    // With neither a row nor a new employee there is nothing to type into, so both groups are
    // disabled.
    for (const char *frame : {"fraPData", "fraSData"})
        findChild<QWidget *>(frame)->setEnabled(isNew() || m_employees.hasRow());
    updateButtons();
}

// Called after each edit and each change of row. New is off while a new employee is being entered,
// and Delete as well, since there is no saved row to delete. OK needs no change, as it also closes
// the form, but Apply does.
void frmEmployees::updateButtons() {
    m_new->setEnabled(!isNew());
    m_delete->setEnabled(!isNew() && m_employees.hasRow());
    m_ok->setEnabled(m_employees.hasRow() || fields().changed());
    m_apply->setEnabled(fields().changed());
}

void frmEmployees::choose(int row) {
    // Fails when `offerToSave` holds the row back. The list already highlights the clicked row by
    // then, so the highlight has to be put back.
    if (m_employees.moveTo(qint64(row))) return;
    showEmployee();  // who is still being edited
    // A list without a current row takes one when it gets the focus back, and would ask again.
    if (focusWidget() == m_list) m_lastName->setFocus();
}

// ---- Changing them ----

bool frmEmployees::offerToSave() {
    // True means that the row may be left. That is so when nothing was changed, when the operator
    // drops the changes, or when saving them succeeds. A cancelled question or a failed save gives
    // false, and the edits stay in the fields.
    if (!fields().changed()) return true;
    QApplication::beep();
    const QMessageBox::StandardButton answer = askToSave(this, text(Text::SaveChangesQuestion));
    // Takes back the edit, and a new employee with it, before the row is left.
    if (answer == QMessageBox::No) m_employees.cancel();
    return answer == QMessageBox::No || (answer == QMessageBox::Yes && FormSave());
}

void frmEmployees::addNew() {
    if (!offerToSave()) return;
    // Read before `add`, which may change the answer.
    const bool replacesShown = m_employees.hasRow();
    m_employees.add();
    // If an employee was on show, the new one counts as changed from the start, so leaving it
    // brings up the question. In an empty list it does not, and the blank entry can be left
    // without one.
    fields().setChanged(replacesShown);
    updateButtons();
    m_lastName->setFocus();
}

// Returns true only when the row was saved; `ok` and `offerToSave` rely on this to keep the form
// or the row.
bool frmEmployees::FormSave() {
    if (!confirmEntries(this)) return false;
    // Checked before anything is stored, so that a refusal leaves the row untouched, and the
    // cursor goes to the field that needs an entry.
    if (m_id->text().isEmpty()) {
        showMessage(this, "Employee ID is a required entry.");
        m_id->setFocus();
        return false;
    }
    return showErrors("frmEmployees/FormSave", [this] {
        fields().store(m_employees.rows());
        // No field on the form holds the site, so it is set here, between storing the fields and
        // saving. The form reads its rows by this ID, and an employee without it would not turn up
        // in the list again.
        m_employees.rows()["SiteId"] = m_siteId;
        m_employees.save();
    });
}

void frmEmployees::ok() {
    // Closes at once when nothing was changed. After a refused or failed save the form stays open
    // with the entries.
    if (!fields().changed() || FormSave()) accept();
}

void frmEmployees::remove() {
    QApplication::beep();
    // Deletes only on a clear yes; the list then follows through the signals of `m_employees`.
    if (ask(this, text(Text::DeleteRecordQuestion)) == QMessageBox::Yes) m_employees.remove();
}

}  // namespace console
