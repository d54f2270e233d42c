/*
 * Looks up what a system code means for a site's controller in a fixed table.
 */
#include "controllers.h"

#include "exchangefiles.h"

namespace {
using enum ControllerType::Family;

constexpr ControllerType types[] = {
    {.code = 1, .family = R7300},
    {.code = 2, .family = R7300, .networks = true},
    {.code = 3, .family = R7300, .multiTrucking = true},
    {.code = 4, .family = R7300, .networks = true, .multiTrucking = true},
    {.code = SystemCode::R410, .family = R410},
    {.code = SystemCode::R7300UserIds, .family = R7300},
    {.code = SystemCode::R7300ChipKeys, .family = R7300},
    {.code = SystemCode::R7300VisaNet, .family = R7300, .networks = true},
    {.code = 9, .family = TW6100, .networks = true},
    {.code = 10, .family = TW6100, .multiTrucking = true},
    {.code = 11, .family = R7300, .multiTrucking = true},
    {.code = 12, .family = R7300, .networks = true, .multiTrucking = true},
};
}  // namespace

// Families other than R410, an Unknown one included, share the R7300's file.
const char *ControllerType::captureFile() const {
    return family == R410 ? ExchangeFile::R410Capture : ExchangeFile::R7300Capture;
}

ControllerType controllerType(int code) {
    for (const ControllerType &type : types)
        if (type.code == code) return type;
    // A code outside the table, such as the 0 that toInt() gives for text, keeps its number but
    // has the family Unknown, so it takes no card updates.
    return {code};
}
