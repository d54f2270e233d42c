#pragma once

#include "commclient/twcomdll.h"

namespace commclient {

/// Why a command fails, and whether another try is worth it.
struct Failure {
    TWComDLL::Status status;
    int number;
    QString reason;
};

Failure serverFailure(int number);  // for an error number of the communication server

}  // namespace commclient
