#pragma once

#include "platform/forms/layout.h"

namespace console {

/// The settings of a serial port as lists offer them. An entry's data is what the database holds.
std::vector<ListEntry> serialPorts();  // COM1 to COM255
std::vector<ListEntry> baudRates();
std::vector<ListEntry> dataBits();
std::vector<ListEntry> stopBits();
std::vector<ListEntry> parities();

/// Chooses the entry with this data, or else the first one.
void selectOrFirst(DropDown &list, const Value &data);

/// What a modem can dial.
inline constexpr const char *DialKeys = R"([!"#&'()*,\-./;@0-9PRTW])";

}  // namespace console
