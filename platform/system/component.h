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

/// Loads a component before it is needed, for as long as the program runs: an update may replace its file
/// meanwhile, and the new one doesn't fit the old program. One that is missing fails when it is made.
void loadComponent(const char *component);

#define HALCYON_COMPONENT(Interface, Implementation)                               \
    extern "C" __attribute__((visibility("default"))) Interface *halcyonCreate() { \
        return new Implementation;                                                 \
    }
