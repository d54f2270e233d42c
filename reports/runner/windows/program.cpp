#include "program.h"

#include "notices.h"
#include "texts/runner/requests.h"
#include "texts/runner/windows.h"

namespace runner {

Program::Program(const QStringList &switches) {
    m_handsOver = !m_service.listen() && !switches.contains("/e");
    if (switches.contains("/d")) m_window.offerChangeOfDatabase();

    connect(&m_window, &QDialog::finished, this, [this] {
        m_isOperators = false;
        endIfUnused();
    });
    connect(&m_runs, &RunQueue::idle, this, &Program::endIfUnused);
    connect(&tmrTallix, &QTimer::timeout, this, &Program::stopWaiting);
    tmrTallix.setSingleShot(true);
    tmrTallix.start(switches.contains("/c") ? 0 : 60000);
}

void Program::stopWaiting() {
    if (m_handsOver) {
        showErrors("frmTallix/tmrTallix_Timer", [this] { m_service.handOver(); });
        return end();
    }
    m_isOperators = true;
    if (m_window.ReadDatabaseSettings()) return m_window.show();
    m_isOperators = false;
    endIfUnused();
}

void Program::start(const Run &run, const Run::Done &done) {
    m_window.showFamilyOf(run);
    m_runs.add(run, done);
}

void Program::showWindow(const DataFolder &data) {
    if (!m_isOperators || m_service.hasClients()) m_window.setData(data);
    if (!m_service.hasClients()) m_isOperators = true;
    m_window.showNormal();
    m_window.raise();
    m_window.activateWindow();
}

/// An operator who has closed the window while it prints can have it back.
bool Program::isInteractive() const {
    return !m_service.hasClients() && (m_isOperators || m_runs.isBusy());
}

void Program::served() {
    tmrTallix.stop();
    m_window.showServing(!m_service.isIdle());
    m_window.setHasClients(m_service.hasClients());
    endIfUnused();
}

void Program::endIfUnused() {
    if (!m_isOperators && !m_service.hasClients() && m_service.isIdle() && !m_runs.isBusy()) end();
}

void Program::shutDown() {
    if (isRunning())
        ShowTimedNotice(5, text(Text::ShuttingDown),
                        {text(Text::ReportNotFinished), text(Text::ShutsDownSoon), text(Text::ThankYou)});
    end();
}

void Program::end() {
    m_service.sayGoodbye(text(Text::EndedBySystem));
    m_window.hide();
    emit ended();
}

}  // namespace runner
