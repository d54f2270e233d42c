/*
 * Asks for a day, has the data up to it moved into the archive and reports how that ended. OK
 * checks the day, locks the inputs and runs ExecuteArchive() inside the work panel, which supplies
 * the progress object. The dialog closes itself after the run, whether that was completed,
 * cancelled or failed.
 */
#include "frmarchive.h"

#include "archiving.h"
#include "console/shell/common.h"
#include "texts/console/config.h"
#include "workpanel.h"

#include <QDir>
#include <QLabel>
#include <QPushButton>

namespace console {

frmArchive::frmArchive(const Database &db, const QString &mainPath, QWidget *parent)
    : Form("frmArchive", text(Text::ArchiveTitle), parent), m_mainPath(mainPath), m_work(new WorkPanel) {
    // Stays a null date when reading fails. Its text is then empty, and the dialog opens all the
    // same.
    QDate lastArchive;
    showErrors("frmArchive/GetLastTimeArchiveDate", [&] { lastArchive = lastArchiveDate(db); });
    const QString path = archivePath(m_mainPath);
    QLabel *explanation;
    setContent(column({
        column({plainText("lblLabel0", text(Text::ArchiveExplanation) + "\n\n" + text(Text::ArchiveWarning))
                    .to(explanation)}),
        plainText("lblLabel2", shortenedPath(path)).labelled(text(Text::ArchiveDatabase)).tip(path),
        plainText("lblLabel4", lastArchive.toString("MM/dd/yy")).labelled(text(Text::LastArchive)),
        dateField("dtpArchive", text(Text::ArchiveThrough)).to(m_through),
        column({m_work}),
        buttons({okButton("cmdOK", text(Text::OK), [this] { cmdOK_Click(); }).to(m_ok),
                 cancelButton("cmdCancel", text(Text::Cancel))}),
    }));
    explanation->setWordWrap(true);
    explanation->setMinimumWidth(fontMetrics().averageCharWidth() * 64);
    const QDate today = QDate::currentDate();
    // Gives the last day of the previous month: 15 March less 15 days is the end of February.
    m_through->setValue(today.addDays(-today.day()));
}

void frmArchive::cmdOK_Click() {
    const QDate through = m_through->date();
    if (through > QDate::currentDate()) {
        showMessage(this, text(Text::ArchiveDayInFuture), QMessageBox::Warning);
        return returnTo(m_through);
    }
    // Neither is enabled again, as accept() follows every run; another try needs a new dialog.
    m_ok->setEnabled(false);
    m_through->setEnabled(false);
    showErrors("frmArchive/ExecuteArchive", [&] { archive(through); });
    accept();
}

void frmArchive::archive(QDate through) {
    ArchiveResult result;
    m_work->run(text(Text::CheckingArchive),
                [&](Progress &progress) { result = ExecuteArchive(m_mainPath, through, progress); });
    if (result.cancelled) return showMessage(this, text(Text::ArchiveCancelled).arg(result.moved));
    m_work->showOutcome(text(Text::ArchiveCompleted));
    if (result.stayed > 0)
        showMessage(this, text(Text::ArchiveRowsStayed).arg(result.stayed), QMessageBox::Warning);
    else
        waitFor(1000);
}

// During a run, closing only requests the cancellation and is refused; cmdOK_Click() closes the
// dialog once the run has returned.
bool frmArchive::mayClose(Closing) {
    m_work->cancel();
    return !m_work->isRunning();
}

QString shortenedPath(const QString &path) {
    constexpr int longest = 36;
    if (path.size() <= longest) return path;
    const QChar separator = QDir::separator();
    // Folders are dropped from the front until the rest fits or is a bare file name. With / as
    // separator, C:/Users/Public/Documents/Console/Data/archive.db shrinks from 49 characters to
    // 46, 40 and then 33, giving C:/../Documents/Console/Data/archive.db. The limit holds for the
    // rest, not for the start put before it.
    QString rest = path;
    while (rest.size() > longest && rest.contains(separator)) rest = rest.section(separator, 1);
    return path.left(path.indexOf(separator) + 1) + ".." + separator + rest;
}

}  // namespace console
