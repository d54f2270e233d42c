#pragma once

#include "platform/forms/layout.h"

namespace console {

/// The settings of a serial port as lists offer them. An entry's data is what the database holds.
std::vector<ListEntry> serialPorts();  // COM1 to COM255
std::vector<ListEntry> baudRates();
std::vector<ListEntry> dataBits();
std::vector<ListEntry> stopBits();
std::vector<ListEntry> parities();

}  // namespace console
