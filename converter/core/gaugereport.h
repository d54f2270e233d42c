#pragma once

#include "platform/database/value.h"

namespace converter {

/// The entries of a gauge report. Each is read from one line, whose fields stand at fixed positions;
/// an Error tells which can't be read. A tank above 50 stands for the manifold group of that number
/// less 50.

struct TankReading {
    Moment moment;
    QTime time;
    int tank = 0;
    double gross = 0, net = 0, ullage = 0, productHeight = 0, waterHeight = 0, temperature = 0,
           waterVolume = 0;
};
TankReading ParseInventory(const QString &line);  // "i201"

struct TankDelivery {
    Moment start, end;
    QTime endTime;
    int tank = 0;
    double delivered = 0, deliveredNet = 0, deliveredWater = 0;
};
TankDelivery ParseDelivery(const QString &line);  // "i202"

struct ReconciledDelivery {
    Moment start, end;
    QTime startTime;
    int tank = 0;
    double delivered = 0, deliveredNet = 0;
};
ReconciledDelivery ParseReconDelivery(const QString &line);  // "i20B"

}  // namespace converter
