/*
 * Lets the operator pick a site and, for a restore, a file. The choices go into m_command, the
 * form's own copy, and leave it through chosen(); the form itself sends nothing to a site. A new
 * site makes listFiles() refill the files, and that ends in showChoice(), which decides whether
 * Start can be pressed. m_file and m_browse are set only for restores, so code shared with other
 * commands tests them first. Once the command runs, showProgress() locks the choices.
 */
#include "frmutil.h"

#include "commclient/core/sitejob.h"
#include "domain/protocol.h"
#include "domain/sitecommands.h"
#include "shared/windows/frmr410.h"
#include "texts/commclient/forms.h"

#include <QFileDialog>
#include <QLabel>
#include <QLayout>
#include <QProgressBar>
#include <QPushButton>

namespace commclient {

QString commandTitle(int code) {
    const SiteCommand command = siteCommand(code);
    // A code without an entry among the site commands is titled with its bare protocol message.
    return command ? text(command.title) : protocolMessage(code);
}

static QString fileEntry(const QFileInfo &file) {
    return file.fileName() + "   (" +
           QLocale().toString(file.lastModified(), dateFormat() + ' ' + timeFormat()) + ')';
}

frmUtil::frmUtil(const Command &command, const std::vector<Site> &sites)
    : Form("frmUtil", commandTitle(command.code)),
      m_command(command),
      m_sites(sites),
      m_progress(new QProgressBar) {
    // Must come before the entries are built: site() uses the index in the drop-down as the index
    // in m_sites, so both need the same sites in the same order.
    std::erase_if(m_sites,
                  [&](const Site &site) { return command.code == CMD_ATG_POLL && !site.hasGauge(); });
    std::vector<ListEntry> entries;
    for (const Site &site : m_sites) entries.push_back({site.id + "   " + site.name, site.id});

    LayoutItems choices = {dropDown("cboSite", text(Text::SelectSite), entries).to(m_site).width(44)};
    if (siteCommand(command.code).restores)
        choices.push_back(row({dropDown("cboFile", text(Text::SelectFile)).to(m_file).width(38),
                               button("cmdBrowse", text(Text::Browse), [this] { browse(); }).to(m_browse)}));
    setContent(column({
        column(choices),
        plainText("lblStatus", {}).to(m_status),
        m_progress,
        buttons({okButton("cmdStart", text(Text::Start), [this] { start(); }).to(m_start),
                 cancelButton("cmdCancel", text(Text::Cancel))}),
    }));
    m_progress->setTextVisible(false);
    m_progress->setMaximumHeight(8);
    layout()->setSizeConstraint(QLayout::SetFixedSize);

    // If the command's site isn't listed, a lone site is chosen for the operator; among two or
    // more the choice stays open.
    if (!m_site->select(command.siteId) && m_sites.size() == 1) m_site->setCurrentIndex(0);
    // Connected after the preselection, so that the call below fills the list once, and does so
    // even when no site is selected.
    connect(m_site, &DropDown::currentIndexChanged, this, &frmUtil::listFiles);
    listFiles();
    if (m_start->isEnabled() && !m_file) m_start->setFocus();
}

const Site *frmUtil::site() const {
    return m_site->currentIndex() < 0 ? nullptr : &m_sites[m_site->currentIndex()];
}

void frmUtil::listFiles() {
    if (m_file) m_file->clear();
    if (m_file && site()) {
        for (const QFileInfo &file : SiteJob::backups(m_command, *site()))
            m_file->addItem(fileEntry(file), file.filePath());
        // Offers the last backup, which backups() puts first. Without any files the index stays
        // negative, and showChoice() keeps Start disabled.
        m_file->setCurrentIndex(0);
    }
    showChoice();
}

void frmUtil::browse() {
    auto *files = new QFileDialog(this, windowTitle(), m_command.folder);
    files->setAttribute(Qt::WA_DeleteOnClose);
    files->setFileMode(QFileDialog::ExistingFile);
    connect(files, &QFileDialog::fileSelected, this, [this](const QString &path) {
        // A file that is already listed is only selected, not added twice. The full path is the
        // entry's data, and start() reads it from there. Added files last until another site is
        // chosen, when listFiles() clears them.
        if (m_file->findData(path) < 0) m_file->addItem(fileEntry(QFileInfo(path)), path);
        m_file->select(path);
        showChoice();
    });
    files->open();
}

void frmUtil::showChoice() {
    // Commands without a file list never lack a file, so for them a site is enough.
    const bool lacksFile = m_file && m_file->currentIndex() < 0;
    m_start->setEnabled(site() && !lacksFile);
    if (m_browse) m_browse->setEnabled(site());
    if (m_sites.empty())
        m_status->setText(text(m_command.code == CMD_ATG_POLL ? Text::NoGauges : Text::NoSites));
    else if (m_file && site())
        m_status->setText(text(lacksFile ? Text::NoBackups : Text::RestoreReplaces));
}

void frmUtil::start() {
    // site() isn't tested for null, because showChoice() enables Start only with a site selected.
    m_command.siteId = site()->id;
    if (m_file) m_command.file = m_file->currentData().toString();
    if (m_command.code != CMD_CARD_BACK || !site()->isR410()) return emit chosen(m_command);

    auto *banks = new frmR410(this);
    banks->setAttribute(Qt::WA_DeleteOnClose);
    // A command without banks starts with all fourteen set to Y. An accepted choice is kept in
    // m_command, so a further Start shows it again.
    banks->setR410Banks(m_command.banks.isEmpty() ? QString(14, 'Y') : m_command.banks);
    connect(banks, &QDialog::accepted, this, [this, banks] {
        m_command.banks = banks->R410Banks();
        emit chosen(m_command);
    });
    banks->open();
}

void frmUtil::showProgress(const QString &activity) {
    // Cancel isn't among these, so a running command can still be stopped.
    for (QWidget *control : std::initializer_list<QWidget *>{m_site, m_file, m_browse, m_start})
        if (control) control->setEnabled(false);
    // An empty range makes Qt show a moving bar without a percentage.
    m_progress->setRange(0, 0);
    m_status->setText(activity);
}

bool frmUtil::mayClose(Closing) {
    // Closing only asks. The form stays until Attendant, on hearing this, has dismissed the held
    // command or the link has ended the running one.
    emit cancelled();
    return false;
}

}  // namespace commclient
