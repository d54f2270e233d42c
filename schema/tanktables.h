#pragma once

#include "platform/database/schema.h"

namespace schema {

/// The tables of tank gauge data. An archive holds the first two as well.
TableDef siteTankDeliveries();
TableDef siteTankInventory();
TableDef siteReconciliation();

}  // namespace schema
