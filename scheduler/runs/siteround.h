#pragma once

#include "domain/protocol.h"

#include <deque>
#include <QString>
#include <vector>

namespace scheduler {

/// The order in which an event's commands go to its sites.
///
/// Every site is visited once, in the order of the list; then, round and round, those that have something
/// left to try. A visit does what is left of
///
///     the event's command  ->  the card update, after a success  ->  the gauge poll
///
/// What fails in a way that may pass is left for the next visit, while the site has retries. A card update
/// is never repeated.
class KELTConduit {
public:
    struct Stop {
        QString SiteID;
        bool RequiresUpdate = false;
        bool pollsGauge = false;
    };
    KELTConduit(int command, const std::vector<Stop> &stops, int retries);

    bool isDone() const { return m_sites.empty(); }
    QString SiteID() const;  // "???" when all is done
    int Command() const;     // to send now; CMD_CLOSE when all is done
    /// The site that was just left is the only one to try again: it is given some time.
    bool mustPause() const { return m_mustPause; }

    enum Ending { Final, Passed, MayPass };
    /// Moves on from the current command. True: that command will be tried again.
    bool advance(Ending ending);

private:
    enum Step { Controller, Cards, Gauge };
    struct Site : Stop {
        int retries = 0;
        bool controllerDone = false;
        bool gaugeDone = false;
        bool isFirstVisit = true;

        bool isDone() const { return controllerDone && gaugeDone; }
        bool WillRetry() { return retries > 0 && retries--; }
    };
    bool gaugeWaitsForPause() const;
    void NextSite();

    const int m_command;
    const bool m_hasSeveralSites;
    std::deque<Site> m_sites;  // with something left to try; the first is being visited
    Step m_step = Controller;
    bool m_mustPause = false;
};

}  // namespace scheduler
