#include "siteround.h"

namespace scheduler {

KELTConduit::KELTConduit(int command, const std::vector<Stop> &stops, int retries)
    : m_command(command), m_hasSeveralSites(stops.size() > 1) {
    for (const Stop &stop : stops) m_sites.push_back({stop, retries, false, !stop.pollsGauge});
}

QString KELTConduit::SiteID() const {
    return isDone() ? "???" : m_sites.front().SiteID;
}

int KELTConduit::Command() const {
    if (isDone()) return CMD_CLOSE;
    return m_step == Controller ? m_command : m_step == Cards ? CMD_UPDATE_CARD : CMD_ATG_POLL;
}

bool KELTConduit::advance(Ending ending) {
    Site &site = m_sites.front();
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
    const Site &site = m_sites.front();
    return m_hasSeveralSites && m_sites.size() == 1 && site.isFirstVisit && !site.controllerDone;
}

void KELTConduit::NextSite() {
    Site site = m_sites.front();
    m_sites.pop_front();
    m_mustPause = m_sites.empty() && !site.isDone();
    site.isFirstVisit = false;
    if (!site.isDone()) m_sites.push_back(site);
    if (!isDone()) m_step = m_sites.front().controllerDone ? Gauge : Controller;
}

}  // namespace scheduler
