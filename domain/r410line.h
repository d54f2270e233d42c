#pragma once

#include <QByteArrayView>

#include <algorithm>

/// An R410 tells a fuelling in a line of 66 characters, or of 72 where the price needs five digits. It
/// begins with the day, and ends in the last two digits of its site's id.
namespace R410Line {
inline constexpr qsizetype Short = 66, Long = 72;
inline constexpr qsizetype SiteDigits = 2;

inline bool isWhole(QByteArrayView line) {
    const auto areDigits = [](QByteArrayView text) {
        return std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
    };
    return (line.size() == Short || line.size() == Long) && !line.contains('/') && areDigits(line.first(6)) &&
           areDigits(line.last(SiteDigits));
}
}  // namespace R410Line
