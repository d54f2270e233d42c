#pragma once

#include "platform/system/error.h"
#include "texts/converter/imports.h"

namespace converter {

/// The failure whose number is that of its text.
inline Error failure(TextEntry message, const QString &detail = {}) {
    constexpr int mostInAMessageBox = 1000;
    return Error(message.number, text(message) + detail.left(mostInAMessageBox));
}

/// A failure whose reason stands in the log already.
struct LoggedError : Error {
    explicit LoggedError(const Error &error) : Error(error) {}
};

}  // namespace converter
