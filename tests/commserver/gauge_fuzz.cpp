#include "commserver/devices/gaugeanswer.h"
#include "converter/core/gaugereport.h"
#include "platform/system/error.h"

#include <cstdlib>

using namespace commserver;

namespace {
/// Whatever a gauge says is either refused or makes entries that the import can read.
void read(const QByteArray &request, const QByteArray &answer) {
    QByteArrayList entries;
    try {
        entries = reportEntries(request, answer);
    } catch (const Error &) {
    }
    for (const QByteArray &entry : entries) {
        if (entry.contains('\r') || entry.contains('\n')) std::abort();
        if (request == inventoryRequest) converter::ParseInventory(entry);
        if (request == deliveriesRequest) converter::ParseDelivery(entry);
        if (request == adjustedDeliveriesRequest) converter::ParseReconDelivery(entry);
    }
}
}  // namespace

/// The input as a whole answer, and as the data of one whose checksum is right.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size) {
    const QByteArray input(reinterpret_cast<const char *>(data), qsizetype(size));
    const QByteArray summed = startOfHeading + input + "&&";
    quint16 sum = 0;
    for (const char character : summed) sum -= character;
    for (const char *request : {inventoryRequest, deliveriesRequest, adjustedDeliveriesRequest}) {
        read(request, input);
        read(request, summed + QByteArray::number(sum, 16).rightJustified(4, '0') + endOfText);
    }
    return 0;
}
