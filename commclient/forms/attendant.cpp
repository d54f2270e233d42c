/*
 * Holds a command in m_held while the operator decides, then hands it to the link. take() either
 * opens the form, whose choice replaces m_held, or goes straight to confirm(), which asks before a
 * connected site is given up. Each held command leaves m_held once: to the link, or through
 * ended() when it is dismissed or the form can't be filled. m_started marks a command as begun
 * here, and report() stays silent without it.
 */
#include "attendant.h"

#include "domain/protocol.h"
#include "domain/sitecommands.h"
#include "platform/forms/front.h"
#include "platform/forms/operation.h"
#include "shared/logging.h"
#include "texts/commclient/forms.h"

#include <QPointer>

namespace commclient {

Attendant::Attendant(ServerLink &link) : m_link(link) {
    connect(&link, &ServerLink::ended, this, &Attendant::report);
    connect(&link, &ServerLink::progressed, this, [this](const QString &activity) {
        if (m_form && m_started) m_form->showProgress(activity);
    });
}

Attendant::~Attendant() = default;

void Attendant::take(const Command &command, bool showForm) {
    m_held = command;
    if (showForm && siteCommand(command.code)) return openForm();
    // Queued, so that take() returns to its caller before a question can come up.
    QMetaObject::invokeMethod(this, &Attendant::confirm, Qt::QueuedConnection);
}

void Attendant::openForm() {
    try {
        m_form = std::make_unique<frmUtil>(*m_held, readSites(m_held->databasePath()));
    } catch (const Error &error) {
        LogError(error.number(), error.text(), "R", m_held->logDatabase, "Conduit/frmUtil/LoadMySiteList");
        emit ended(std::exchange(m_held, {})->endedWith(TWComDLL::Critical, error.text()));
        return tell(error.text(), QMessageBox::Warning);
    }
    connect(m_form.get(), &frmUtil::chosen, this, [this](const Command &command) {
        // A second press of Start finds nothing held once the command has gone to the link.
        if (!m_held) return;
        m_held = command;
        QMetaObject::invokeMethod(this, &Attendant::confirm, Qt::QueuedConnection);
    });
    connect(m_form.get(), &frmUtil::cancelled, this, [this] {
        // Cancel has two meanings: a command still held is dropped here, one already handed over
        // is cancelled at the link.
        if (m_held)
            dismiss();
        else
            m_link.cancel();
    });
    showInFront(m_form.get());
}

void Attendant::closeForm() {
    if (!m_form) return;
    // Comes first, so that a late cancelled() from the form can't reach the link and stop another
    // command.
    m_form->disconnect(this);
    m_form->hide();
    m_form.release()->deleteLater();  // we may be inside the handler of one of its buttons
}

void Attendant::showForm() const {
    if (!m_form) return;
    m_form->raise();
    m_form->activateWindow();
}

void Attendant::confirm() {
    if (!m_held) return;
    const QString connected = m_link.connectedSite();
    const bool disconnects = m_held->code == CMD_LOGOFF;
    // With "AB1" connected, a command for "ab1" goes on unasked, one for "CD2" asks first, and a
    // log-off asks in either case.
    if (!connected.isEmpty() &&
        (disconnects || m_held->siteId.compare(connected, Qt::CaseInsensitive) != 0)) {
        const QPointer<Attendant> alive = this;
        const bool agreed =
            ask(nullptr, disconnects
                             ? text(Text::AskDisconnect).arg(connected)
                             : text(Text::AskSwitch).arg(connected, m_held->siteId)) == QMessageBox::Yes;
        // While the question was open, this object may have been deleted or the command dismissed.
        // alive is tested first, because m_held is itself a member.
        if (!alive || !m_held) return;
        if (!agreed) {
            // After a No the command stays held as long as the form can still offer another site;
            // otherwise it ends as cancelled.
            const bool canChooseAnotherSite = m_form && !m_started;
            if (!canChooseAnotherSite) dismiss();
            return;
        }
    }
    // A log-off doesn't set the mark, so by itself it brings no message from report().
    m_started = m_started || !disconnects;
    // m_held is emptied before start() runs, since ended() may arrive before that returns.
    m_link.start(*std::exchange(m_held, {}));
}

void Attendant::dismiss() {
    if (!m_held) return;
    if (!m_started) closeForm();
    emit ended(std::exchange(m_held, {})->endedWith(TWComDLL::Cancelled));
}

/// Tells the operator how the command ended. A successful poll or terminal needs no message: the import's
/// summary or the terminal window follows.
void Attendant::report(const Result &result) {
    if (!std::exchange(m_started, false)) return;
    // Has to be read before closeForm(), which empties m_form.
    const bool watched = bool(m_form);
    closeForm();
    const int code = result.exeCmd.toInt();
    if (result.Status == TWComDLL::Cancelled) return;
    if (result.Status != TWComDLL::Success)
        return tell(text(Text::Failed).arg(commandTitle(code), result.SiteID, result.Reason),
                    QMessageBox::Warning);
    if (!watched || code == CMD_CAPTURE || code == CMD_ATG_POLL || code == CMD_OPEN_TERMINAL) return;
    tell(result.NeedLogIn ? text(Text::Completed).arg(commandTitle(code), result.SiteID)
                          : text(Text::NoCardChanges).arg(result.SiteID),
         QMessageBox::Information);
}

void Attendant::tell(const QString &news, QMessageBox::Icon icon) {
    // Queued, so that the handler that calls this finishes first; the message then waits for
    // whenIdle(). The text is captured by value, because the caller's string may be gone by then.
    QMetaObject::invokeMethod(
        this, [=, this] { whenIdle(this, [=] { showMessage(nullptr, news, icon); }); }, Qt::QueuedConnection);
}

}  // namespace commclient
