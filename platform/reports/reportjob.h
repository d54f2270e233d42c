#pragma once

#include "pages.h"
#include "platform/system/error.h"
#include "platform/system/progress.h"

#include <functional>
#include <optional>
#include <QObject>
#include <thread>

/// Hears of the pages so far, after each new one.
using PageNews = std::function<void(const Pages &)>;

/// Makes a report on a thread of its own, so that the first pages show while the rest is made. It
/// starts at once; its signals come through the event loop. Destroying it aborts the work without a signal.
class ReportJob : public QObject {
    Q_OBJECT
public:
    using Work = std::function<Pages(const Progress &, const PageNews &)>;

    explicit ReportJob(Work work);
    ~ReportJob() override;

    const Pages &pages() const { return m_pages; }  // so far
    bool isRunning() const { return m_running; }
    const std::optional<Error> &failure() const { return m_failure; }

signals:
    void pagesAdded();
    /// Once, at the end. Without a failure the pages are whole; there are none where there was no data.
    void finished();

private:
    void run(const Work &work);

    Pages m_pages;
    bool m_running = true;
    std::optional<Error> m_failure;
    Progress m_progress;
    std::thread m_thread;
};
