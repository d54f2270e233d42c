#pragma once

#include "converter/transmute.h"

#include <functional>
#include <memory>

namespace console {

class Commands;

/// The console runs one conversion at a time, in `gConverter`. Every command that needs the converter
/// gets it here.
class ConverterSlot {
public:
    using Maker = std::function<std::unique_ptr<Transmute>()>;
    ConverterSlot(Commands &commands, Maker maker) : m_commands(commands), m_maker(std::move(maker)) {}

    enum Outcome { Done, Cancelled, Failed };

    /// How a command tells of its failures.
    struct Voice {
        const char *source;   // in the error log
        QString during = {};  // an import of polled data says this behind the converter's text
        const char *converterSource = "Error Come Back from Transmute.dll";
    };

    /// Lets `work` use a converter that knows the database. Every failure is told and logged here.
    Outcome run(const Voice &voice, const std::function<int(Transmute &)> &work);

    static bool refusesAsTaken();  // True: a conversion runs, and the operator was told

private:
    Commands &m_commands;
    const Maker m_maker;
};

}  // namespace console
