/*
 * Turns single values into short codes of fixed width; each function depends on its argument
 * alone.
 */
#include "exportcodes.h"

#include "numbers.h"

namespace converter {

QString DayOfYear(QDate date) {
    return padded(date.dayOfYear(), 3);
}

QString ExportTransTypeCode(const QString &termCode) {
    constexpr std::pair<const char *, const char *> codes[] = {{"EF", "T1"}, {"N", "T2"}, {"J", "T3"},
                                                               {"O", "T5"},  {"Z", "T6"}, {"CDKLM", "T8"}};
    // The size is tested because contains() would also find the empty text or "CD". "K" gives
    // "T8".
    for (const auto &[letters, code] : codes)
        if (termCode.size() == 1 && QString(letters).contains(termCode)) return code;
    return "T0";
}

QString DigitSumCode(const QString &text) {
    int sum = 0;
    for (const QChar character : text)
        if (character >= '0' && character <= '9') sum += character.unicode() - '0';
    // "A17" sums to 8 and gives "008".
    return padded(sum, 3).right(3);
}

}  // namespace converter
