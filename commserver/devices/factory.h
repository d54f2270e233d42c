#pragma once

#include "clsdevice.h"

namespace commserver {

/// Make the dialogues for a new link. A type that the server doesn't know gives the base class.
std::unique_ptr<clsDevice> createController(int systemType, DeviceHost &host);
std::unique_ptr<clsDevice> createGauge(int gaugeType, DeviceHost &host);

/// Who makes the dialogues.
struct DeviceFactory {
    using Make = std::function<std::unique_ptr<clsDevice>(int type, DeviceHost &host)>;
    Make controller = createController;
    Make gauge = createGauge;
};

}  // namespace commserver
