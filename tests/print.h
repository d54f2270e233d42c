#pragma once

#include <ostream>
#include <QString>

/// So that GoogleTest prints texts readably; every test includes this.
inline void PrintTo(const QString &text, std::ostream *out) {
    *out << '"' << text.toStdString() << '"';
}
