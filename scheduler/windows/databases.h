#pragma once

#include "scheduler/core/files.h"

#include <optional>

class QWidget;

namespace scheduler {

/// What the operator is asked and told about databases. Running events never come here.

/// Finds the main database and brings it up to date, and makes or checks the scheduler's own two.
/// Nothing where the scheduler can't start, which the operator has been told.
std::optional<Files> prepareDatabases();

bool updateDatabase(QWidget *parent, const QString &path, const Files &files);

QString chooseDatabase(QWidget *parent, const QString &current);  // `current` where the operator cancels
bool askForDefaultDatabase(QWidget *parent, const QString &unusable);
void tellUnreadable(QWidget *parent, const QString &path);

}  // namespace scheduler
