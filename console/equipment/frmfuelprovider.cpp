/*
 * Edits the FuelProviders table as a list of names beside a group of bound fields. The DataSource
 * m_providers holds the current row, and its signals refill the list, select the row and set the
 * buttons. A click in the list only asks it to move, and mayLeaveRow lets offerToSave() refuse
 * while edits are pending. Saving and deleting emit providersChanged for listeners outside the
 * form.
 */
#include "frmfuelprovider.h"

#include "console/shell/common.h"
#include "texts/console/editor.h"
#include "texts/console/equipment.h"

#include <QApplication>
#include <QListWidget>
#include <QPushButton>

namespace console {

int newProviderId(const Database &db) {
    // Each candidate is one above a taken id, and the lowest that is free itself wins. Ids that
    // sites still name count as taken even if their provider is gone, so a new provider isn't
    // attached to those sites. With providers 1, 2 and 4 the result is 3, but 5 if a site names 3.
    // The 0 makes 1 the first id in an empty table. NULL must stay out of the set, because NOT IN
    // is never true against a set that contains one.
    return db
        .value(
            "WITH taken (id) AS (SELECT FuelProvId FROM FuelProviders UNION SELECT FuelProvId FROM Site"
            " WHERE FuelProvId NOT NULL UNION SELECT 0)"
            " SELECT min(id + 1) FROM taken WHERE id >= 0 AND id + 1 NOT IN taken")
        .toInt();
}

frmFuelProvider::frmFuelProvider(const Database &db)
    : Form("frmFuelProvider", text(Text::ProvidersTitle)), m_db(db), m_list(new QListWidget) {
    m_list->setObjectName("listFPName");
    setContent(content());
    rememberPlace(this, consoleSettings, "frmFuelProv", {});

    // Everything is connected before open(), so that no signal of the first load is missed.
    fields().follow(m_providers);
    connect(&fields(), &Fields::edited, this, &frmFuelProvider::updateButtons);
    connect(&m_providers, &DataSource::rowsChanged, this, &frmFuelProvider::FillProviderList);
    connect(&m_providers, &DataSource::rowShown, this, &frmFuelProvider::showProvider);
    // The list has already highlighted the clicked row when this runs. If the move is refused,
    // showProvider() puts the highlight back on the row of the DataSource.
    const auto choose = [this](int row) {
        if (m_providers.moveTo(qint64(row))) return;
        showProvider();  // which is still being edited
        // A list without a current row takes one when it gets the focus back, and would ask again.
        if (focusWidget() == m_list) m_name->setFocus();
    };
    // Queued, so that the question about saving and the resetting of the row happen after the list
    // has finished its own change of row, not in the middle of it.
    connect(m_list, &QListWidget::currentRowChanged, this, choose, Qt::QueuedConnection);
    m_providers.mayLeaveRow = [this] { return offerToSave(); };
    m_providers.open(db.edit("FuelProviders"));
    if (m_providers.hasRow())
        m_name->setFocus();
    else
        m_new->setFocus();
}

LayoutItem frmFuelProvider::content() {
    const auto box = [](const char *name, TextEntry label, int limit, const char *field,
                        const char *keys = Keys::AlphaNum) {
        return textField(name, text(label), limit).keys(keys).bind(field);
    };
    LayoutItems supplies;
    for (int n = 1; n <= 5; ++n)
        supplies.push_back(textField(QString("txtProd%1").arg(n), text(Text::ProviderProduct).arg(n), 100)
                               .keys(Keys::AlphaNum)
                               .bind(QString("Prod%1").arg(n)));
    supplies.push_back(notesField("txtNotes", text(Text::ProviderMemo)).bind("Memo"));
    // The check of the name field lets a new record pass without a name. SaveForm() calls
    // checkName() in either case, so an empty name still isn't stored.
    const LayoutItem address = column({
        textField("txtName", text(Text::ProviderName), 100)
            .bind("Name")
            .check([this] { return isNew() || checkName(); })
            .to(m_name),
        box("txtAddr1", Text::ProviderAddress1, 35, "Address1"),
        box("txtAddr2", Text::ProviderAddress2, 35, "Address2"),
        box("txtCity", Text::ProviderCity, 25, "City"),
        box("txtState", Text::ProviderState, 15, "state"),
        box("txtZipCode", Text::ProviderZipCode, 10, "ZipCode"),
        box("txtCountry", Text::ProviderCountry, 50, "Country"),
        box("txtContName", Text::ProviderContact, 50, "ContactName"),
        box("txtFaxNum", Text::ProviderFax, 12, "fax", Keys::Phone),
        box("txtPhone1", Text::ProviderPhone1, 12, "phone1", Keys::Phone),
        box("txtPhone2", Text::ProviderPhone2, 12, "Phone2", Keys::Phone),
        textField("txtEmail", text(Text::ProviderEmail), 50).bind("Email"),
    });
    // Without changes OK just closes. With changes it closes only if they were saved, so a missing
    // name or an error leaves the form open.
    const auto ok = [this] {
        if (!fields().changed() || SaveForm()) accept();
    };
    return column({
        row({
            column({plainText("lblLabel0", text(Text::ProviderList)), LayoutItem(m_list).width(22)}),
            group("fraFPData", text(Text::ProviderInformation), {row({address, column(supplies)})})
                .to(m_frame),
        }),
        row({
            button("cmdNew", text(Text::New), [this] { cmdNew_Click(); }).to(m_new),
            button("CmdDelete", text(Text::Delete), [this] { CmdDelete_Click(); }).skipsChecks().to(m_delete),
            buttons({button("cmdOK", text(Text::OK), ok).to(m_ok),
                     cancelButton("cmdCancel", text(Text::Cancel)),
                     button("CmdApply", text(Text::Apply), [this] { SaveForm(); }).to(m_apply)}),
        }),
    });
}

// ---- Showing providers ----

void frmFuelProvider::FillProviderList() {
    // Unblocked, clearing and filling would emit currentRowChanged and queue moves that nobody
    // asked for.
    const QSignalBlocker quiet(m_list);
    m_list->clear();
    const Recordset &rows = m_providers.rows();
    for (qint64 row = 0; row < rows.count(); ++row) {
        QString name;  // none where somebody has deleted the provider
        // A row that can't be read still gets an item, though an empty one. List row and recordset
        // position must stay equal, since they are used for each other when a row is chosen or
        // shown.
        ignoreErrors([&] { name = rows.valueAt(row, rows.fieldIndex("Name")).toString(); });
        m_list->addItem(name);
    }
}

void frmFuelProvider::showProvider() {
    const QSignalBlocker quiet(m_list);
    // A new provider has no item in the list until it is saved, so nothing is highlighted
    // meanwhile.
    m_list->setCurrentRow(isNew() ? -1 : int(m_providers.position()));
    m_frame->setEnabled(isNew() || m_providers.hasRow());
    updateButtons();
}

void frmFuelProvider::updateButtons() {
    m_new->setEnabled(!isNew());
    m_delete->setEnabled(!isNew() && m_providers.hasRow());
    // OK is disabled only if the table is empty and nothing has been entered.
    m_ok->setEnabled(m_providers.count() > 0 || fields().changed());
    m_apply->setEnabled(fields().changed());
}

// ---- Changing them ----

bool frmFuelProvider::checkName() {
    if (!m_name->text().isEmpty()) return true;
    showMessage(this, text(Text::ProviderNameRequired), QMessageBox::Warning);
    m_name->setFocus();
    return false;
}

// Tells whether the row may be left: yes if nothing changed, if the answer is No, or if it is Yes
// and the save succeeds. Any other answer, or a failed save, keeps the user on the row.
bool frmFuelProvider::offerToSave() {
    if (!fields().changed()) return true;
    const QMessageBox::StandardButton answer = askToSave(this, text(Text::SaveChangesQuestion));
    return answer == QMessageBox::No || (answer == QMessageBox::Yes && SaveForm());
}

bool frmFuelProvider::SaveForm() {
    return checkName() && showErrors("frmFuelProvider/SaveForm", [this] {
               fields().store(m_providers.rows());
               // The id is chosen at saving and not when New is clicked, so an abandoned record
               // uses up no number. It has to be set before save() writes the row.
               if (isNew()) m_providers.rows()["FuelProvId"] = newProviderId(m_db);
               m_providers.save();
               emit providersChanged();
           });
}

void frmFuelProvider::cmdNew_Click() {
    if (!offerToSave()) return;
    m_providers.add();
    m_name->setFocus();
}

void frmFuelProvider::CmdDelete_Click() {
    QApplication::beep();
    if (ask(this, text(Text::DeleteRecordQuestion)) != QMessageBox::Yes) return;
    // Read before remove(), while the position still belongs to the deleted row. Deleting position
    // 3 leads to 2; deleting position 0 stays at 0, where the next provider has moved up.
    const qint64 before = std::max<qint64>(0, m_providers.position() - 1);
    m_providers.remove();
    m_providers.moveTo(before);
    emit providersChanged();
}

}  // namespace console
