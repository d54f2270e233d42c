/*
 * Turns a connect request into the fixed-width record of a CMD_CONNECT message and back, and masks
 * its credentials for a log. All three walk the same field list in eachField(), so order, widths
 * and secrecy are settled in one place and can't drift apart. The widths add up to 221, the length
 * to which fromRecord() cuts its input. The record is built as ANSI bytes and carried in a
 * QString.
 */
#include "connectrequest.h"

#include "platform/system/files.h"
#include "protocol.h"

#include <type_traits>

namespace {
enum Secrecy { Open, Secret };

/// The layout of the record: calls `field` with each field in order, its width and its secrecy.
template <class Request, class Field>
void eachField(Request &request, Field &&field) {
    const auto line = [&](auto &line) {
        field(line.Baud, 5, Open);
        field(line.Parity, 1, Open);
        field(line.length, 1, Open);
        field(line.StopBits, 3, Open);
        field(line.Port, 3, Open);
    };
    field(request.ConnectWho, 2, Open);
    field(request.Systype, 2, Open);
    line(request.SiteLine);
    field(request.SiteID, 3, Open);
    field(request.PreDialStr, 30, Open);
    field(request.SitePhone, 25, Open);
    field(request.PostDialStr, 30, Open);
    field(request.InActiveTimeout, 2, Open);
    field(request.isdirect, 1, Open);
    field(request.LoginName, 10, Secret);
    field(request.Password1, 10, Secret);
    field(request.Password2, 10, Secret);
    field(request.GaugeType, 2, Open);
    field(request.ConnectMethod, 2, Open);
    field(request.GaugePhone, 25, Open);
    line(request.GaugeLine);
    field(request.SwitchStr, 30, Open);
    field(request.SecCode, 10, Secret);
    field(request.SupportsRec, 1, Open);
}

// Low byte first: 300 becomes the bytes 44 and 1. The unused width gives numbers the same
// signature as texts, so that the lambda in toRecord() can call either.
QByteArray encoded(int number, int) {
    return QByteArray(1, char(number)) + char(number >> 8);
}
QByteArray encoded(const QString &text, int width) {
    return toAnsi(text).leftJustified(width, ' ', true);
}

void decode(const QByteArray &bytes, int &number) {
    // Past the end of a short record mid() gives fewer bytes, and the number keeps its default.
    // The qint16 brings a negative number back with its sign.
    if (bytes.size() == 2) number = qint16(uchar(bytes[0]) | uchar(bytes[1]) << 8);
}
void decode(const QByteArray &bytes, QString &text) {
    text = fromAnsi(bytes);
    while (text.endsWith(QLatin1Char(' '))) text.chop(1);
}
}  // namespace

QString ConnectRequest::toRecord() const {
    QByteArray record;
    eachField(*this, [&](const auto &value, int width, Secrecy) { record += encoded(value, width); });
    return fromAnsi(record);
}

ConnectRequest ConnectRequest::fromRecord(const QString &record) {
    const QByteArray bytes = toAnsi(record.left(221));
    ConnectRequest request;
    int position = 0;
    eachField(request, [&](auto &value, int width, Secrecy) {
        decode(bytes.mid(position, width), value);
        position += width;
    });
    return request;
}

QString ConnectRequest::connectionKey() const {
    // A passthrough gauge shares the controller's line, so requests for either get the same key.
    const bool viaSite = ConnectWho == Controller || usesPassthrough();
    const Line &line = viaSite ? SiteLine : GaugeLine;
    const QString &phone = viaSite ? SitePhone : GaugePhone;
    return (line.Baud.trimmed() + line.Parity + line.length + line.StopBits.trimmed() + line.Port.trimmed() +
            phone.trimmed())
        .toUpper();
}

QString withoutCredentials(const QString &message) {
    if (protocolCode(message) != CMD_CONNECT) return message;
    QString masked = message;
    qsizetype position = 4;
    const ConnectRequest layout;
    eachField(layout, [&](const auto &, int width, Secrecy secrecy) {
        // Negative once the position lies beyond the end of a short message; the check below then
        // skips the field.
        const qsizetype shown = std::min<qsizetype>(width, masked.size() - position);
        if (secrecy == Secret && shown > 0) masked.replace(position, shown, QString(shown, QLatin1Char('*')));
        position += width;
    });
    return masked;
}
