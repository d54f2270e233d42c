/*
 * Feeds arbitrary bytes to the readers of card text and of R410 banks and aborts when a result
 * breaks a rule. The same input goes through four readings in turn. An Error is a proper answer to
 * bad input, while a crash or another exception counts as a failure.
 */
#include "converter/cards/cardtext.h"
#include "converter/cards/r410slots.h"
#include "platform/system/error.h"
#include "platform/system/files.h"

#include <functional>

using namespace converter;

namespace {
// Aborts instead of throwing, so that the handler for Error can't swallow a broken rule.
void require(bool good) {
    if (!good) std::abort();
}

void readText(const QStringList &lines) {
    const QString fieldTemplate = TextRecord::templateOf(lines.first());
    for (const QString &line : lines) {
        const TextRecord record(fieldTemplate, line);
        require(record.forLog().count('/') == line.count('/'));
        if (record.kind() == TextRecord::Unrecognized) continue;
        for (const auto &[field, value] :
             record.kind() == TextRecord::Card ? record.card() : record.accountCard())
            require(field != "ExpDate" || value.toDate().isValid());
        // The result isn't needed; the call must just return or throw an Error.
        record.accountOfCard();
    }
}

/// No record may come out with the number of another one, or of another bank.
template <class Record>
void requireOrder(const std::vector<Slot<Record>> &all, int Record::*index, int inBank) {
    // Starts below zero so that index 0 passes; indexes 0, 2, 2 abort at the second 2.
    int last = -1;
    for (const auto &[record, lineNumber, position] : all) {
        if (!record.isDefined()) continue;
        require(record.*index > last && record.*index < inBank && record.ProdCode >= 0 &&
                record.ProdCode < 16);
        last = record.*index;
    }
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size) {
    const QByteArray content(reinterpret_cast<const char *>(data), qsizetype(size));
    const R410Slots reader{"bank", content};
    const std::function<void()> readings[] = {
        [&] { readText(fromAnsi(content).split('\n')); },
        [&] { requireOrder(reader.cards(), &R410CardRecord::CardIndex, reader.CardsInBank); },
        [&] { requireOrder(reader.accounts(), &R410AccountRecord::AcctIndex, reader.AccountsInBank); },
        [&] { reader.sites(); }};
    // Each reading has its own try, so an Error in one doesn't keep the next from running.
    for (const auto &read : readings) try {
            read();
        } catch (const Error &) {
        }
    return 0;
}
