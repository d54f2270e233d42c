/*
 * Asks for the R410 sites and banks to import, then starts the work on the files behind them. The
 * last function reads the sites from the database, runs the dialog on them and hands the chosen
 * files to ImportBanks. The dialog keeps its answers in m_sites, but its check boxes show a single
 * site, that of m_current. The boxes must therefore be saved into that site before m_current moves
 * on or m_sites is used, or the operator's latest choices are lost.
 */
#include "bankwizard.h"

#include "converter/core/messages.h"
#include "platform/system/files.h"
#include "texts/converter/cards.h"

#include <QApplication>
#include <QHeaderView>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTreeWidget>

namespace converter {

namespace {
// The index is the bank number that also picks the box, the place in BankMask and the file, so the
// order must stay: bank 3 is "3000 - 3999".
constexpr const char *bankCaptions[] = {"0001 - 0999",   "1000 - 1999",  "2000 - 2999",   "3000 - 3999",
                                        "4000 - 4999",   "5000 - 5999",  "6000 - 6999",   "7000 - 7999",
                                        "8000 - 8999",   "9000 - 9999",  "A (000 - 063)", "B (064 - 127)",
                                        "C (128 - 191)", "D (192 - 250)"};
}

frmR410::frmR410(const R410ImportSites &sites, const QString &folder, QWidget *parent)
    : Wizard("frmR410", text(Text::R410ImportOptions), parent), m_sites(sites), m_folder(folder) {
    setPages({sitesPage(), group("fraSummary", text(Text::BanksSummary),
                                 {notesField("txtSummary", {}).readOnly().to(m_summary)})},
             "OK", [this] { accept(); });

    // The rows follow the order of m_sites, so a row number is also an index into it. They are
    // filled before the signals are connected, since setting a check state would otherwise call
    // siteTicked.
    for (const R410ImportSite &site : sites)
        (new QTreeWidgetItem(m_list, {site.SiteCode, site.name}))->setCheckState(0, Qt::Unchecked);
    connect(m_list, &QTreeWidget::currentItemChanged, this,
            [this](QTreeWidgetItem *item) { showSite(m_list->indexOfTopLevelItem(item)); });
    connect(m_list, &QTreeWidget::itemChanged, this,
            [this](QTreeWidgetItem *item) { siteTicked(m_list->indexOfTopLevelItem(item)); });
    connect(m_all, &QAbstractButton::toggled, this, &frmR410::showBanks);
    // With m_current still -1, this makes showSite load the first site without saving boxes that
    // nobody has filled yet. It has to come after the connections and needs at least one site.
    m_list->setCurrentItem(m_list->topLevelItem(0));
}

LayoutItem frmR410::sitesPage() {
    m_list = new QTreeWidget;
    m_list->setObjectName("lvwSites");
    m_list->setRootIsDecorated(false);
    m_list->setHeaderLabels({"Site ID", "Site Name"});
    m_list->header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    m_list->setMinimumWidth(fontMetrics().averageCharWidth() * 36);

    // With an odd count the right column gets the extra box: 5 banks from 0 put 0 and 1 on the
    // left and 2 to 4 on the right.
    const auto twoColumns = [this](int first, int count) {
        LayoutItems left, right;
        for (int i = 0; i < count / 2; ++i) left.push_back(bankBox(first + i));
        for (int i = count / 2; i < count; ++i) right.push_back(bankBox(first + i));
        return row({column(left), column(right)});
    };
    constexpr int cardBanks = R410ImportSite::CardBanks, accountBanks = R410ImportSite::Banks - cardBanks;
    // The alignment can only be set through a QLabel, while the member is a plain QWidget, hence
    // the local pointer.
    QLabel *noBanks;
    const LayoutItem banks =
        group("fraBanks", text(Text::SelectBanks),
              {checkBox("chkBanks", text(Text::ImportAllBanks)).to(m_all),
               group("fraBank0", text(Text::CardBanks), {twoColumns(0, cardBanks)}).to(m_cardBanks),
               plainText("lblNoBanksAvailable", text(Text::SiteHasNoBanks)).to(noBanks).hidden(),
               group("fraBank1", text(Text::AccountBanks), {twoColumns(cardBanks, accountBanks)})
                   .to(m_accountBanks)});
    noBanks->setAlignment(Qt::AlignCenter);
    noBanks->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    m_noBanks = noBanks;
    return page({row({group("fraSites", text(Text::SelectSites), {m_list}), banks})});
}

LayoutItem frmR410::bankBox(int bank) {
    return checkBox("chkBank" + QString::number(bank), bankCaptions[bank]).to(m_banks[bank]);
}

// Saves the boxes of the site that is left, then loads those of the new one. A row below 0 means
// that no item is current.
void frmR410::showSite(int row) {
    if (row < 0 || row == m_current) return;
    SaveCurrentSiteBanks();
    // This must precede the change of m_all, whose toggled signal runs showBanks at once, and that
    // looks up files by m_current.
    m_current = row;
    m_all->setChecked(m_sites[row].AllBanks);
    for (int bank = 0; bank < R410ImportSite::Banks; ++bank)
        m_banks[bank]->setChecked(m_sites[row].BankMask[bank] == 'Y');
    // Needed even if m_all did not change and sent no signal. It also clears banks of the mask
    // that have no file.
    showBanks();
}

// Brings the boxes in line with the files that exist and with m_all. It can run repeatedly, as it
// only builds on the present state of the boxes.
void frmR410::showBanks() {
    const bool all = m_all->isChecked(), any = AnyBankAvailable();
    for (int bank = 0; bank < R410ImportSite::Banks; ++bank) {
        const bool available = isAvailable(bank);
        // With all banks chosen, the boxes are really ticked though their frames are disabled, so
        // the mask can be read from them. They stay ticked when m_all is switched off again.
        m_banks[bank]->setChecked(available && (all || m_banks[bank]->isChecked()));
        m_banks[bank]->setEnabled(available);
    }
    for (QWidget *frame : {m_cardBanks, m_accountBanks}) {
        frame->setEnabled(!all);
        frame->setVisible(any);
    }
    m_all->setVisible(any);
    m_noBanks->setVisible(!any);
}

// Makes the ticked site the current one first, so that AnyBankAvailable looks at its files and not
// at those of the site shown before. A site without files loses the tick again.
void frmR410::siteTicked(int row) {
    m_list->setCurrentItem(m_list->topLevelItem(row));
    if (AnyBankAvailable()) return;
    tick(row, false);
    showMessage(this, text(Text::SelectAnotherSite));
}

/// A site without a chosen bank loses its tick.
void frmR410::SaveCurrentSiteBanks() {
    if (m_current < 0) return;
    R410ImportSite &site = m_sites[m_current];
    // The banks are kept for an unticked site too, so they are back when the operator returns to
    // it. Only Selected depends on the tick: a ticked site whose mask is all 'N' is not selected.
    site.AllBanks = m_all->isChecked();
    for (int bank = 0; bank < site.Banks; ++bank)
        site.BankMask[bank] = m_banks[bank]->isChecked() ? 'Y' : 'N';
    site.Selected = isTicked(m_current) && site.BankMask.contains('Y');
    tick(m_current, site.Selected);
}

// Checks the ticks twice, because saving can take away the tick of the current site.
bool frmR410::mayGoOn(int) {
    if (!isAnyTicked()) {
        showMessage(this, text(Text::SelectASite));
        return false;
    }
    SaveCurrentSiteBanks();
    if (!isAnyTicked()) {
        // Only the current site can have lost its tick just now, so it was the last one. It gets
        // the tick back, and the operator needs only to choose a bank.
        tick(m_current, true);
        showMessage(this, text(Text::SelectABank));
        return false;
    }
    m_summary->setPlainText(BuildSummary(m_sites));
    return true;
}

// Needs a current site, since the file name comes from m_sites[m_current].
bool frmR410::isAvailable(int bank) const {
    return fileExists(joinPath(m_folder, m_sites[m_current].file(bank).name));
}

bool frmR410::AnyBankAvailable() const {
    for (int bank = 0; bank < R410ImportSite::Banks; ++bank)
        if (isAvailable(bank)) return true;
    return false;
}

bool frmR410::isTicked(int row) const {
    return m_list->topLevelItem(row)->checkState(0) == Qt::Checked;
}

bool frmR410::isAnyTicked() const {
    // The iterator stops at the first checked item, and gives a null pointer if there is none.
    return *QTreeWidgetItemIterator(m_list, QTreeWidgetItemIterator::Checked) != nullptr;
}

void frmR410::tick(int row, bool on) {
    // Without the blocker, itemChanged would call siteTicked, which changes the current site and
    // may show a message.
    const QSignalBlocker notByTheOperator(m_list);
    m_list->topLevelItem(row)->setCheckState(0, on ? Qt::Checked : Qt::Unchecked);
}

ImportResult ImportR410CardsAndAccounts(const ImportJob &job, const RunWork &run) {
    const ImportResult cancelled = failed(failure(Text::Cancelled));
    QWidget *caller = QApplication::activeWindow();
    R410ImportSites sites;
    try {
        sites = readR410Sites(Workspace().open(job.database()), job.R410SystemVersion);
    } catch (const Error &error) {
        // A bad network number is explained to the operator here and ends as a cancel. Other
        // errors go back to the caller with their own number and the name of the database.
        if (error.number() != Text::BadNetworkNumber.number)
            return {error.number(),
                    text(Text::DatabaseUnreadable) + job.database() + " (" + error.text() + ")."};
        showMessage(caller, error.text(), QMessageBox::Critical);
        return cancelled;
    }
    // Missing files take precedence: if there are neither files nor sites, the message is the one
    // about the files. Past this point the list has the one site that the wizard requires.
    if (const bool hasFiles = hasBankFiles(job.HFWDBPath); !hasFiles || sites.empty()) {
        showMessage(caller, text(hasFiles ? Text::NoR410Sites : Text::NoBankFiles), QMessageBox::Warning);
        return cancelled;
    }

    frmR410 wizard(sites, job.HFWDBPath, caller);
    if (wizard.exec() != QDialog::Accepted) return cancelled;
    const std::vector<BankFile> files = chosenFiles(wizard.SitesForImport());
    return run(Text::ImportingCards, true,
               [&](Progress &progress) { return ImportBanks(job, files, progress); });
}

}  // namespace converter
