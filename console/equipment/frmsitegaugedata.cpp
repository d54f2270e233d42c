/*
 * Shows one site's gauge readings or deliveries in a grid, and lets the operator delete a reading
 * or flip its reconcile mark. The site box and the view buttons both lead to FillDBGrid, which
 * closes the record set, runs the query for the chosen view and builds a new grid over the result.
 * The grid, the button and the row actions share m_rows, whose current row is the one they act on.
 * Whether the inventory button is checked decides which table is meant.
 */
#include "frmsitegaugedata.h"

#include "console/shell/common.h"
#include "console/sites/siterecords.h"
#include "frmmodifydelivery.h"
#include "platform/forms/grid.h"
#include "platform/forms/operation.h"
#include "texts/console/equipment.h"

#include <QHeaderView>
#include <QPushButton>
#include <QRadioButton>
#include <QShortcut>
#include <QVBoxLayout>

namespace console {

namespace {
constexpr int DateWidth = 19;

/// A volume or a height.
QString measure(const Value &amount) {
    // An empty value stays blank, so that a missing figure can be told from a measured 0, which
    // shows as "0.00".
    return amount.isEmpty() ? QString() : QString::number(amount.toDouble(), 'f', 2);
}

// The names have to be fields of SiteTankInventory, since the query selects * and the grid picks
// its columns from that.
std::vector<GridColumn> inventoryColumns() {
    return {{"UseInRec", text(Text::UseInReconcile)},
            {"SiteID", text(Text::GaugeSiteId)},
            {"TankID", text(Text::GaugeTankId)},
            {"InventoryDate", text(Text::InventoryDate), DateWidth},
            {"InventoryGross", text(Text::InventoryGross), 0, measure},
            {"InventoryNet", text(Text::InventoryNet), 0, measure},
            {"ProductHeight", text(Text::ProductHeight), 0, measure},
            {"Ullage", "Ullage", 8, measure},
            {"WaterHeight", text(Text::WaterHeight), 0, measure},
            {"WaterVolume", text(Text::WaterVolume), 0, measure},
            {"Temperature", "Temperature"}};
}

std::vector<GridColumn> deliveryColumns() {
    return {{"SiteID", text(Text::GaugeSiteId)},
            {"TankID", text(Text::GaugeTankId)},
            {"DeliveryDate", text(Text::DeliveryDate), DateWidth},
            {"Delivered", "Delivered", 0, measure},
            {"DeliveredNet", text(Text::DeliveredNet), 0, measure},
            {"DeliveredWater", text(Text::DeliveredWater), 0, measure},
            {"StartTime", text(Text::DeliveryStart), DateWidth},
            {"ChangedOrRecGauge", text(Text::ReconcilingGauge)}};
}
}  // namespace

frmSiteGaugeData::frmSiteGaugeData(const Database &db, const QString &caption)
    : Form("frmSiteGaugeData", caption), m_db(db), m_gridPlace(new QWidget) {
    (new QVBoxLayout(m_gridPlace))->setContentsMargins({});
    m_gridPlace->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    const auto act = [this] {
        if (m_inventory->isChecked())
            DeleteInventoryRecord();
        else
            ModifyCurrentRow();
    };
    setContent(column({
        row({
            comboBox("cmbSites", text(Text::CurrentSite)).width(24).to(m_sites),
            radioButton("rbInventory", text(Text::InventoryView)).to(m_inventory),
            radioButton("rbDelivery", text(Text::DeliveryView)),
            buttons({button("pbEdit", text(Text::DeleteReading), act).to(m_action),
                     cancelButton("pbClose", text(Text::Close))}),
        }),
        m_gridPlace,
    }));
    // The view is set and the site box filled before the signals are connected below, so neither
    // starts a query of its own. FillDBGrid reads both, which is why it comes after them.
    m_inventory->setChecked(true);
    FillSiteCombobox();
    FillDBGrid();
    const int around = 50;  // the columns: the scroll bar and the edges
    // Needs the grid that FillDBGrid has just built: columns of 900 pixels in all give a window
    // 950 wide.
    resize(m_grid->horizontalHeader()->length() + around, 5500 / TwipsPerPixel);
    rememberPlace(this, consoleSettings, "frmGaugeData", {1200, 800});
    connect(m_sites, &DropDown::currentTextChanged, this, &frmSiteGaugeData::FillDBGrid);
    connect(m_inventory, &QRadioButton::toggled, this, &frmSiteGaugeData::FillDBGrid);
}

// Defined here and not in the header, because the header only declares Grid, and unique_ptr needs
// the full type to delete it.
frmSiteGaugeData::~frmSiteGaugeData() = default;

void frmSiteGaugeData::refresh() {
    whenIdle(this, [this] {
        logErrors("frmSiteGaugeData/FillDBGrid", [this] { m_rows.reload(); });
        // The reload may have taken the last row away or brought a first one, so the button is set
        // anew.
        enableAction();
    });
}

void frmSiteGaugeData::enableAction() {
    m_action->setEnabled(m_inventory->isChecked() && m_rows.hasRow());
}

void frmSiteGaugeData::FillSiteCombobox() {
    m_sites->addItem(text(Text::NoSite));
    logErrors("frmSiteGaugeData/FillSiteCombobox", [this] {
        // The join leaves out sites without a gauge record, and the condition leaves out the
        // reserved site.
        const char *sites =
            "SELECT Site.SiteID, ShortName FROM Site JOIN SiteGauge ON Site.SiteID = SiteGauge.SiteID"
            " WHERE Site.SiteID <> ? ORDER BY Site.SiteID";
        for (const Row &site : m_db.read(sites, ReservedSite))
            m_sites->addItem(site[0].toString() + "     " + site[1].toString());
    });
    m_sites->setCurrentIndex(0);
}

void frmSiteGaugeData::FillDBGrid() {
    const bool inventory = m_inventory->isChecked();
    // The old grid goes before the rows that it shows are closed. The two views have different
    // columns, so the grid is built anew and not refilled.
    m_grid.reset();
    m_rows.close();
    showErrors("frmSiteGaugeData/FillDBGrid", [&] {
        m_rows.open(m_db.edit(
            inventory
                ? "SELECT * FROM SiteTankInventory WHERE SiteID = ? ORDER BY TankID, InventoryDate DESC"
                : "SELECT * FROM SiteTankDeliveries WHERE SiteID = ? ORDER BY TankID, DeliveryDate DESC",
            m_sites->currentText().left(3)));
    });
    m_grid =
        std::make_unique<Grid>("dbgGaugeData", m_rows, inventory ? inventoryColumns() : deliveryColumns());
    m_gridPlace->layout()->addWidget(m_grid.get());
    connect(m_grid.get(), &Grid::doubleClicked, this, &frmSiteGaugeData::ModifyCurrentRow);
    // The shortcut belongs to the grid and goes with it. It works only while the grid itself has
    // the focus, so the space bar still presses buttons elsewhere in the window.
    new QShortcut(Qt::Key_Space, m_grid.get(), this, &frmSiteGaugeData::ModifyCurrentRow, Qt::WidgetShortcut);
    enableAction();
}

void frmSiteGaugeData::ModifyCurrentRow() {
    if (!m_rows.hasRow()) return;
    showErrors("frmSiteGaugeData/ModifyCurrentRow", [this] {
        Recordset &row = m_rows.rows();
        if (m_inventory->isChecked())
            row["UseInRec"] = !row["UseInRec"].toBool();
        else if (m_action->isEnabled())
            correctDelivery(m_db, row, m_sites->currentText(), this);
        else
            return;
        m_rows.save();
    });
    m_rows.cancel();  // what could not be stored
}

void frmSiteGaugeData::DeleteInventoryRecord() {
    // Only a clear Yes deletes; closing the question some other way keeps the reading.
    if (ask(this, text(Text::DeleteReadingQuestion), QMessageBox::Yes | QMessageBox::No,
            QMessageBox::Question, text(Text::DeleteReadingTitle)) != QMessageBox::Yes)
        return;
    // Worked out before the removal, while the position still refers to the doomed row. Position 5
    // leads to 4, and 0 stays at 0. The button then remains enabled only if moveTo succeeds.
    const qint64 before = std::max<qint64>(0, m_rows.position() - 1);
    m_rows.remove();
    m_action->setEnabled(m_rows.moveTo(before));
}

}  // namespace console
