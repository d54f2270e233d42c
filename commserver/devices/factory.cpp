/*
 * Chooses the dialogue class for a type number from two tables and makes the object, which the
 * caller then owns. Controllers are found by the family that controllerType gives, gauges directly
 * by their number. The choice is logged through the host's link before the object is made.
 */
#include "factory.h"

#include "domain/controllers.h"
#include "r410.h"
#include "r7300.h"
#include "tankgauge.h"

#include <algorithm>

namespace commserver {

namespace {
template <class Device>
std::unique_ptr<clsDevice> make(DeviceHost &host) {
    // Each instance has the same signature, so that one pointer type can stand in the tables for
    // every device class. A class needs a constructor that takes the host.
    return std::make_unique<Device>(host);
}

using Make = std::unique_ptr<clsDevice> (*)(DeviceHost &);

struct Controller {
    ControllerType::Family family;
    const char *name;
    Make make;
};

// A new family needs a row here, or its controllers get the base class.
const Controller controllers[] = {
    {ControllerType::R410, "clsR410", make<clsR410>},
    {ControllerType::R7300, "clsR7300", make<clsR7300>},
};

/// For the log: a family's variants have one dialogue.
const char *variantOf(const ControllerType &type) {
    // Tested first, so this suffix wins even where the type also has networks or multi-trucking.
    // The class made is clsR7300 all the same.
    if (type.code == SystemCode::R7300VisaNet) return "_visanet";
    return type.networks || type.multiTrucking ? "_multitruck" : "";
}

struct Gauge {
    std::vector<int> types;
    const char *name;
    Make make;
};

// Type 0 has its own row, so that it gives the base class without an error in the log. A number
// may stand in one row only, as the first match counts.
const Gauge gauges[] = {
    {{0}, "clsDevice", make<clsDevice>},          {{1}, "clsTG1500", make<clsTG1500>},
    {{2, 3}, "clsTGGeneral", make<clsTGGeneral>}, {{4}, "clsTGLG1", make<clsTGLG1>},
    {{5, 6}, "clsTGLG3", make<clsTGLG3>},         {{7, 8}, "clsTGVR350", make<clsTGVR350>},
};
}  // namespace

std::unique_ptr<clsDevice> createController(int systemType, DeviceHost &host) {
    Logs &logs = host.link().logs();
    const ControllerType type = controllerType(systemType);
    for (const Controller &row : controllers) {
        if (row.family != type.family) continue;
        logs.debug.WriteLog(QStringLiteral("Creating a %1%2 device").arg(row.name, variantOf(type)));
        return row.make(host);
    }
    logs.error.WriteLog(QStringLiteral("Unknown device in AllocateAndInitDRU: %1").arg(systemType));
    logs.debug.WriteLog("Creating a clsDevice device");
    return make<clsDevice>(host);
}

std::unique_ptr<clsDevice> createGauge(int gaugeType, DeviceHost &host) {
    Logs &logs = host.link().logs();
    for (const Gauge &row : gauges) {
        if (std::ranges::count(row.types, gaugeType) == 0) continue;
        logs.debug.WriteLog(QStringLiteral("Creating a %1 device: %2").arg(row.name).arg(gaugeType));
        return row.make(host);
    }
    logs.error.WriteLog(QStringLiteral("Unknown device for ATG in AllocateAndInitATG: %1").arg(gaugeType));
    return make<clsDevice>(host);
}

}  // namespace commserver
