#pragma once

#include "seriallink.h"

namespace commserver {

/// A modem on a serial port. It is reset with "AT", initialised, and dials; the link is connected when
/// the carrier comes up, or, on a port that can't tell, when the modem says so.
class ModemLink : public SerialLink {
    Q_OBJECT
public:
    ModemLink(const LinkSettings &settings, Logs &logs, clsCommDetailLog &detailLog);

    void OpenComm() override;
    void Connect() override;
    void Hangup() override;
    QString Settings() const override { return m_settings.PhoneNumber; }
    QString modemPort() const override { return "COM" + m_settings.PortNumber; }

protected:
    void close() override;
    void carrierChanged(bool up) override;

private:
    struct Result;
    static const Result results[];

    void command(eCommState state, const QByteArray &text);
    void readAnswers(const QByteArray &bytes);
    const Result *resultOf(const QByteArray &line);
    void handle(const Result &result);
    void giveUp(int number, const QString &text);

    QByteArray m_command;  // what the modem may echo
    QByteArray m_answers;
    bool m_listening = false;
    QTimer m_patience;  // until the modem must have answered, or the dial succeeded
};

}  // namespace commserver
