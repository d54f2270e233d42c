#include "siteround.h"

namespace scheduler {

KELTConduit::KELTConduit(int command, const std::vector<Stop> &stops, int retries) : m_command(command) {
    for (const Stop &stop : stops) m_sites.push_back({stop, retries, false, !stop.pollsGauge});
}

QString KELTConduit::SiteID() const {
    return isDone() ? "???" : m_sites[m_current].SiteID;
}

int KELTConduit::Command() const {
    if (isDone()) return CMD_CLOSE;
    return m_step == Controller ? m_command : m_step == Cards ? CMD_UPDATE_CARD : CMD_ATG_POLL;
}

bool KELTConduit::advance(Ending ending) {
    Site &site = m_sites[m_current];
    bool again = false;
    if (m_step == Controller) {
        again = ending == MayPass && site.WillRetry();
        site.controllerDone = !again;
    } else if (m_step == Gauge) {  // no retry is used up where the controller has just used one
        again = ending == MayPass && (!site.controllerDone || site.WillRetry());
        site.gaugeDone = !again;
    }

    m_mustPause = false;
    if (m_step == Controller && ending == Passed && site.RequiresUpdate)
        m_step = Cards;
    else if (m_step != Gauge && !site.gaugeDone && !gaugeWaitsForPause())
        m_step = Gauge;
    else
        NextSite();
    return again;
}

/// Where the last of several sites is the only one that has failed, its gauge is polled after the pause.
bool KELTConduit::gaugeWaitsForPause() const {
    return m_firstPass && m_sites.size() > 1 && !m_sites[m_current].controllerDone &&
           nextOpenSite() == m_current;
}

void KELTConduit::NextSite() {
    const size_t next = nextOpenSite();
    m_mustPause = next == m_current;
    if (next <= m_current) m_firstPass = false;
    m_current = next;
    if (!isDone()) m_step = m_sites[next].controllerDone ? Gauge : Controller;
}

/// The current site is looked at last. Past the end where none is open.
size_t KELTConduit::nextOpenSite() const {
    for (size_t ahead = 1; ahead <= m_sites.size(); ++ahead)
        if (const size_t index = (m_current + ahead) % m_sites.size(); !m_sites[index].isDone()) return index;
    return m_sites.size();
}

}  // namespace scheduler
