#pragma once

#include "commserver/core/server.h"
#include "fixtures.h"
#include "tests/converter/fleetdatabase.h"
#include "tools/simsite/site.h"

#include <gtest/gtest.h>

/// A server with its real dialogues, a client, and a data folder with a database to import into.
struct SiteCall : testing::Test {
    SiteCall();

    /// Of a site that the database knows, with cards that it knows.
    static simsite::Setup setupOf(simsite::Setup::Model model);
    static ConnectRequest requestFor(const simsite::Setup &setup, const QString &phone);

    void connect(const ConnectRequest &request);  // after the call before it is hung up
    void logOn(const ConnectRequest &request);
    /// Gives a queued command and its last answer, and counts the records that it told of.
    QString run(const QString &command);
    QString finish();  // the same for a command that is under way
    int records = 0;

    QString path(const QString &name) const { return db.folder() + '/' + name; }
    QByteArray content(const QString &name) const;
    QByteArray logs() const;

    FleetDatabase db;
    std::unique_ptr<commserver::Server> server;
    std::unique_ptr<Client> client;
};
