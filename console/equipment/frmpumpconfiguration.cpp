/*
 * Lists the pumps of a site with the tank on each hose, and edits one pump at a time in a panel
 * below. ShowEditPanel() switches between two states: either the list and its buttons are usable,
 * or the panel is. m_edited carries the stored number of the pump from add() or edit() to save(),
 * which decides by it between adding and changing. SitePumps does the storing, after which the
 * list is built again from it.
 */
#include "frmpumpconfiguration.h"

#include "console/shell/common.h"
#include "console/shell/plainlist.h"
#include "console/sites/serialsettings.h"
#include "siteline.h"
#include "texts/console/editor.h"
#include "texts/console/equipment.h"

#include <QGroupBox>
#include <QHeaderView>
#include <QLayout>
#include <QPushButton>

namespace console {

frmPumpConfiguration::frmPumpConfiguration(const Database &db, const QString &siteId, const QString &siteName,
                                           QWidget *parent)
    : Form("frmPumpConfiguration", text(Text::PumpsTitle), parent),
      m_site(db, siteId),
      m_tanks(m_site.tanks()) {
    // Column 0 is the pump, so the hose with index 0 belongs in column 1. LoadPumpListView()
    // relies on this shift.
    QStringList titles = {text(Text::PumpColumn)};
    for (int hose = 1; hose <= Pump::Hoses; ++hose) titles << text(Text::HoseColumn).arg(hose);
    m_list = plainList("lvwPumps", titles);
    m_list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    m_list->header()->setMinimumSectionSize(fontMetrics().horizontalAdvance('0') * 8);
    m_list->setMinimumSize(fontMetrics().horizontalAdvance('0') * 105, fontMetrics().lineSpacing() * 11);
    setContent(content(siteName));
    // Ties the window to the size hint of its content, so the user can't resize it.
    layout()->setSizeConstraint(QLayout::SetFixedSize);
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, &frmPumpConfiguration::edit);
    connect(m_list, &QTreeWidget::currentItemChanged, this, &frmPumpConfiguration::showSelected);
    // The list comes first, because ShowEditPanel() enables Edit and Delete according to the
    // selected pump.
    LoadPumpListView({});
    ShowEditPanel(false);
}

LayoutItem frmPumpConfiguration::content(const QString &siteName) {
    return column({
        siteLine(siteName),
        m_list,
        row({
            button("pbAdd", text(Text::AddButton), [this] { add(); }).to(m_add),
            button("pbEdit", text(Text::EditButton), [this] { edit(); }).to(m_edit),
            button("pbDelete", text(Text::Delete), [this] { remove(); }).to(m_delete),
            buttons({cancelButton("pbCancel", text(Text::Close)).to(m_close)}),
        }),
        editPanel(),
    });
}

LayoutItem frmPumpConfiguration::editPanel() {
    // The blank tank with an empty id stands for a hose without a tank.
    std::vector<ListEntry> numbers, tanks = {{"", ""}};
    for (const QString &number : SitePumps::numbers()) numbers.push_back({number, number});
    for (const SitePumps::Tank &tank : m_tanks) tanks.push_back({tankText(tank.id), tank.id});

    LayoutItems halves[2];
    // Integer division spreads the hoses over two columns. If Hoses were 8, indexes 0 to 3 would
    // give 0 and 4 to 7 would give 1.
    for (int hose = 0; hose < Pump::Hoses; ++hose)
        halves[2 * hose / Pump::Hoses].push_back(
            dropDown(QString("cmbHoses%1").arg(hose), text(Text::HoseLabel).arg(hose + 1), tanks)
                .width(31)
                .to(m_hoses[hose]));
    return group(
               "fraEdit", {},
               {
                   row({column({dropDown("cmbPumps", text(Text::PumpLabel), numbers).width(6).to(m_number)}),
                        column(halves[0]), column(halves[1])}),
                   buttons({button("pbSave", text(Text::SaveButton), [this] { save(); }),
                            cancelButton("pbCancelEdit", text(Text::Cancel), [this] { ShowEditPanel(false); })
                                .to(m_cancelEdit)}),
               })
        .to(m_panel);
}

QString frmPumpConfiguration::tankText(const QString &id) const {
    if (id.isEmpty()) return {};
    const auto tank = std::ranges::find(m_tanks, id, &SitePumps::Tank::id);
    // A tank that isn't among the site's tanks is still shown by its id, with nothing after the
    // dash.
    return "Tank " + id + " - " + (tank == m_tanks.end() ? QString() : tank->product);
}

