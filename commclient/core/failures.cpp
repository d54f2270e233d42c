#include "failures.h"

#include "domain/protocol.h"
#include "texts/commclient/failures.h"

#include <algorithm>

namespace commclient {

namespace {
/// The site, the line, the port or the server was busy, silent or garbled. All others need somebody to mend
/// something.
constexpr int passing[] = {ERR_PORT_TIMEOUT,  ERR_LOGON,          ERR_RECORD_CRC,     ERR_OTHER_SITE,
                           ERR_LINK_LOST,     ERR_TERMINAL_OPEN,  ERR_WAITFOR,        ERR_MODEM_BUSY,
                           ERR_CONNECTION,    ERR_INTERNAL,       ERR_NO_HEADER,      ERR_NOT_LOGGED_ON,
                           ERR_NOT_CONNECTED, ERR_UNKNOWN_ANSWER, ERR_RECORD_RETRIES, ERR_CARD_SORT,
                           ERR_NO_DIAL_TONE,  ERR_NO_CARRIER,     ERR_NO_ANSWER,      ERR_MODEM_SILENT,
                           ERR_CLEAR_SILENT,  ERR_SERVER_ENDING,  ERR_OTHER_LINE,     ERR_GAUGE_CHECKSUM,
                           ERR_PASSTHROUGH,   ERR_GAUGE_TIMEOUT,  ERR_PORT,           ERR_UNKNOWN_RESPONSE};

constexpr int TextOfError = 20000;  // plus an error's number gives the number of its text

QString words(int number) {
    const QString name = protocolText(number);
    const TextEntry explanation = findText(Text::failuresTable, TextOfError + number);
    if (!explanation) return name.isEmpty() ? text(Text::UnknownFailure).arg(number) : name + '.';
    return name.isEmpty() ? text(explanation) : name + ": " + text(explanation);
}
}  // namespace

Failure serverFailure(int number) {
    const bool passes = std::ranges::count(passing, number) > 0;
    return {passes ? TWComDLL::NonCritical : TWComDLL::Critical, number, words(number)};
}

}  // namespace commclient
