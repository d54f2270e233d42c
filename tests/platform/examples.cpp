// The examples of form.h and layout.h, as the build has cut them out of the comments. They need only compile.

#include "platform/forms/form.h"
#include "texts/console/common.h"
#include "texts/console/sites.h"

namespace example {
namespace Text = console::Text;
const Settings consoleSettings("Software\\Example");

#include "examples/form.inc"
#include "examples/layout.inc"

static_assert(std::is_base_of_v<Form, PhoneForm> && std::is_function_v<decltype(layOutAddress)>);
}  // namespace example