const Pump *frmPumpConfiguration::selected() const {
    const int row = m_list->currentIndex().row();
    // Works because list rows and m_pumps have the same order. The pointer is good only until
    // LoadPumpListView() replaces the vector.
    return row < 0 ? nullptr : &m_pumps[row];
}

void frmPumpConfiguration::LoadPumpListView(const QString &select) {
    m_list->clear();
    // Must be filled before the rows are added: setCurrentItem() below triggers showSelected(),
    // which looks up the pump in m_pumps by its row.
    m_pumps = m_site.all();
    for (const Pump &pump : m_pumps) {
        auto *row = new QTreeWidgetItem(m_list, {pump.number});
        for (int hose = 0; hose < Pump::Hoses; ++hose) row->setText(hose + 1, tankText(pump.tanks[hose]));
        // Ends on the last pump that isn't above the wanted number, or else on the first. With 01,
        // 02 and 04 listed, asking for the deleted 03 selects 02, and an empty number selects 01.
        if (pump.number <= select || !m_list->currentItem()) m_list->setCurrentItem(row);
    }
}

/// The panel keeps its place while it is locked, so that the window keeps its size.
void frmPumpConfiguration::ShowEditPanel(bool on) {
    // Puts the selected pump back into the panel, which discards what was typed before a cancel.
    if (!on) showSelected();
    m_panel->setEnabled(on);
    m_list->setEnabled(!on);
    m_add->setEnabled(!on);
    m_close->setEnabled(!on);
    m_edit->setEnabled(!on && selected());
    m_delete->setEnabled(!on && selected());
    // The way out becomes the default button and gets the focus, so pressing Enter right after the
    // panel opens cancels instead of saving.
    QPushButton *wayOut = on ? m_cancelEdit : m_close;
    wayOut->setDefault(true);
    wayOut->setFocus();
}

void frmPumpConfiguration::add() {
    const QString number = m_site.FirstFreePump();
    if (number.isEmpty()) return showMessage(this, text(Text::NoFreePump), QMessageBox::NoIcon);
    // The empty number tells save() that this is a new pump.
    m_edited.clear();
    showPump(Text::AddPump, {number});
    ShowEditPanel(true);
}

void frmPumpConfiguration::edit() {
    if (!selected()) return;
    // The panel already shows this pump, because it follows the selection. The stored number is
    // kept apart since the user may choose another one in the panel.
    m_edited = selected()->number;
    ShowEditPanel(true);
}

void frmPumpConfiguration::showSelected() {
    showPump(Text::EditPump, selected() ? *selected() : Pump());
}

void frmPumpConfiguration::showPump(TextEntry caption, const Pump &pump) {
    m_panel->setTitle(text(caption));
    selectOrFirst(*m_number, pump.number);
    for (int hose = 0; hose < Pump::Hoses; ++hose) selectOrFirst(*m_hoses[hose], pump.tanks[hose]);
}

void frmPumpConfiguration::save() {
    Pump pump{m_number->currentText()};
    for (int hose = 0; hose < Pump::Hoses; ++hose) pump.tanks[hose] = m_hoses[hose]->currentData().toString();
    // Only a number that belongs to a different stored pump is a conflict. Saving 02 as 02 asks
    // nothing, and changing 02 to an existing 05 asks before overwriting, while a new pump can't
    // take an existing number at all.
    if (pump.number != m_edited && m_site.has(pump.number)) {
        if (m_edited.isEmpty()) return showMessage(this, text(Text::PumpExists));
        if (ask(this, text(Text::OverwritePumpQuestion).replace('#', '#' + pump.number)) != QMessageBox::Yes)
            return;
    }
    showErrors("frmPumpConfiguration/ServRowInDB", [&] {
        if (m_edited.isEmpty())
            m_site.add(pump);
        else
            m_site.change(m_edited, pump);
        // Reloading and locking the panel belong to the guarded step: if storing throws, the panel
        // stays open with the entries.
        LoadPumpListView(pump.number);
        ShowEditPanel(false);
    });
}

void frmPumpConfiguration::remove() {
    if (!selected() || ask(this, text(Text::DeleteRecordQuestion)) != QMessageBox::Yes) return;
    // Copied, because the reload below replaces the vector that selected() points into. The number
    // then also picks the neighbour to select once the pump is gone.
    const QString number = selected()->number;
    showErrors("frmPumpConfiguration/ServRowInDB", [&] { m_site.remove(number); });
    LoadPumpListView(number);
    ShowEditPanel(false);
}

}  // namespace console
