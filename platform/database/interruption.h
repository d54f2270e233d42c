#pragma once

#include "database.h"
#include "platform/system/progress.h"

/// While it lasts, a wish to cancel breaks off what is being read from the database, with an Error.
class Interruption {
public:
    Interruption(const Database &db, const Progress &progress);
    ~Interruption();
    Interruption(const Interruption &) = delete;
    Interruption &operator=(const Interruption &) = delete;

private:
    struct sqlite3 *m_handle;
};

void stopIfCancelled(const Progress &progress);  // the same for work outside the database
