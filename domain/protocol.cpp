/*
 * Finds names and texts for protocol codes and takes messages apart. The table is generated from
 * the macro list in the header, so a code added there is found here without further change. Name
 * and text lookups go through one linear search, while field and code parsing work on the message
 * text alone and don't ask whether a code is in the table.
 */
#include "protocol.h"

#include <algorithm>
#include <iterator>

namespace {
struct Row {
    int code;
    const char *name;
    const char *text;
};
constexpr Row table[] = {
#define HALCYON_NAMED(code, name, text) {code, #name, text},
#define HALCYON_PLAIN(code, text) {code, "", text},
    HALCYON_PROTOCOL(HALCYON_NAMED, HALCYON_PLAIN)
#undef HALCYON_NAMED
#undef HALCYON_PLAIN
};

Row find(int code) {
    const auto row =
        std::find_if(std::begin(table), std::end(table), [=](const Row &row) { return row.code == code; });
    // A code outside the table gives a row with empty strings, so callers needn't check for a
    // failed search.
    return row == std::end(table) ? Row{code, "", ""} : *row;
}
}  // namespace

QString protocolName(int code) {
    return QString::fromLatin1(find(code).name);
}

QString protocolText(int code) {
    return QString::fromLatin1(find(code).text);
}

QString GetField(const QString &message, int number) {
    qsizetype start = 0;
    for (int field = 0; field < number; ++field) {
        // A missing separator makes indexOf give -1 and start 0, which a found one can't do. In
        // "502;905", field 1 starts at 3 + 1 = 4, and looking for field 2 ends with start 0.
        start = message.indexOf(QLatin1Char(';'), start) + 1;
        if (start == 0) return {};
    }
    const qsizetype end = message.indexOf(QLatin1Char(';'), start);
    // A negative number skips the loop and would otherwise read the code as its field. The last
    // field has no separator behind it, and a length of -1 takes the rest.
    return number < 0 ? QString() : message.mid(start, end < 0 ? -1 : end - start);
}

int protocolCode(const QString &message) {
    const QString code = message.left(4);
    const bool whole = code.size() == 3 || (code.size() == 4 && code[3] == QLatin1Char(';'));
    const auto isDigit = [](QChar c) { return c >= QLatin1Char('0') && c <= QLatin1Char('9'); };
    // The length is tested first, because begin() + 3 would run past the end of a shorter text.
    // The digits are tested one by one since toInt alone would also take "-12" or " 12".
    return whole && std::all_of(code.begin(), code.begin() + 3, isDigit) ? code.left(3).toInt() : -1;
}
