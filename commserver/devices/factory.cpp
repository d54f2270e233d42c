#include "factory.h"

#include "r410.h"
#include "r7300.h"
#include "tankgauge.h"

namespace commserver {

namespace {
template <class Device>
std::unique_ptr<clsDevice> make(DeviceHost &host) {
    return std::make_unique<Device>(host);
}

struct Row {
    std::vector<int> types;
    const char *name;
    std::unique_ptr<clsDevice> (*make)(DeviceHost &);
};

const Row controllers[] = {
    {{1, 6, 7}, "clsR7300", make<clsR7300_Standard>},
    {{5}, "clsR410", make<clsR410>},
    {{8}, "clsR7300_visanet", make<clsR7300_visanet>},
    {{2, 3, 4, 11, 12}, "clsR7300_multitruck", make<clsR7300_Multitruck>},
};

const Row gauges[] = {
    {{0}, "clsDevice", make<clsDevice>},          {{1}, "clsTG1500", make<clsTG1500>},
    {{2, 3}, "clsTGGeneral", make<clsTGGeneral>}, {{4}, "clsTGLG1", make<clsTGLG1>},
    {{5, 6}, "clsTGLG3", make<clsTGLG3>},         {{7, 8}, "clsTGVR350", make<clsTGVR350>},
};

template <class Rows>
std::unique_ptr<clsDevice> create(const Rows &rows, int type, DeviceHost &host, const QString &complaint) {
    Logs &logs = host.link().logs();
    for (const Row &row : rows) {
        if (std::find(row.types.begin(), row.types.end(), type) == row.types.end()) continue;
        logs.debug.WriteLog(QStringLiteral("Creating a %1 device: %2").arg(row.name).arg(type));
        return row.make(host);
    }
    logs.error.WriteLog(complaint.arg(type));
    return make<clsDevice>(host);
}
}  // namespace

std::unique_ptr<clsDevice> createController(int systemType, DeviceHost &host) {
    return create(controllers, systemType, host, "Unknown device in AllocateAndInitDRU: %1");
}

std::unique_ptr<clsDevice> createGauge(int gaugeType, DeviceHost &host) {
    return create(gauges, gaugeType, host, "Unknown device for ATG in AllocateAndInitATG: %1");
}

}  // namespace commserver
