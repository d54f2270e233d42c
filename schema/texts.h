#pragma once

#include "platform/system/error.h"

namespace schema {

/// Does a piece of work; a failure's text is the database's own, followed by what could not be done.
template <class Work>
auto doing(const QString &what, const Work &work) {
    try {
        return work();
    } catch (const Error &error) {
        throw Error(error.number(), error.text() + what);
    }
}

}  // namespace schema
