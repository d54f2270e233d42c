#pragma once

#include "domain/systemsettings.h"
#include "event.h"

#include <variant>
#include <vector>

namespace scheduler {

struct Site {
    QString id;
    QString name = {};
    bool hasGauge = false;
    bool wantsCardUpdate = false;  // after each poll
};

/// The sites of a main database that an event of this kind can work on.
std::vector<Site> sitesFor(Kind kind, const Database &db);

/// The names of all reports, also of those that the menus don't offer.
QStringList reportNames(const Database &db);
/// An event's reports, each with its parameters. These may hold commas, too: "M,1" is an account. So a comma
/// ends a report only where the name of another follows.
QStringList splitReports(const QString &parameters, const QStringList &names);

/// An event with what its main database says at this moment.
struct Job {
    KELTEvent event;
    SystemSettings settings = {};
    std::vector<Site> sites = {};  // of the kinds that work on sites, with "All Sites" spelled out
    QStringList reports = {};      // of a kind that prints them
};

/// What keeps an event from running. All disable it but a database that is out of reach for now.
struct Obstacle {
    enum Cause { NoDatabase, BadDatabase, OutOfReach, NoSites, BadSchedule };
    Cause cause;
    QString description;  // for the error log
};

std::variant<Job, Obstacle> prepareJob(const KELTEvent &event);

/// The database itself is at fault. Any other failure may pass: another program holds it, the disk is full.
bool isDamage(const Error &error);

}  // namespace scheduler
