#include "frmviewreport.h"

#include "notices.h"
#include "platform/reports/pageview.h"
#include "platform/reports/printing.h"
#include "platform/reports/reportjob.h"
#include "texts/runner/windows.h"

#include <QPrintDialog>
#include <QPrinter>
#include <QProgressDialog>
#include <QPushButton>
#include <QScopedValueRollback>

namespace runner {

frmViewReport::frmViewReport(const QString &title, std::unique_ptr<QPrinter> printer)
    : ReportWindow("frmViewReport", title,
                   {button("cmdPrint", text(Text::PrintPages), [this] { print(); }).disabled()}),
      m_printer(std::move(printer)),
      m_print(findChild<QPushButton *>("cmdPrint")) {
    setAttribute(Qt::WA_DeleteOnClose);
    setCursor(Qt::BusyCursor);
    view().setPlaceholder(text(Text::Preparing));
}

frmViewReport::~frmViewReport() = default;

void frmViewReport::complete(const Pages &pages) {
    m_state = Complete;
    setPages(pages);
    unsetCursor();
    m_print->setEnabled(true);
    show();
}

void frmViewReport::dismiss() {
    m_state = Dismissed;
    if (!m_isAsking) close();
}

bool frmViewReport::mayClose(Closing closing) {
    if (m_state != Loading) return true;
    const QScopedValueRollback asking(m_isAsking, true);
    const bool closes =
        closing == Closing::BySessionEnd ||
        ask(this, text(Text::ReallyAbort), QMessageBox::Yes | QMessageBox::No, QMessageBox::Information,
            withoutAccessKey(text(Text::Cancel))) == QMessageBox::Yes;
    if (closes && m_state == Loading) emit aborted();
    return closes || m_state == Dismissed;
}

void frmViewReport::print() {
    m_isPrinting = true;
    askAndPrint();
    m_isPrinting = false;
    emit printed();
}

void frmViewReport::askAndPrint() {
    const int count = view().pages().count();
    m_printer->setCopyCount(1);  // the last print's choices would go unseen
    m_printer->setPrintRange(QPrinter::AllPages);
    QPrintDialog dialog(m_printer.get(), this);
    dialog.setOptions(QPrintDialog::PrintPageRange | QPrintDialog::PrintCurrentPage |
                      QPrintDialog::PrintCollateCopies);
    dialog.setMinMax(1, count);
    dialog.setFromTo(1, count);
    // Pages go out as one range, in their order.
    for (const char *name : {"pagesRadioButton", "pagesLineEdit", "reverse"})
        if (auto *option = dialog.findChild<QWidget *>(name)) option->hide();
    if (dialog.exec() != QDialog::Accepted) return;

    int first = 1, last = count;
    if (dialog.printRange() == QPrintDialog::CurrentPage) first = last = view().currentPage();
    if (dialog.printRange() == QPrintDialog::PageRange) first = dialog.fromPage(), last = dialog.toPage();
    if (const std::optional<Error> failure = printRange(first, last)) tellFailedRun(this, *failure);
}

std::optional<Error> frmViewReport::printRange(int first, int last) {
    const auto notice = printingNotice(windowTitle(), this);
    const ReportJob job([=, this, pages = view().pages()](const Progress &progress, const PageNews &) {
        printPages(pages, *m_printer, first, last, progress);
        return Pages();
    });
    connect(&job, &ReportJob::finished, notice.get(), &QDialog::accept);
    notice->exec();
    return job.failure();  // destroying a job that still runs cancels it
}

}  // namespace runner
