/*
 * Builds the choices for serial port settings as pairs of shown text and stored data, making a new
 * list at each call.
 */
#include "serialsettings.h"

namespace console {

static std::vector<ListEntry> entries(std::initializer_list<const char *> values) {
    std::vector<ListEntry> list;
    for (const QString value : values) list.push_back({value, value});
    return list;
}

std::vector<ListEntry> serialPorts() {
    std::vector<ListEntry> ports;
    // The data is the bare number: COM3 is stored as 3.
    for (int number = 1; number <= 255; ++number)
        ports.push_back({"COM" + QString::number(number), QString::number(number)});
    return ports;
}
std::vector<ListEntry> baudRates() {
    return entries({"1200", "2400", "4800", "9600", "14400", "19200", "28800", "38400"});
}
std::vector<ListEntry> dataBits() {
    return entries({"5", "6", "7", "8"});
}
std::vector<ListEntry> stopBits() {
    return entries({"1", "1.5", "2"});
}
std::vector<ListEntry> parities() {
    return {{"None", "N"}, {"Odd", "O"}, {"Even", "E"}, {"Mark", "M"}, {"Space", "S"}};
}

void selectOrFirst(DropDown &list, const Value &data) {
    // The data is compared, not the caption: among the parities "E" chooses Even, while an unknown
    // "X" falls back to None.
    if (!list.select(data)) list.setCurrentIndex(0);
}

}  // namespace console
