#pragma once

#include "core/commandfilelink.h"
#include "forms/attendant.h"

namespace commclient {

/// The communication client behind its public class: decides which commands may start, and turns what the
/// links tell into the caller's events.
class Conduit : public TWComDLL {
public:
    explicit Conduit(int second = 1000);  // the milliseconds that its time-outs count in

    void StartComLink(const QString &sCmd, const QString &sSkName, const QString &sSiteId = {}) override;
    void StartHCLink(const QString &sCmd, const QString &sSkName, const QString &sFileName = {}) override;

private:
    Command commandOf(const QString &code, const QString &socketName) const;
    template <class Event, class... Args>
    void raise(const Event &event, const Args &...args);

    QObject m_events;
    ServerLink m_server;
    Attendant m_attendant;
    CommandFileLink m_files;
};

}  // namespace commclient
