/*
 * Lets the operator move reports between the list of those in the menus and the list of those kept
 * out, by button, double click or dragging. These ways all end in transfer, which changes only the
 * lists, so cancelling leaves the database as it was. Each item carries its report's key, from
 * which apply stores the new state in one transaction before it tells the caller. Removed reports
 * whose layout isn't installed stand in a third list, which transfer doesn't touch.
 */
#include "frmaddremovereports.h"

#include "cannedreports.h"
#include "texts/console/common.h"
#include "texts/console/reports.h"

#include <QCoreApplication>
#include <QDropEvent>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

namespace console {

constexpr int KeyRole = Qt::UserRole;

// A report without its layout that isn't yet marked as removed doesn't count here, and is listed
// as in the menus.
static bool isMissing(const CannedRptEntry &report) {
    return report.ReportRemoved && !report.isInstalled();
}

frmAddRemoveReports::frmAddRemoveReports(Workspace &workspace, const Database &db,
                                         std::function<void()> applied, QWidget *parent)
    : Form("frmAddRemoveReports", text(Text::AddRemoveReports), parent),
      m_workspace(workspace),
      m_db(db),
      m_applied(std::move(applied)) {
    std::vector<CannedRptEntry> reports;
    showErrors("frmAddRemoveReports/Form_Load", [&] { reports = cannedReports(m_db); });
    // Reports that belong to no submenu can't appear in one, so there is nothing to choose.
    std::erase_if(reports, [](const CannedRptEntry &report) { return !report.group(); });

    setContent(content(std::ranges::any_of(reports, isMissing)));
    // Comes after setContent, which creates the lists. Where there is no third list, a name that
    // exists takes its place in the order.
    fields().setOrder({"lstSelected", "lstDeselected", m_notInstalled ? "lstNotInstalled" : "lstDeselected",
                       "cmdSelect0", "cmdSelect1", "cmdSelect2", "cmdSelect3", "cmdOK", "cmdCancel",
                       "CmdApply"});
    m_hint->setWordWrap(true);
    m_hint->setMinimumHeight(2 * fontMetrics().lineSpacing());
    for (QListWidget *list : {m_inMenu, m_notInMenu}) {
        list->setSelectionMode(QListWidget::ExtendedSelection);
        list->setDragDropMode(QListWidget::DragDrop);
        // Both need the filter: the focus goes to the list itself, while drops arrive at its
        // viewport.
        list->installEventFilter(this);
        list->viewport()->installEventFilter(this);
        connect(list, &QListWidget::doubleClicked, this, [=, this] { transfer(list, false); });
    }

    for (const CannedRptEntry &report : reports) {
        auto *item = new QListWidgetItem(report.RptName);
        item->setData(KeyRole, report.key);
        if (isMissing(report))
            m_notInstalled->addItem(item);
        else if (report.ReportRemoved)
            m_notInMenu->addItem(item);
        else
            m_inMenu->addItem(item);
    }
    UpdateTransferButtons();
    resize(700, 520);
}

LayoutItem frmAddRemoveReports::content(bool anyMissing) {
    const LayoutItem inMenu = list("lstSelected", Text::InMenu, Text::InMenuHint, m_inMenu);
    LayoutItems others = {list("lstDeselected", Text::NotInMenu, Text::NotInMenuHint, m_notInMenu)};
    if (anyMissing)
        others.push_back(list("lstNotInstalled", Text::NotInstalled, Text::NotInstalledHint, m_notInstalled));

    auto *transfers = new QWidget;
    transfers->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    const auto space = [] { return plainText({}, {}); };
    // The items in braces are made from left to right, so cmdSelect0 to cmdSelect3 are >, <, >>
    // and << in that order.
    layOut(transfers,
           column({space(), transferButton(">", m_inMenu, false), transferButton("<", m_notInMenu, false),
                   space(), transferButton(">>", m_inMenu, true), transferButton("<<", m_notInMenu, true)}));
    return column({
        row({inMenu, transfers, column(others)}),
        group("fraInfo", text(Text::InMenu), {plainText("lblInfo", text(Text::InMenuHint)).to(m_hint)})
            .to(m_info),
        buttons({okButton("cmdOK", text(Text::OK),
                          [this] {
                              // Apply is enabled only by a transfer, so OK without a change writes
                              // nothing. If apply throws, accept isn't reached and the window
                              // stays open.
                              if (m_apply->isEnabled()) apply();
                              accept();
                          }),
                 cancelButton("cmdCancel", text(Text::Cancel)),
                 button("CmdApply", text(Text::Apply), [this] { apply(); }).disabled().to(m_apply)}),
    });
}

LayoutItem frmAddRemoveReports::list(const char *name, TextEntry title, TextEntry hint, QListWidget *&list) {
    list = new QListWidget;
    list->setObjectName(name);
    // Sorting decides where an added item stands, so the place where it was dropped doesn't
    // matter.
    list->setSortingEnabled(true);
    connect(list, &QListWidget::pressed, this, [=, this] {
        m_info->setTitle(text(title));
        m_hint->setText(text(hint));
    });
    return column({plainText({}, text(title)), list});
}

// Takes the member that points to the list, not the list itself, so that a click uses what the
// member holds at that time.
LayoutItem frmAddRemoveReports::transferButton(const QString &caption, QListWidget *&from, bool all) {
    const QString name = "cmdSelect" + QString::number(m_transfers.size());
    // The reference is good only until the next emplace_back, which may move the pairs, so the
    // button has to be stored in it before another is added.
    QPushButton *&pressed = m_transfers.emplace_back(nullptr, &from).first;
    return button(name, caption, [this, &from, all] { transfer(from, all); }).width(4).to(pressed);
}

QListWidget *frmAddRemoveReports::otherThan(const QListWidget *list) const {
    return list == m_inMenu ? m_notInMenu : m_inMenu;
}

// The filter sits on four objects, the two lists and their viewports, so whatever isn't the first
// list's belongs to the second. Only a drop is held back from the widgets.
bool frmAddRemoveReports::eventFilter(QObject *watched, QEvent *event) {
    QListWidget *list = watched == m_inMenu || watched == m_inMenu->viewport() ? m_inMenu : m_notInMenu;
    QListWidget *other = otherThan(list);
    if (event->type() == QEvent::FocusIn && list->count() > 0) {
        // Only the list that has the focus keeps a selection, so it is clear which items are
        // meant.
        other->clearSelection();
    } else if (event->type() == QEvent::FocusIn) {
        const bool isClick = static_cast<QFocusEvent *>(event)->reason() == Qt::MouseFocusReason;
        if (isClick && other->count() > 0) other->setFocus();  // the Tab key must get past it
    } else if (event->type() == QEvent::Drop) {
        auto *drop = static_cast<QDropEvent *>(event);
        // Items dropped on the list they came from, or dragged in from elsewhere, change nothing.
        if (drop->source() == other) transfer(other, false);
        drop->ignore();       // the lists would copy or move once more
        QDragLeaveEvent end;  // clears the line that showed the place
        QCoreApplication::sendEvent(list->viewport(), &end);
        return true;
    }
    return false;
}

void frmAddRemoveReports::transfer(QListWidget *from, bool all) {
    QListWidget *to = otherThan(from);
    to->clearSelection();
    int place = 0;
    // Every text contains the empty one, so the search finds the whole list. The result is a list
    // of its own, and taking items out doesn't disturb the loop.
    for (QListWidgetItem *item : all ? from->findItems({}, Qt::MatchContains) : from->selectedItems()) {
        place = from->row(item);
        // takeItem gives up the ownership of the item and addItem takes it over, along with the
        // key.
        to->addItem(from->takeItem(place));
    }
    if (!all) {
        QListWidget *next = from->count() > 0 ? from : to;
        // The item that moved up into the gap is selected next. Taking row 2 of five selects row 2
        // again; taking row 4 leaves four items, so it selects row 3. Once the list is empty, the
        // first row of the other one is chosen.
        next->setCurrentRow(next == from ? std::min(place, from->count() - 1) : 0,
                            QItemSelectionModel::ClearAndSelect);
        if (next == to) to->setFocus();
    }
    UpdateTransferButtons();
    m_apply->setEnabled(true);
}

void frmAddRemoveReports::UpdateTransferButtons() {
    for (const auto &[button, from] : m_transfers) button->setEnabled((*from)->count() > 0);
}

void frmAddRemoveReports::apply() {
    // An update that throws leaves before the commit, so the menus aren't reloaded and Apply stays
    // enabled for another try.
    Transaction transaction(m_workspace);
    for (const QListWidget *list : {m_inMenu, m_notInMenu})
        for (int row = 0; row < list->count(); ++row)
            setReportRemoved(m_db, list->item(row)->data(KeyRole).toInt(), list == m_notInMenu);
    transaction.commit();
    m_applied();
    m_apply->setEnabled(false);
}

}  // namespace console
