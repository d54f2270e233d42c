#pragma once

#include "domain/connectrequest.h"

#include <vector>

namespace commclient {

/// A site that commands can go to, as the main database has it.
struct Site {
    QString id;
    QString name;
    bool updatesCardsAfterPoll = false;
    bool clearsAfterPoll = false;
    bool hasConnectInfo = false;
    ConnectRequest request;  // its ConnectWho is not set yet

    bool isR410() const;
    bool hasGauge() const { return request.GaugeType != 0; }
};

std::vector<Site> readSites(const QString &databasePath);  // by their ids; without the off-site fuelling

}  // namespace commclient
