#pragma once

#include "converter/core/importjob.h"

namespace converter {

/// Brings the job's card and account text file into the database, wholly or not at all. Stored accounts are
/// updated, stored cards stay as they are.
ImportResult ImportCardsAndAccounts(const ImportJob &job, Progress &progress, Workspace *workspace = nullptr);

}  // namespace converter
