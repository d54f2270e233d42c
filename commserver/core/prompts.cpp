#include "prompts.h"

#include "domain/protocol.h"

#include <algorithm>

namespace commserver {

namespace {
constexpr int LongestAnswer = 1 << 20;  // nothing that a prompt could end
}

QByteArray Gobble(DeviceLink &link, int quietTime, int totalTime) {
    const QDeadlineTimer end(totalTime);
    QByteArray answer;
    while (true) {
        const QByteArray piece =
            link.ReceiveSome(int(std::min<qint64>(quietTime + 100, end.remainingTime())));
        if (piece.isEmpty() && !end.hasExpired()) return answer;
        answer += piece;
        // What never pauses may be the card backup of a call that broke off, with its PINs.
        if (end.hasExpired() || answer.size() > LongestAnswer)
            link.logs().raise(
                ERR_UNKNOWN_ANSWER, "APCommGen.Gobble",
                QStringLiteral("Unknown Response: [%1 characters withheld]").arg(answer.size()));
    }
}

QByteArray ReadPrompt(DeviceLink &link, int quietTime, int totalTime) {
    const QByteArray answer = Gobble(link, quietTime, totalTime);
    if (answer.contains(QByteArray(8, '\a'))) return "\a";
    const QByteArray prompt = LastLine(TrimNonPrintable(answer)).trimmed().right(10);
    return prompt == "l>" || prompt == "r>" ? prompt : prompt.toUpper();
}

QByteArray SendAndReadPrompt(DeviceLink &link, const QByteArray &text, int quietTime, int totalTime) {
    link.Flush();
    link.Transmit(text);
    return ReadPrompt(link, quietTime, totalTime);
}

QByteArray GetPromptWithCR(DeviceLink &link, int retries, int quietTime) {
    QByteArray prompt;
    do prompt = SendAndReadPrompt(link, "\r", quietTime, 15000);
    while (prompt.isEmpty() && --retries > 0);
    return prompt;
}

bool IsPrintable(char character) {
    return character >= 32 && character <= 126;
}

QByteArray TrimNonPrintable(const QByteArray &text) {
    const auto first = std::find_if(text.begin(), text.end(), IsPrintable);
    const auto last = std::find_if(text.rbegin(), text.rend(), IsPrintable).base();
    return first < last ? QByteArray(first, last - first) : QByteArray();
}

QByteArray LastLine(const QByteArray &text) {
    return text.mid(std::max(text.lastIndexOf('\r'), text.lastIndexOf('\n')) + 1);
}

QByteArray StripTrailingCR(const QByteArray &text) {
    return text.chopped(text.endsWith('\r') ? 1 : text.endsWith("\r\n") ? 2 : 0);
}

}  // namespace commserver
