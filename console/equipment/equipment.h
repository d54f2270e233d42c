#pragma once

#include "console/shell/equipment.h"

#include <memory>

namespace console {

class frmMain;

/// The windows of this folder, on the database that the console has open.
std::unique_ptr<Equipment> makeEquipment(frmMain &main);

}  // namespace console
