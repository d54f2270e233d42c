/*
 * Finds a component's factory function in its library, which stays loaded after the QLibrary
 * object is gone, so the pointer remains usable.
 */
#include "component.h"

#include "error.h"
#include "files.h"

#include <QLibrary>

void *componentMaker(const char *component) {
    QLibrary library(programFolder() + "lib" + component);
    const QFunctionPointer maker = library.resolve("halcyonCreate");
    if (!maker) throw Error(ErrorNumber::ComponentMissing, QStringLiteral("Component can't create object"));
    return reinterpret_cast<void *>(maker);
}
