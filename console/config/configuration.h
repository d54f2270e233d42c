#pragma once

#include "console/shell/configuration.h"

#include <memory>

namespace console {

/// The dialogs of this folder, on the database that the console has open.
std::unique_ptr<Configuration> makeConfiguration();

}  // namespace console
