/*
 * Lists the tanks of one site and lets one at a time be added, edited or deleted. The rows live in
 * m_tanks, whose rowShown signal runs showTank; the detail controls are not bound to columns, so
 * showTank fills them and storeTank writes them back. SetEditMode switches between browsing the
 * list and changing the fields, and saving, deleting and cancelling end in browsing. The tank type
 * governs the rest: arrangeForType decides which feeding tanks, blend share and group can be
 * entered, isComplete demands them and storeTank saves them.
 */
#include "frmtanks.h"

#include "console/shell/common.h"
#include "console/shell/globals.h"
#include "platform/forms/grid.h"
#include "texts/console/sites.h"

#include <QApplication>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QLayout>
#include <QPushButton>

namespace console {

frmTanks::frmTanks(Workspace &workspace, const Database &db, const Site &site, QWidget *parent)
    : Form("frmTanks", site.titled(text(Text::TankConfiguration)), parent),
      m_siteId(site.id),
      m_workspace(workspace),
      m_db(db),
      m_site(m_db, site.id),
      m_hasGroups(m_site.hasGroups()) {
    setContent(content());
    fields().setOrder({"lvwTanks", "cboPrimary", "cboSec", "cboPercentage", "cmdNew", "CmdEdit", "CmdDelete",
                       "cmdCancel", "CmdApply", "CmdCancelEdit", "cmdOK", "cboGrpId", "cboTankId",
                       "cboTankType", "cboProdId"});
    m_details->layout()->setContentsMargins({});
    m_list->listNewRow();
    m_list->setMinimumWidth(m_list->horizontalHeader()->length() + 20);
    // What comes and goes keeps its room, so that no button moves away under the pointer.
    for (QWidget *part : std::initializer_list<QWidget *>{m_primary, m_percentage, labelOf(m_primary),
                                                          labelOf(m_percentage)}) {
        QSizePolicy policy = part->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        part->setSizePolicy(policy);
    }
    rememberPlace(this, consoleSettings, "frmTanks", {4080, 1500});

    // The order matters: the lists get their entries before the type's signal is connected, so
    // adding them doesn't run arrangeForType, and before the rows are opened, because showTank
    // selects among these entries. SetEditMode comes last, as it needs the opened rows.
    fillLists();
    connect(m_type, &QComboBox::currentIndexChanged, this, &frmTanks::arrangeForType);
    connect(&fields(), &Fields::edited, m_ok, [this] { m_ok->setEnabled(true); });
    connect(&m_tanks, &DataSource::rowShown, this, &frmTanks::showTank);
    m_tanks.open(m_site.open());
    SetEditMode(false);
}

LayoutItem frmTanks::content() {
    // Turns a product id into the name that the product list shows for it, or into nothing when
    // the list lacks it. It needs m_product with its entries, so no row may be shown before the
    // rest of content() and fillLists() have run.
    const auto product = [this](const Value &id) {
        const int entry = m_product->findData(id.toString());
        return entry < 0 ? QString() : m_product->itemText(entry).trimmed();
    };
    m_list = new Grid(
        "lvwTanks", m_tanks,
        {{"TankID", text(Text::Tank), 8, [](const Value &id) { return text(Text::Tank) + id.toString(); }},
         {"ProdId", text(Text::TankProduct), 22, product},
         {"Ttype", text(Text::TankType), 24, [](const Value &type) { return TankTypeText(type.toInt()); }}});
    m_details = new QWidget;
    const LayoutItems details = {
        row({dropDown("cboTankId", text(Text::TankId)).to(m_number),
             dropDown("cboGrpId", text(Text::GroupId)).to(m_group)}),
        dropDown("cboTankType", text(Text::TankType)).width(26).to(m_type),
        dropDown("cboProdId", text(Text::TankProduct)).width(26).to(m_product),
        buttons({button("CmdApply", text(Text::SaveButton), [this] { SaveTheForm(); }),
                 button("CmdCancelEdit", text(Text::Cancel),
                        [this] {
                            // The rows are read again first, because SetEditMode(false) takes the
                            // tank's number and fields from them.
                            m_tanks.refresh(m_tanks.position());
                            SetEditMode(false);
                        }),
                 okButton("cmdOK", text(Text::OK), [this] { ok(); }).to(m_ok)}),
    };
    return column({
        row({
            m_list,
            column({
                button("cmdNew", text(Text::AddButton),
                       [this] {
                           // The row is added before the mode changes, since SetEditMode asks
                           // isNew() about the stored number and the OK button.
                           m_tanks.add();
                           SetEditMode(true);
                       })
                    .to(m_add),
                button("CmdEdit", text(Text::EditButton), [this] { SetEditMode(true); }).to(m_edit),
                button("CmdDelete", text(Text::Delete), [this] { remove(); }).to(m_delete),
                cancelButton("cmdCancel", text(Text::Close)).to(m_close),
            }),
        }),
        group("FraBlendInfo", text(Text::BlendInformation),
              {
                  dropDown("cboPrimary", text(Text::PrimaryTank)).to(m_primary),
                  dropDown("cboSec", text(Text::SecondaryTank)).to(m_secondary),
                  comboBox("cboPercentage", text(Text::PrimaryBlendPercentage))
                      .decimalNumber()
                      .to(m_percentage),
              })
            .to(m_blend),
        LayoutItem(LayoutItem::Control, details, m_details),
    });
}

void frmTanks::fillLists() {
    // The entries follow the numeric values of TankType from 0 on. type() casts the index to the
    // enum and showTank uses Ttype as an index, so another order or a gap would give tanks the
    // wrong type.
    for (int type = 0; type <= int(TankType::Blended); ++type) m_type->addItem(TankTypeText(type));
    for (int group = 1; group <= 8; ++group) m_group->addItem(QString::number(group));
    for (int percent = 50; percent <= 75; ++percent) m_percentage->addItem(QString::number(percent));
    m_product->addItem({});
    for (const Row &row : m_db.read("SELECT ProdId, Description FROM Products WHERE Description <> ''"))
        m_product->addItem(row[1].toString(), row[0].toString());
    // Products that tanks of this site use but the query above left out, such as one without a
    // description, are listed under their id, so that showTank can still choose them.
    for (const Row &row :
         m_db.read("SELECT DISTINCT ProdId FROM SiteTanks WHERE SiteID = ? AND ProdId <> ''", m_siteId))
        if (const QString id = row[0].toString(); m_product->findData(id) < 0) m_product->addItem(id, id);
}

// ---- Showing a tank ----

void frmTanks::showTank() {
    Recordset &tank = m_tanks.rows();
    // Without a shown row, as at a site that has no tanks, this gives an empty Value instead of
    // reading a field.
    const auto value = [&](const char *field) { return m_tanks.showsRow() ? Value(tank[field]) : Value(); };
    // During an edit the list holds the free numbers that SetEditMode put there and must keep
    // them. While browsing it holds just the number of the tank shown.
    if (!m_editing) {
        m_number->clear();
        m_number->addItem(value("TankID").toString());
    }
    const int type = value("Ttype").toInt();
    // A type outside the list, negative or too high, is shown as the first one.
    m_type->setCurrentIndex(type >= 0 && type < m_type->count() ? type : 0);
    // Called directly because setting an index that is already current sends no signal. It must
    // come before the selections below, as it refills both tank lists and clears the percentage.
    arrangeForType();
    m_product->select(value("ProdId"));
    if (m_group->isVisibleTo(this)) m_group->select(value("LGGrp"));
    m_primary->select(value("PrimaryTankId"));
    // A manifold slave has its master in the PrimaryTankId column, though the form shows it in the
    // secondary list. storeTank writes it the same way.
    m_secondary->select(value(this->type() == TankType::ManifoldSlave ? "PrimaryTankId" : "SecondaryTankId"));
    const Value share = value("PrimBlendPercentage");
    // The share is stored as a fraction: 0.6 is shown as 60, and storeTank divides by 100 again.
    if (this->type() == TankType::Blended && !share.isNull())
        m_percentage->setEditText(QString::number(share.toDouble() * 100));
    // Filling the controls is no change by the user; ok() goes by this flag when it decides
    // between saving and just closing.
    fields().setChanged(false);
}

/// A blended tank has two others that feed it, a manifold slave has its master.
void frmTanks::arrangeForType() {
    const bool isBlended = type() == TankType::Blended, isSlave = type() == TankType::ManifoldSlave;
    m_blend->setEnabled(isBlended || isSlave);
    m_blend->setTitle(text(isSlave ? Text::ManifoldInformation : Text::BlendInformation));
    labelOf(m_secondary)->setText(text(isSlave ? Text::ManifoldMasterTank : Text::SecondaryTank));
    m_secondary->setEnabled(m_editing && (isBlended || isSlave));
    for (DropDown *list : {m_primary, m_percentage}) {
        list->setVisible(!isSlave);
        list->setEnabled(m_editing && isBlended);
    }
    // Emptied on each run, so that a share typed for one type doesn't stay for another. showTank
    // sets the stored share afterwards.
    m_percentage->setCurrentIndex(-1);
    m_percentage->clearEditText();

    // A blended tank chooses one feeder among the primary tanks and one among the secondary ones,
    // a slave chooses among manifold masters. For other types both vectors stay empty, which
    // leaves each list with only its blank entry.
    std::vector<TankType> primary, secondary;
    if (isBlended) primary = {TankType::StandardPrimary, TankType::MasterPrimary};
    if (isBlended) secondary = {TankType::StandardSecondary, TankType::MasterSecondary};
    if (isSlave) secondary = {TankType::ManifoldMaster};
    offerTanks(m_primary, primary);
    offerTanks(m_secondary, secondary);
    const bool takesGroup =
        m_hasGroups && (type() == TankType::ManifoldMaster || type() == TankType::MasterPrimary);
    m_group->setVisible(takesGroup);
    // With the choice cleared, changing back to a type that takes a group starts without one, and
    // isComplete asks for it.
    if (!takesGroup) m_group->setCurrentIndex(-1);
}

void frmTanks::offerTanks(DropDown *list, const std::vector<TankType> &types) const {
    // Refilling loses the earlier choice, so callers select afterwards. The blank first entry
    // stands for no choice, which isComplete finds by its empty text.
    list->clear();
    list->addItem({});
    for (const QString &number : m_site.numbersOf(types)) list->addItem(text(Text::Tank) + number, number);
}

// ---- Changing tanks ----

void frmTanks::SetEditMode(bool editing) {
    // Set first, because showTank and arrangeForType, which run at the end of this method, read
    // it.
    m_editing = editing;
    // Empty for a new tank and where there is no row. storeTank compares it with the chosen number
    // to see whether the tank is being renumbered.
    m_storedNumber = isNew() || !m_tanks.hasRow() ? QString() : m_tanks.rows()["TankID"].toString();
    const QStringList numbers = m_site.freeNumbers(m_storedNumber);
    m_number->clear();
    m_number->addItems(numbers);
    if (!m_storedNumber.isEmpty()) m_number->setCurrentText(m_storedNumber);

    m_details->setEnabled(editing);
    // For a new tank OK waits for the first edit, whose signal enables it; an existing one can be
    // confirmed unchanged.
    m_ok->setEnabled(!isNew());
    m_list->setEnabled(!editing);
    m_close->setEnabled(!editing);
    m_add->setEnabled(!editing && m_tanks.count() < SiteTanks::Most);
    // Both buttons need a row to work on, so they stay disabled at a site without tanks.
    for (QPushButton *button : {m_edit, m_delete}) button->setEnabled(!editing && m_tanks.hasRow());
    showTank();
    if (editing)
        m_number->setFocus();
    else
        m_list->setFocus();
}

void frmTanks::ok() {
    if (!fields().changed() || SaveTheForm()) accept();
}

bool frmTanks::isComplete() {
    const bool isBlended = type() == TankType::Blended, isSlave = type() == TankType::ManifoldSlave;
    const QString primary = m_primary->currentText(), secondary = m_secondary->currentText();
    const struct {
        bool isWrong;
        TextEntry message;
        QWidget *control;
    } faults[] = {
        {m_product->currentText().isEmpty(), Text::ProductRequired, m_product},
        {m_group->isVisibleTo(this) && m_group->currentIndex() < 0, Text::GroupIdRequired, m_group},
        {isBlended && primary.isEmpty(), Text::PrimaryTankRequired, m_primary},
        {isBlended && secondary.isEmpty(), Text::SecondaryTankRequired, m_secondary},
        {isBlended && secondary == primary, Text::SecondarySameAsPrimary, m_secondary},
        {isBlended && percentage() <= 0, Text::BlendPercentageRequired, m_percentage},
        {isBlended && percentage() > 100, Text::BlendPercentageTooHigh, m_percentage},
        {isSlave && secondary.isEmpty(), Text::MasterTankRequired, m_secondary},
    };
    for (const auto &[isWrong, message, control] : faults) {
        if (!isWrong) continue;
        showMessage(this, text(message));
        returnTo(control);
        return false;
    }
    return true;
}

double frmTanks::percentage() const {
    return m_percentage->currentText().toDouble();
}

bool frmTanks::SaveTheForm() {
    // On a fault or a failed save the form stays in edit mode, and ok() leaves the window open.
    if (!isComplete() || !showErrors("frmTanks/SaveTheForm", [this] { storeTank(); })) return false;
    SetEditMode(false);
    return true;
}

void frmTanks::storeTank() {
    Recordset &tank = m_tanks.rows();
    const QString number = m_number->currentText();
    tank["SiteID"] = m_siteId;
    tank["TankID"] = number;
    tank["ProdId"] = controlValue(m_product);
    tank["Ttype"] = int(type());
    // A tank that takes no group is stored with group 1.
    tank["LGGrp"] = m_group->isVisibleTo(this) ? m_group->currentText() : "1";
    if (type() == TankType::ManifoldSlave) tank["PrimaryTankId"] = controlValue(m_secondary);
    if (type() == TankType::Blended) {
        tank["PrimaryTankId"] = controlValue(m_primary);
        tank["SecondaryTankId"] = controlValue(m_secondary);
        tank["PrimBlendPercentage"] = percentage() / 100;
    }
    // Renumbering and saving share one transaction, so that what refers to the tank and the tank's
    // own row change number together. It is handed to save(); there is no commit here.
    Transaction saving(m_workspace);
    if (!isNew() && number != m_storedNumber) m_site.renumber(m_workspace, m_storedNumber, number);
    m_tanks.save(&saving);
    // The bookmark is taken before the refresh, since the tank's position may differ afterwards.
    const Recordset::Bookmark saved = tank.bookmark();
    m_tanks.refresh();  // a new tank stands last until then
    m_tanks.moveTo(saved);
}

void frmTanks::remove() {
    QApplication::beep();
    if (ask(this, text(Text::DeleteTankQuestion)) != QMessageBox::Yes) return;
    // Remembered before the removal, which changes both position and count.
    const qint64 position = m_tanks.position();
    Transaction removing(m_workspace);
    // The hoses are found by the tank's number, so they are freed while its row can still be read,
    // and in the same transaction.
    m_site.freeHoses(m_tanks.rows()["TankID"].toString());
    m_tanks.remove();
    removing.commit();
    // count() is what remains here. Of five tanks, deleting the one at position 2 leaves four, and
    // as 2 < 3 the selection goes back by one. From positions 0, 3 and 4 it stays where remove()
    // left it.
    if (position > 0 && position < m_tanks.count() - 1) m_tanks.movePrevious();
    // Also brings the buttons up to date: after the last tank is gone, Edit and Delete are
    // disabled.
    SetEditMode(false);
}

}  // namespace console
