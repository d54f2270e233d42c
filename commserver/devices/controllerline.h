#pragma once

#include "clsdevice.h"
#include "vocabulary.h"

namespace commserver {

/// The exchanges that every dialogue with a site controller is made of. Each begins and ends at a prompt.
/// A controller that falls silent ends them with ERR_PORT_TIMEOUT.
class ControllerLine {
public:
    /// The device gives time-out, retries and delay.
    ControllerLine(DeviceLink &link, const Vocabulary &words, const clsDevice &device)
        : m_link(link), m_words(words), m_device(device) {}

    /// Sends nothing but CRs until one of the family's prompts answers; ERR_CONNECTION where nothing does
    /// within so many milliseconds, ERR_LOGON where something else does.
    QByteArray findPrompt(int patience);
    /// Sends a line, and gives the prompt that follows.
    QByteArray enter(const QByteArray &text);
    /// Gives a command that the controller has to answer with its "OK"; ERR_UNKNOWN_ANSWER otherwise.
    void order(const QByteArray &command, bool promptFollows = true);

    /// Has a list sent, and hands over its records in order. Where the list changes on the way, they begin
    /// again with number 1. ERR_RECORD_CRC where one doesn't come whole after the retries.
    using Take = std::function<void(int number, const QByteArray &record)>;
    void receiveList(const QByteArray &command, const Take &take);
    /// False: the controller refuses it. ERR_RECORD_RETRIES where it doesn't get there whole.
    bool sendRecord(const QByteArray &command, int number, const QByteArray &record);

private:
    struct ListPosition {
        int count = 0;        // of the good records
        QByteArray lastLine;  // the last of them, as it came
    };
    enum class ListEnd { Complete, Damaged, Moved };

    QByteArray askForPrompt(int quiet);
    ListEnd receiveRest(const QByteArray &command, ListPosition &position, const Take &take);
    void begin(const QByteArray &text);
    QByteArray next();  // a line or a prompt
    QByteArray skipToPrompt(QByteArray said);
    QByteArray answerTo(const QByteArray &command);
    void expectReady(const QByteArray &prompt) const;
    bool isPrompt(const QByteArray &text) const;
    void stopList();

    DeviceLink &m_link;
    const Vocabulary &m_words;
    const clsDevice &m_device;
    QByteArray m_pending;  // has arrived and is not read yet
};

}  // namespace commserver
