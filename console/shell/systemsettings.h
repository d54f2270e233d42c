#pragma once

#include "domain/systemsettings.h"

namespace console {

/// The console's copy of the system-wide options, in which those that it doesn't offer are off. Loaded when
/// the main window loads; every window reads it, and changes reach the database through SaveSystemSettings().
extern SystemSettings SystemSettingsFlags;

/// Fails with Error NotADatabase where the main database is damaged. Without a row all stays as it is.
void InitSystemSettings();
void SaveSystemSettings();
/// Empties `CardDeleted` once for each request (`DelDeletedCards`).
void CleanTheDeletedCardTable();

}  // namespace console
