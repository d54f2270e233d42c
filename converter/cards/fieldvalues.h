#pragma once

#include "platform/database/value.h"

#include <string_view>
#include <vector>

namespace converter {

/// Values for some fields of a row, by the fields' names, which are literals.
using FieldValues = std::vector<std::pair<std::string_view, Value>>;

}  // namespace converter
