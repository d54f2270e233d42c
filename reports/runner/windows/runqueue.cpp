/*
 * Works through the queued reports one at a time. The run at the front of m_runs is the one under
 * way, and it stays there until finish() takes it off and starts the next. startFirst() turns it
 * into an order and hands that to preview() or print(), each of which sets m_job. The end of the
 * job and an abort by the operator meet in finish(), which logs a failure, settles the windows,
 * answers the caller and may emit idle().
 */
#include "runqueue.h"

#include "frmviewreport.h"
#include "notices.h"
#include "printsetup.h"
#include "texts/runner/requests.h"

#include <algorithm>
#include <QProgressDialog>
#include <QTimer>

namespace runner {

namespace {
constexpr int pagesToKeep = 10;
constexpr int patience = 1500;  // milliseconds without a page until the Cancel window shows

QString titleOf(const Run &run) {
    return (run.errorLog.isEmpty() ? "" : run.errorLog + " - ") + reportName(run.layout);
}

void keepAsLastReport(const Pages &pages, const DataFolder &data) {
    try {
        pages.save(data.lastReport(), pagesToKeep);
    } catch (const Error &error) {
        data.log(error.number(), error.text());
    }
}
}  // namespace

RunQueue::RunQueue() = default;

// Deleting a preview fires the destroyed connection made in finish(), so its pages are still kept
// as the last report.
RunQueue::~RunQueue() {
    for (frmViewReport *preview : m_previews) delete preview;
}

// The size is 1 only if nothing was waiting or running. A second run just queues up until finish()
// reaches it.
void RunQueue::add(const Run &run, const Run::Done &done) {
    m_runs.emplace_back(run, done);
    if (m_runs.size() == 1) startFirst();
    emit changed();
}

bool RunQueue::isBusy() const {
    const auto prints = [](const frmViewReport *preview) { return preview && preview->isPrinting(); };
    return running() || std::ranges::any_of(m_previews, prints);
}

void RunQueue::tellWhenIdle() {
    if (!isBusy()) emit idle();
}

std::unique_ptr<QPrinter> RunQueue::printerForOneRun() const {
    auto printer = PrintSetup::newPrinter();
    if (!m_printFile.isEmpty()) printer->setOutputFileName(m_printFile);
    return printer;
}

void RunQueue::startFirst() {
    const Run &run = *running();
    const ReportOrder order = {
        .layout = run.data.layout(run.layout),
        .database = run.errorLog.isEmpty() ? run.data.database() : run.data.path(run.errorLog),
        .archive = run.archive,
        .criteria = run.criteria,
        .errorLog = run.data.ownLog(),
        .paper = PrintSetup::paper()};
    if (run.print)
        print(run, order);
    else
        preview(run, order);
    // Connected last, because m_job doesn't exist until print() or preview() has made it.
    connect(m_job.get(), &ReportJob::finished, this, [this] { finish(m_job->failure()); });
}

void RunQueue::preview(const Run &run, const ReportOrder &order) {
    m_job = startReport(order);
    m_preview = new frmViewReport(titleOf(run), printerForOneRun());
    // Drops the entries of windows that are gone, which QPointer has set to null.
    std::erase(m_previews, nullptr);
    m_previews.push_back(m_preview);
    const auto showPages = [this] {
        m_preview->setPages(m_job->pages());
        if (m_preview->isHidden()) m_preview->show();
    };
    connect(m_job.get(), &ReportJob::pagesAdded, this, showPages);
    // The job is the timer's context, so the timer dies with it and can't touch the preview of a
    // later run.
    QTimer::singleShot(patience, m_job.get(), showPages);
    connect(m_preview, &frmViewReport::aborted, this, &RunQueue::abort);
    connect(m_preview, &frmViewReport::printed, this, &RunQueue::tellWhenIdle);
}

void RunQueue::print(const Run &run, const ReportOrder &order) {
    // Shared, because the job's function captures the printer by copy and outlives this call.
    const std::shared_ptr<QPrinter> printer = printerForOneRun();
    m_job = std::make_unique<ReportJob>([=](const Progress &progress, const PageNews &news) {
        PrintSetup::requireChosen(*printer);
        const Pages pages = makeReport(order, progress, news);
        if (pages.count() > 0) printPages(pages, *printer, 1, 0, progress);
        return pages;
    });
    if (!run.isOperators) return;
    m_progress = printingNotice(titleOf(run));
    m_progress->setMinimumDuration(patience);
    m_progress->setValue(0);  // starts the delay after which it shows
    // Queued, so that finish() doesn't tear down the job and the window inside the window's own
    // signal. A cancel still queued when the job is destroyed is dropped with it and can't abort
    // the next run.
    connect(
        m_progress.get(), &QProgressDialog::canceled, m_job.get(), [this] { abort(); }, Qt::QueuedConnection);
}

void RunQueue::abort() {
    finish(Error(Run::Aborted, text(Text::UserAborted)));
}

void RunQueue::finish(std::optional<Error> failure) {
    // Copies, since the entry is popped before `done` is called. The pages are likewise fetched
    // before the job goes.
    const auto [run, done] = m_runs.front();
    const Pages pages = m_job->pages();
    m_job.reset();
    if (QProgressDialog *notice = m_progress.release()) {
        notice->reset();        // hides it, or keeps it from showing
        notice->deleteLater();  // it may be the parent of an open message box
    }

    // A run without pages counts as failed even if the job reported no error.
    if (!failure && pages.count() == 0) failure = Error(ERR_NO_REPORT_DATA, text(Text::NoDataReply));
    if (failure)
        run.data.log(failure->number(), failure->text(), failure->number() == Run::Aborted ? "U" : "R");
    if (frmViewReport *preview = std::exchange(m_preview, nullptr); preview && failure) {
        preview->dismiss();
    } else if (preview) {
        preview->complete(pages);
        // Saving waits until the window is destroyed, so of several previews the one closed last
        // supplies the last report.
        connect(preview, &QObject::destroyed, [pages, data = run.data] { keepAsLastReport(pages, data); });
    } else if (!failure) {
        keepAsLastReport(pages, run.data);
    }

    // The next run starts before `done` is called, and idleness is tested after it, so a run that
    // `done` adds holds back idle().
    m_runs.pop_front();
    if (running()) startFirst();
    emit changed();
    done(failure);
    tellWhenIdle();
}

}  // namespace runner
