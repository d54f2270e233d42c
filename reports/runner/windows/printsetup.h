#pragma once

#include <memory>
#include <QPrinter>

namespace runner {

/// What the operator has chosen under File, Print Setup. It stands in the settings, since the night's
/// reports are printed by another start of the program.
namespace PrintSetup {
void store(const QPrinter &printer);

QPageSize paper();
std::unique_ptr<QPrinter> newPrinter();  // the default one where none was chosen, or the chosen one is gone

/// An Error where the default printer stands in for the chosen one: nobody would look for the report there.
void requireChosen(const QPrinter &printer);
}  // namespace PrintSetup

}  // namespace runner
