#pragma once

#include "platform/database/database.h"

namespace console {

/// Gives archived rows another number, within the workspace's transaction on the main database. `change` is
/// what follows "UPDATE table". The archive commits first, so after a kill between the two files the record
/// still has its old number, and renumbering it again finishes the work.
void renumberArchived(Workspace &workspace, const Database &main, const QStringList &tables,
                      const QString &change, const std::vector<Value> &values);

}  // namespace console
