#pragma once

#include <ostream>
#include <QString>

#include "platform/database/value.h"

/// So that GoogleTest prints texts and values readably; every test includes this.
inline void PrintTo(const QString &text, std::ostream *out) {
    *out << '"' << text.toStdString() << '"';
}
inline void PrintTo(const Value &value, std::ostream *out) {
    if (value.isNull())
        *out << "Null";
    else
        PrintTo(value.toString(), out);
}
