#include "converter/core/capturerecord.h"
#include "converter/core/gaugereport.h"
#include "platform/system/error.h"
#include "platform/system/files.h"

#include <cmath>

using namespace converter;

namespace {
/// What is read has to be a fuelling with an amount that adds up, whatever the line holds.
void read(const CaptureLayout &layout, const QStringList &fields) {
    const auto record = ParseRecordLine(layout, fields);
    if (!record) return;
    const double qty = record->qty.toDouble(), ppg = record->ppg.toDouble(),
                 total = record->transTotal.toDouble();
    const double tolerance = total < 1e7 ? 0.0051 : 1.01;  // the text of a larger one has no room for cents
    const bool good = qty >= 0 && ppg >= 0 && std::abs(qty * ppg - total) <= tolerance &&
                      record->moment.date.isValid() == layout.has('b') && (qty > 0 || !layout.has('h'));
    if (!good) std::abort();
}

template <class Work>
void attempt(Work work) {
    try {
        work();
    } catch (const Error &) {
    }
}
}  // namespace

/// The second line is a site block's header, all are records of any kind.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size) {
    const QStringList lines =
        fromAnsi(QByteArray(reinterpret_cast<const char *>(data), qsizetype(size))).split('\n');
    for (const QString &line : lines) {
        attempt([&] { read(CaptureLayout(lines.value(1)), line.split('/')); });
        attempt([&] {
            if (const auto record = SplitR410CaptureLine(line)) read(R410Record::layout(), record->fields);
        });
        attempt([&] { ParseInventory(line); });
        attempt([&] { ParseDelivery(line); });
        attempt([&] { ParseReconDelivery(line); });
    }
    return 0;
}
