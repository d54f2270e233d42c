/*
 * Works through a queue of requests to the outside program, whose front stays in place until end()
 * removes it. If the program isn't loaded, proceed() first asks it to open, and its OK makes
 * take() call proceed() again for the same command, this time with the file. Failures of all kinds
 * pass through fail() to end(), which starts the next command.
 */
#include "commandfilelink.h"

#include "domain/protocol.h"
#include "texts/commclient/commands.h"

#include <QDir>

namespace commclient {

// With 1000 milliseconds to the second, the patience is one minute.
CommandFileLink::CommandFileLink(int second) : m_patience(60 * second), m_channel(SocketName::CommandFiles) {
    connect(&m_channel, &Channel::received, this, &CommandFileLink::take);
    connect(&m_channel, &Channel::silent, this, [this] {
        giveUp({TWComDLL::NonCritical, MessageSocket::TimedOut, text(Text::CommandFilesSilent)});
    });
    connect(&m_channel, &Channel::lost, this, [this] {
        giveUp({TWComDLL::NonCritical, MessageSocket::NoSuchSocket, text(Text::CommandFilesEnded)});
    });
}

void CommandFileLink::start(const Command &command) {
    m_commands.push_back(command);
    if (m_commands.size() == 1) return proceed();
    // Ends the running file as unsuccessful. Files queued before the close still get their turn,
    // and a close already under way isn't disturbed.
    if (command.code == CMD_CLOSE && !closes()) end(false);
}

bool CommandFileLink::closes() const {
    return m_commands.front().code == CMD_CLOSE;
}

void CommandFileLink::proceed() {
    const Command &command = m_commands.front();
    m_channel.use(command);
    // Closing a program that isn't loaded sends nothing, yet end() still emits closed().
    if (closes() ? !m_loaded : command.code != CMD_PROCESS_FILE) return end(false);

    const QString path = actualPath(QDir(command.folder).filePath(command.file));
    const bool sent =
        closes()   ? m_channel.send(protocolMessage(CMD_CLOSE), SendImmediate)
        : m_loaded ? m_channel.send(protocolMessage(CMD_PROCESS_FILE, path), SendImmediate)
                   : m_channel.send(protocolMessage(CMD_OPEN_HC, "Tarnwell"), MessageSocket::StartsReceiver);
    if (!sent) return giveUp(m_channel.lastFailure());
    m_channel.await(m_patience);
}

void CommandFileLink::take(int code, const QString &field) {
    // A late answer may come when nothing is under way, and closes() needs a front command.
    if (m_commands.empty()) return;
    if (closes()) {
        if (code == RSP_OK) end(true);
    } else if (code == RSP_OK && !std::exchange(m_loaded, true)) {
        emit loaded();
        proceed();
    } else if (code == RSP_CMDFILE_BUSY) {
        m_channel.await(0);  // no time-out: a command file may work on many sites
        emit running(m_commands.front().file);
    } else if (code == RSP_CMDFILE_DONE) {
        end(true);
    } else if (code == RSP_ERR || code == RSP_BUSY) {
        // A busy answer is its own error number; an error carries it in the field.
        fail(serverFailure(code == RSP_BUSY ? code : field.toInt()));
    }
}

void CommandFileLink::giveUp(const Failure &failure) {
    m_channel.close();
    const bool wasLoaded = std::exchange(m_loaded, false);
    // If a close is under way, end() emits closed() instead, so it comes once.
    if (wasLoaded && (m_commands.empty() || !closes())) emit closed();
    if (!m_commands.empty()) fail(failure);
}

void CommandFileLink::fail(const Failure &failure) {
    m_channel.log(m_commands.front().code, failure);
    emit failed(m_commands.front(), failure.reason);
    end(false);
}

void CommandFileLink::end(bool success) {
    m_channel.await(0);
    if (closes()) {
        m_channel.close();
        m_loaded = false;
        emit closed();
    } else {
        emit fileEnded(success);
    }
    // Popped only after the signals, as fail() passes references to the front command.
    m_commands.pop_front();
    if (!m_commands.empty()) proceed();
}

}  // namespace commclient
