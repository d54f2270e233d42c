/*
 * Lets a wish to cancel stop a running SQLite statement through the connection's progress handler,
 * for as long as an Interruption lives.
 */
#include "interruption.h"

#include "connection.h"

// SQLite keeps the address of progress, so progress must outlive this object.
Interruption::Interruption(const Database &db, const Progress &progress)
    : m_handle(db.connection().handle()) {
    constexpr int steps = 1000;  // of SQLite's virtual machine between two checks for a cancel
    const auto isCancelled = [](void *progress) -> int {
        // A nonzero answer makes the running statement fail with SQLITE_INTERRUPT.
        return static_cast<const Progress *>(progress)->cancelRequested();
    };
    sqlite3_progress_handler(m_handle, steps, isCancelled, const_cast<Progress *>(&progress));
}

Interruption::~Interruption() {
    sqlite3_progress_handler(m_handle, 0, nullptr, nullptr);
}

void stopIfCancelled(const Progress &progress) {
    if (progress.cancelRequested()) throw Error(ErrorNumber::StatementFailed, "The work was cancelled.");
}
