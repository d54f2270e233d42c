/*
 * Runs the work on one thread and posts copies of its pages and its outcome to the object's own
 * thread, so that m_pages, m_failure and m_running change only there.
 */
#include "reportjob.h"

#include <QDeadlineTimer>

ReportJob::ReportJob(Work work) : m_thread(&ReportJob::run, this, std::move(work)) {}

ReportJob::~ReportJob() {
    m_progress.requestCancel();
    // Joining keeps `this` valid for as long as run() uses it.
    m_thread.join();
}

void ReportJob::run(const Work &work) {
    QDeadlineTimer quiet;  // the window hears of the first page at once, then ten times a second
    const auto tell = [&](const Pages &pages) {
        if (!quiet.hasExpired()) return;
        quiet.setRemainingTime(100);
        QMetaObject::invokeMethod(this, [this, pages] {
            m_pages = pages;
            emit pagesAdded();
        });
    };

    std::optional<Error> failure;
    try {
        const Pages whole = work(m_progress, tell);
        // An expired timer lets the whole report through even within the 100 ms.
        quiet = {};
        if (whole.count()) tell(whole);
    } catch (const Error &error) {
        failure = error;
    } catch (const std::exception &other) {
        failure = Error(ErrorNumber::Overflow, other.what());
    }
    QMetaObject::invokeMethod(this, [this, failure] {
        m_failure = failure;
        m_running = false;
        emit finished();
    });
}
