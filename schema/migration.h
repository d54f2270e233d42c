#pragma once

#include "step.h"

namespace schema {

/// Takes an open main database to the current version, step by step. A step and its version number are
/// one transaction, so that the database always stands at a whole version, whatever happens.
class Migration {
public:
    static constexpr int CurrentVersion = 10;

    Migration(Workspace &workspace, const Database &db) : m_workspace(workspace), m_db(db) {}

    int version();  // 0 where the database has none yet
    static std::optional<int> storedVersion(const Database &db);
    bool needed() { return version() < CurrentVersion; }
    /// Some steps depend on the system mode of the calling program. The text tells why the database
    /// was left at an earlier version without harm; mostly it is empty.
    QString run(int systemMode, int upTo = CurrentVersion);

private:
    void take(const Step &step, int from);
    void run(const Stage &stage, const QString &what);
    QString fileOf(const Stage &stage) const;

    Workspace &m_workspace;
    Database m_db;
};

}  // namespace schema
