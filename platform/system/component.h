#pragma once

#include <memory>

/// Makes an object of an in-process component: a shared library beside the program that its callers
/// know only through the header with the component's public class. That class names the library:
///
///     class DBUpdater { public: static constexpr const char *Component = "Ratchet"; … };
///
/// and the library exports the maker with HALCYON_COMPONENT(DBUpdater, TheImplementation).
/// A library that is missing or broken gives Error ComponentMissing, with the file in its text.
void *componentMaker(const char *component);

template <class T>
std::unique_ptr<T> createComponent() {
    return std::unique_ptr<T>(reinterpret_cast<T *(*)()>(componentMaker(T::Component))());
}

#define HALCYON_COMPONENT(Interface, Implementation)                               \
    extern "C" __attribute__((visibility("default"))) Interface *halcyonCreate() { \
        return new Implementation;                                                 \
    }
