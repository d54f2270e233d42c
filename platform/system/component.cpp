#include "component.h"

#include "error.h"
#include "files.h"

#include <QLibrary>

void *componentMaker(const char *component) {
    QLibrary library(programFolder() + "lib" + component);
    const QFunctionPointer maker = library.resolve("halcyonCreate");
    if (!maker) {
        const QString reason = library.isLoaded() ? library.fileName() : library.errorString();
        throw Error(ErrorNumber::ComponentMissing, "Component can't create object: " + reason);
    }
    return reinterpret_cast<void *>(maker);
}
