#pragma once

#include <QString>
#include <span>

/// A text of a string table. The build makes a header "texts/PROGRAM/TABLE.h" of each file
/// data/texts/PROGRAM/TABLE.txt, with a constant for each of its lines:
///
///     4708<tab>TankType<tab>Tank Type:        is shown with        text(Text::TankType)
///
/// "\n" is a line break, and access keys ("&Save") stay in. A text whose name is "-" has no constant and
/// can only be found by its number, in the whole table: `Text::menusTable` for menus.txt.
struct TextEntry {
    int number = 0;
    const char *words = nullptr;

    explicit operator bool() const { return words != nullptr; }
    friend bool operator==(TextEntry a, TextEntry b) { return a.number == b.number; }
};

inline QString text(TextEntry entry) {
    return QString::fromUtf8(entry.words);
}

/// No text where the table has none with the number.
inline TextEntry findText(std::span<const TextEntry> table, int number) {
    for (const TextEntry &entry : table)
        if (entry.number == number) return entry;
    return {};
}

/// A caption without its access key, for a title or a sentence.
inline QString withoutAccessKey(QString caption) {
    for (qsizetype i = caption.indexOf('&'); i >= 0; i = caption.indexOf('&', i + 1)) caption.remove(i, 1);
    return caption;
}
