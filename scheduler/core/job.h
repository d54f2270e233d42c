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

/// An event with what its main database says at this moment.
struct Job {
    KELTEvent event;
    SystemSettings settings = {};
    std::vector<Site> sites = {};  // of the kinds that work on sites, with "All Sites" spelled out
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
