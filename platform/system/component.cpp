/*
 * Finds components as shared libraries in the program's folder and looks up the maker function
 * that they export.
 */
#include "component.h"

#include "error.h"
#include "files.h"

#include <QLibrary>

static QString libraryOf(const char *component) {
    return programFolder() + "lib" + component;
}

void loadComponent(const char *component) {
    // The library stays loaded, as QLibrary's destructor doesn't unload it.
    QLibrary(libraryOf(component)).load();
}

void *componentMaker(const char *component) {
    QLibrary library(libraryOf(component));
    const QFunctionPointer maker = library.resolve("halcyonCreate");
    if (!maker) {
        // A library that did load lacks the function, so its path is told instead of a loading
        // error.
        const QString reason = library.isLoaded() ? library.fileName() : library.errorString();
        throw Error(ErrorNumber::ComponentMissing, "Component can't create object: " + reason);
    }
    return reinterpret_cast<void *>(maker);
}
