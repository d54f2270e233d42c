/*
 * Gives the base device its refusal of commands and keeps the settings within their ranges.
 */
#include "clsdevice.h"

#include "domain/protocol.h"
#include "platform/system/error.h"

namespace commserver {

namespace {
int checked(int value, int most, const char *name) {
    // Both limits are allowed: 3 retries pass, 4 throw. The throw comes before the setter's
    // assignment, so the old value stays.
    if (value < 0 || value > most) throw Error(ERR_OUT_OF_RANGE, QString(name) + " value is Out of Range");
    return value;
}
}  // namespace

DeviceReply clsDevice::DispatchCommand(const DeviceCommand &) {
    return {RSP_ERR, ERR_NOT_SUPPORTED};
}

void clsDevice::setRetries(int retries) {
    m_retries = checked(retries, 3, "Retries");
}
void clsDevice::setTimeout(int milliseconds) {
    m_timeout = checked(milliseconds, 60000, "Timeout");
}
void clsDevice::setDelay(int milliseconds) {
    m_delay = checked(milliseconds, 60000, "Delay");
}

}  // namespace commserver
