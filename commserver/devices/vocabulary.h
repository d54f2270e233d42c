#pragma once

#include "domain/connectrequest.h"

#include <QByteArray>
#include <vector>

namespace commserver {

/// What the controllers of a family say and are told; LINE.md tells how it is used. Prompts stand as
/// ReadPrompt() gives them.
struct Vocabulary {
    struct Password {
        QByteArray prompt;
        QString ConnectRequest::*credential;
        int refusal;  // the error number where it is wrong
    };

    QByteArray model;  // as the header of a system backup names it
    std::vector<Password> passwords;
    QByteArray ready;  // the prompt for a command

    QByteArray logOff;
    QByteArray transactions, confirm, clear;
    QByteArray systemBackup, systemRestore, cardBackup, cardRestore;
    QByteArray put, finish;  // the records of a restore, and its end
    QByteArray cardFields{}, updateCard{}, passthrough{};

    QByteArray ok = "OK", refused = "REFUSED", networkPending = "NETWORK";
    QByteArray listEnd = "END";
};

}  // namespace commserver
