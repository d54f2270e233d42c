/*
 * Pins the text form of protocol messages and the fixed layout of a connect request. A message is
 * a three-digit code followed by fields that are separated by semicolons. One filled request
 * serves the tests, which write it as a record, read it back, cut it short, compare its key and
 * mask it. Offsets in a record count from 0, and within a message they are 4 higher, for the code
 * and its semicolon.
 */
#include "domain/protocol.h"
#include "domain/connectrequest.h"

#include <gtest/gtest.h>

TEST(Protocol, FieldsAreReadByPosition) {
    const QString poll = protocolMessage(CMD_CAPTURE, "C:\\data\\r7300.trn", "Y");
    EXPECT_EQ(poll, "201;C:\\data\\r7300.trn;Y");
    EXPECT_EQ(protocolCode(poll), CMD_CAPTURE);
    EXPECT_EQ(GetField(poll, 0), "201");
    EXPECT_EQ(GetField(poll, 2), "Y");
    // A position behind the last field or before the first gives an empty text, and so does an
    // empty message.
    EXPECT_EQ(GetField(poll, 3), "");
    EXPECT_EQ(GetField(poll, -1), "");
    EXPECT_EQ(GetField("", 0), "");
    EXPECT_EQ(protocolMessage(CMD_OPEN_CONSOLE), "001");
    EXPECT_EQ(protocolName(CMD_CAPTURE), "CMD_CAPTURE");
    EXPECT_EQ(protocolText(RSP_BUSY), "ComSrvr Busy");
}

TEST(Protocol, OnlyThreeDigitsAreACode) {
    // The texts "-12" and " 20" are three characters long and would pass as numbers, but they
    // aren't three digits.
    for (const char *text : {"", "20", "2001", "abc;", "-12", "20x;1", ";200", " 20"})
        EXPECT_EQ(protocolCode(text), -1) << text;
}

namespace {
ConnectRequest passthroughRequest() {
    ConnectRequest request;
    request.ConnectWho = ConnectRequest::Gauge;
    request.Systype = 300;  // needs both bytes
    request.SiteLine = {"9600", "N", "8", "1", "1"};
    request.SiteID = "007";
    request.SitePhone = "10.0.0.5/3001";
    request.isdirect = "N";
    request.LoginName = "operator";
    // The euro sign isn't in Latin-1, so reading this password back also tests how the record
    // encodes text.
    request.Password1 = QString::fromUtf8("geheimn\u00fc\u20ac");
    request.GaugeType = 7;
    request.ConnectMethod = ConnectRequest::Passthrough;
    request.GaugeLine = {"1200", "E", "7", "1.5", "255"};
    request.SecCode = "123456";
    request.SupportsRec = "1";
    return request;
}
}  // namespace

TEST(ConnectRequest, KeepsItsLayout) {
    const QString record = passthroughRequest().toRecord();
    ASSERT_EQ(record.size(), 221);
    // Numbers take two bytes, the low one first: 300 is 1 * 256 + 44, which gives 2c 01. The
    // length is passed because the literal contains a zero byte.
    EXPECT_EQ(record.left(4), QString::fromLatin1("\x02\x00\x2c\x01", 4));
    // The widths are 5, 1, 1, 3 and 3, filled up with spaces.
    EXPECT_EQ(record.mid(4, 13), "9600 N81  1  ");
    EXPECT_EQ(record.mid(50, 25).trimmed(), "10.0.0.5/3001");
    EXPECT_EQ(record.mid(108, 10), "operator  ");
    EXPECT_EQ(record.mid(138, 4), QString::fromLatin1("\x07\x00\x03\x00", 4));
    EXPECT_EQ(record.mid(210), "123456    1");

    const ConnectRequest read = ConnectRequest::fromRecord(record);
    EXPECT_EQ(read.toRecord(), record);
    EXPECT_EQ(read.Password1, passthroughRequest().Password1);
    EXPECT_EQ(read.GaugeLine.StopBits, "1.5");
}

TEST(ConnectRequest, AShortRecordKeepsWhatItHas) {
    for (const int length : {0, 1, 19, 100}) {
        const ConnectRequest read = ConnectRequest::fromRecord(passthroughRequest().toRecord().left(length));
        // One character is half of a number and reads as 0. The site line fills 4 to 16, so a
        // length of 19 has its baud rate, while the gauge type at 138 and the code at 210 lie
        // beyond all four lengths.
        EXPECT_EQ(read.ConnectWho, length > 1 ? 2 : 0);
        EXPECT_EQ(read.SiteLine.Baud, length > 17 ? "9600" : "");
        EXPECT_EQ(read.SecCode, "");
        EXPECT_EQ(read.GaugeType, 0);
    }
}

TEST(ConnectRequest, TheKeyTellsTheLine) {
    ConnectRequest gauge = passthroughRequest(), controller = gauge;
    // A gauge that is reached by passthrough shares the controller's line, so the keys have to
    // agree, even with the parity in another case.
    controller.ConnectWho = ConnectRequest::Controller;
    controller.SiteLine.Parity = "n";
    EXPECT_EQ(gauge.connectionKey(), "9600N81110.0.0.5/3001");
    EXPECT_EQ(gauge.connectionKey(), controller.connectionKey());
    gauge.ConnectMethod = ConnectRequest::OwnLine;
    // With a line of its own the gauge's settings make the key, and the phone is left out.
    EXPECT_EQ(gauge.connectionKey(), "1200E71.5255");
}

TEST(ConnectRequest, LogsSeeNoCredentials) {
    const QString message = protocolMessage(CMD_CONNECT, passthroughRequest().toRecord());
    const QString masked = withoutCredentials(message);
    EXPECT_EQ(masked.size(), message.size());
    EXPECT_EQ(masked.mid(4, 108), message.mid(4, 108));
    // Each hidden character becomes one star, so the later fields keep their places. Login and
    // password fill 108 to 137 of the record, the security code 210 to 219.
    EXPECT_EQ(masked.mid(112, 30), QString(30, '*'));
    EXPECT_EQ(masked.mid(214, 11), QString(10, '*') + '1');
    // Cut at 115, the message has three characters of the login left, and these are masked too.
    EXPECT_EQ(withoutCredentials(message.left(115)), message.left(112) + "***");
    EXPECT_EQ(withoutCredentials("103;operator"), "103;operator");
}
