#pragma once

#include <QString>

/// What a client asks with CMD_CONNECT: a site, how it is reached, and which of its devices is meant.
/// In the message it is a record of 221 characters: numbers take two (low byte first), texts stand
/// left-aligned in fields of fixed width.
struct ConnectRequest {
    enum Who { Nobody, Controller, Gauge };                      // ConnectWho
    enum Method { OwnLine = 1, OwnPhone = 2, Passthrough = 3 };  // ConnectMethod

    /// The parameters of a serial line.
    struct Line {
        QString Baud, Parity, length, StopBits, Port;
    };

    int ConnectWho = Nobody;
    int Systype = 0;  // chooses the controller's dialogue
    Line SiteLine;
    QString SiteID;
    QString PreDialStr, PostDialStr;  // command-file strings
    QString SitePhone;                // or a network address, "/" and a port
    QString InActiveTimeout;          // minutes
    QString isdirect;                 // "Y": the controller is reached without dialling
    QString LoginName, Password1, Password2;
    int GaugeType = 0;      // chooses the gauge's dialogue; 0 = no gauge
    int ConnectMethod = 0;  // how the gauge is reached
    QString GaugePhone;
    Line GaugeLine;
    QString SwitchStr;  // switches a shared line over to the gauge
    QString SecCode;
    QString SupportsRec;  // "1": the gauge makes reconciliation reports

    QString toRecord() const;
    static ConnectRequest fromRecord(const QString &record);  // what a short record lacks stays empty

    bool isDirect() const { return isdirect == QLatin1String("Y"); }
    /// The gauge is reached through the controller.
    bool usesPassthrough() const { return ConnectWho == Gauge && ConnectMethod == Passthrough; }
    /// The same for two requests that use the same line.
    QString connectionKey() const;
};

/// The message as a log may show it: credentials of a connect request turn into asterisks.
QString withoutCredentials(const QString &message);
