/*
 * Plays both ends of the server: clients that send it messages, and sites that answer its calls. A
 * client gathers incoming messages in a list and hands out the oldest first, running events while
 * it waits. A site cuts incoming bytes into lines, gives each to its script and sends back the
 * result, over a TCP connection or a pseudo-terminal.
 */
#include "fixtures.h"

#include "platform/system/settings.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <termios.h>
#include <unistd.h>

Client::Client(const QString &name) {
    m_socket.setTimeout(60000);
    EXPECT_TRUE(m_socket.open(name)) << m_socket.lastErrorText().toStdString();
    QObject::connect(&m_socket, &MessageSocket::received, [this](const Message &m) { m_received += m.text; });
    QObject::connect(&m_socket, &MessageSocket::notified, [this] { m_received += m_socket.next()->text; });
}

void Client::send(const QString &text, int flags) {
    EXPECT_TRUE(m_socket.send(SocketName::Server, text, flags)) << m_socket.lastErrorText().toStdString();
}

QString Client::ask(const QString &text, int flags) {
    send(text, flags);
    return next();
}

QString Client::next() {
    return happens([this] { return !m_received.isEmpty(); }) ? m_received.takeFirst() : "nothing";
}

// Gives up at the first "nothing", which then stands last in the result, so a missing code ends
// the wait instead of prolonging it forever.
QString Client::until(int code) {
    QStringList answers;
    do answers += next();
    while (protocolCode(answers.last()) != code && answers.last() != "nothing");
    return answers.join(' ');
}

// The pieces in which bytes arrive do not matter: "AT" and then "Z\rX" give the script "ATZ\r" and
// keep "X" for the next line. received() already includes the line when the script runs.
void Site::take(const QByteArray &bytes) {
    m_received += bytes;
    for (const char character : bytes) {
        m_line += character;
        if (character != '\r') continue;
        const QByteArray answer = script(std::exchange(m_line, {}));
        if (!answer.isEmpty()) send(answer);
    }
}

NetworkSite::NetworkSite() {
    EXPECT_TRUE(m_server.listen(QHostAddress::LocalHost));
    QObject::connect(&m_server, &QTcpServer::newConnection, [this] {
        m_peer = m_server.nextPendingConnection();
        QObject::connect(m_peer, &QTcpSocket::readyRead, [this] { take(m_peer->readAll()); });
    });
}

// Needs a caller: m_peer is null until the first connection has come in.
void NetworkSite::send(const QByteArray &text) {
    m_peer->write(text);
}

SerialSite::SerialSite(int port) : m_line(posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK)) {
    EXPECT_TRUE(grantpt(m_line) == 0 && unlockpt(m_line) == 0);
    m_cable =
        open(ptsname(m_line), O_RDWR | O_NOCTTY);  // without it, the line would be down between two links
    // Without raw mode the terminal would echo and could turn carriage returns into line feeds,
    // and take() would never see the end of a line.
    termios raw;
    tcgetattr(m_cable, &raw);
    cfmakeraw(&raw);
    tcsetattr(m_cable, TCSANOW, &raw);
    Settings("Software\\Tarnwell\\Settings\\COM Server\\Ports")
        .set(QStringLiteral("COM%1").arg(port), ptsname(m_line));
    m_notifier = std::make_unique<QSocketNotifier>(m_line, QSocketNotifier::Read);
    QObject::connect(m_notifier.get(), &QSocketNotifier::activated, [this] {
        char bytes[4096];
        const ssize_t count = read(m_line, bytes, sizeof bytes);
        if (count > 0) take(QByteArray(bytes, count));
    });
}

SerialSite::~SerialSite() {
    unplug();
}

void SerialSite::unplug() {
    // The notifier goes first, since it watches m_line. Setting the descriptors to -1 lets the
    // destructor call this again after a test has done so.
    m_notifier.reset();
    for (int *end : {&m_cable, &m_line})
        if (*end >= 0) close(std::exchange(*end, -1));
}

void SerialSite::send(const QByteArray &text) {
    EXPECT_EQ(write(m_line, text, text.size()), text.size());
}

Site::Script modem(const QByteArray &dialled) {
    return [=](const QByteArray &line) -> QByteArray {
        const QByteArray command = line.trimmed();
        if (command.isEmpty()) return {};
        // "ATZ" is answered with "ATZ\r\r\nOK\r\n", while a dial command gets the given text
        // alone, without echo.
        return command.startsWith("ATDT") ? dialled : command + "\r\r\nOK\r\n";  // with its echo
    };
}

ConnectRequest serialRequest(int port) {
    ConnectRequest request;
    request.ConnectWho = ConnectRequest::Controller;
    request.Systype = 1;
    request.SiteLine = {"9600", "N", "8", "1", QString::number(port)};
    request.SiteID = "001";
    request.isdirect = "Y";
    request.LoginName = "operator";
    request.Password1 = "secret1";
    return request;
}

ConnectRequest modemRequest(int port) {
    ConnectRequest request = serialRequest(port);
    request.isdirect = "N";
    request.SitePhone = "555-0100";
    return request;
}

ConnectRequest networkRequest(const NetworkSite &site) {
    ConnectRequest request = serialRequest(1);
    request.isdirect = "N";
    request.SitePhone = site.phone();
    return request;
}

QString connectMessage(const ConnectRequest &request) {
    return protocolMessage(CMD_CONNECT, request.toRecord());
}
