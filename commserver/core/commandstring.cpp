#include "commandstring.h"

#include "domain/protocol.h"
#include "platform/system/files.h"

namespace commserver {

QByteArray ParseText(const QString &text, Logs &logs) {
    const QByteArray source = toAnsi(text);
    QByteArray result;
    for (qsizetype i = 0; i < source.size(); ++i) {
        const bool quote = source[i] == '"' || source[i] == '\'';
        if (!quote && source[i] != '(') continue;
        const qsizetype end = source.indexOf(quote ? source[i] : ')', i + 1);
        if (end < 0 && quote) logs.raise(ERR_PARSE, "APCommGen.ParseQuote", "No closing quote: " + text);
        if (end < 0) logs.raise(ERR_PARSE, "APCommGen.ParseASCII", "No closing paren: " + text);

        const QByteArray inside = source.mid(i + 1, end - i - 1);
        if (quote) {
            result += inside;
        } else {
            bool isNumber;
            const int code = inside.trimmed().toInt(&isNumber);
            if (!isNumber)
                logs.raise(ERR_PARSE, "APCommGen.ParseASCII", "Type mismatch: " + fromAnsi(inside));
            if (code < 0 || code > 255)
                logs.raise(ERR_PARSE, "APCommGen.ParseASCII",
                           QStringLiteral("Number is outside of ASCII range: %1").arg(code));
            result += char(code);
        }
        i = end;
    }
    return result;
}

}  // namespace commserver
