/*
 * Lets the operator choose sites for three kinds of event and keeps the choice in the event's
 * Parameters, as a comma-separated list of IDs or as the text for all sites. The kind decides
 * which sites are listed, which options show and what Options means: the banks for a card backup,
 * otherwise the number of files to keep and, for a poll, its flags. Call readDatabase and setKind
 * before load, because load uses the sites and the kind, and setKind clears the choice.
 */
#include "sitepage.h"

#include "shared/windows/frmr410.h"
#include "texts/scheduler/editor.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QTreeWidget>

namespace scheduler {

SitePage::SitePage() : m_list(newList("lvwSites", {"Site ID", "Site Name"})) {
    setContent(column({
        group("fraSite", text(Text::SiteSelection),
              {m_list, row({checkBox("chkAllSites", text(Text::SelectAll)).to(m_all),
                            buttons({button("cmdR410", text(Text::R410Options), [this] { chooseBanks(); })
                                         .to(m_banksButton)})})}),
        group("fraPoll", text(Text::PollOptions),
              {
                  checkBox("chkImportTransactions", text(Text::ImportOnFailure)).to(m_import),
                  checkBox("chkDisableCardsUpdate", text(Text::DisableCardUpdates))
                      .hidden()  // card updates aren't offered; what an event says of them is kept
                      .to(m_noCardUpdates),
                  checkBox("chkPollTankGauge", text(Text::PollGaugeToo)).to(m_gauge),
              })
            .to(m_pollOptions),
    }));
    // The header reports clicks only when its sections are clickable. IDs sort as text, so "10"
    // comes before "9", and the order of the rows is also the order in which chosenSites joins
    // them.
    m_list->header()->setSectionsClickable(true);
    connect(m_list->header(), &QHeaderView::sectionClicked, this,
            [this](int column) { m_list->sortItems(column, Qt::AscendingOrder); });
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &Page::changed);
    connect(m_all, &QCheckBox::toggled, this, [this](bool all) {
        if (all) m_list->clearSelection();
        m_list->setEnabled(!all);
    });
}

void SitePage::readDatabase(const Database &db) {
    m_settings = GetSystemSettings(db);
    // The full list is read whatever the kind is; LoadSiteList leaves out sites without a gauge,
    // so a change of kind needs no new read.
    m_sites = sitesFor(Kind::Poll, db);
    // The choice is collected before LoadSiteList clears the rows, and IDs that the new database
    // lacks fall away.
    LoadSiteList(chosenSites());
}

void SitePage::setKind(Kind kind) {
    m_kind = kind;
    m_pollOptions->setVisible(kind == Kind::Poll);
    m_noCardUpdates->setChecked(true);
    LoadSiteList({});
}

// For "3,7" it selects the rows 3 and 7. The text for all sites matches no list of IDs but ticks
// the box, whose handler clears the selection and disables the list.
void SitePage::LoadSiteList(const QString &chosen) {
    const QStringList ids = chosen.split(',');
    m_list->clear();
    for (const Site &site : m_sites)
        if (m_kind != Kind::Gauge || site.hasGauge)
            (new QTreeWidgetItem(m_list, {site.id, site.name}))->setSelected(ids.contains(site.id));
    m_all->setEnabled(m_list->topLevelItemCount() > 0);
    // This comes after the rows are selected; unticking the box only enables the list again and
    // leaves their selection alone.
    m_all->setChecked(chosen == text(Text::AllSites));
    m_banksButton->setVisible(m_kind == Kind::CardsBackup && m_settings.AnyR410);
}

QString SitePage::chosenSites() const {
    if (m_all->isChecked()) return text(Text::AllSites);
    QStringList ids;
    for (QTreeWidgetItemIterator site(m_list, QTreeWidgetItemIterator::Selected); *site; ++site)
        ids += (*site)->text(0);
    return ids.join(',');
}

void SitePage::load(const KELTEvent &event) {
    LoadSiteList(event.Parameters);
    if (m_kind == Kind::CardsBackup) m_banks = event.Options;
    if (m_kind != Kind::Poll) return;
    m_import->setChecked(event.Options.contains('P'));
    // The box says the opposite of the flag: "C" in Options means that card updates are on.
    m_noCardUpdates->setChecked(!event.Options.contains('C'));
    m_gauge->setChecked(event.PollATG);
}

// With 5 files to keep, a poll that imports on failure and leaves card updates off gets "5,P".
// PollATG is written for polls only, so other kinds leave it as it was.
void SitePage::store(KELTEvent &event) const {
    event.Parameters = chosenSites();
    event.Options = m_kind == Kind::CardsBackup ? m_banks : QString::number(m_settings.filesToKeep());
    if (m_kind != Kind::Poll) return;
    if (m_import->isChecked()) event.Options += ",P";
    if (!m_noCardUpdates->isChecked()) event.Options += ",C";
    event.PollATG = m_gauge->isChecked();
}

// An empty list is never complete, even when the box for all sites is ticked.
bool SitePage::IsSelectionComplete() const {
    return m_list->topLevelItemCount() > 0 && !chosenSites().isEmpty();
}

void SitePage::chooseBanks() {
    frmR410 dialog(this);
    dialog.setR410Banks(m_banks);
    dialog.exec();
    // exchange returns the old banks, so changed is emitted only when they differ. The result of
    // exec isn't looked at; what R410Banks returns is taken.
    if (std::exchange(m_banks, dialog.R410Banks()) != dialog.R410Banks()) emit changed();
}

}  // namespace scheduler
