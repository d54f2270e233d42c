#include "platform/messages/messagesocket.h"
#include "platform/system/settings.h"

#include <sqlite3.h>
#include <cstdio>
#include <QCoreApplication>
#include <QSocketNotifier>

/// The other process in tests of what several programs do at once.
namespace {
/// count NAME TIMES: adds 1 to a setting.
int count(const QString &name, int times) {
    Settings settings("Software\\Tarnwell\\Counts");
    for (int i = 0; i < times; ++i) settings.set(name, settings.number(name) + 1);
    return 0;
}

/// echo NAME: opens a message socket, tells on the output how that went, and sends back what comes;
/// "flood;TIMES;TEXT" comes back as often as it says.
int echo(const QString &name) {
    MessageSocket socket;
    socket.open(name);
    std::printf("%d\n", socket.lastError());
    std::fflush(stdout);
    if (socket.lastError()) return 1;

    QObject::connect(&socket, &MessageSocket::received, [&](const Message &message) {
        const int times = message.text.startsWith("flood;") ? message.text.section(';', 1, 1).toInt() : 1;
        for (int i = 0; i < times; ++i) socket.send(message.sender, message.text, message.flags);
    });
    QSocketNotifier parent(0, QSocketNotifier::Read);  // the end of the input is the end of the test
    QObject::connect(&parent, &QSocketNotifier::activated, &QCoreApplication::quit);
    return QCoreApplication::exec();
}

/// sql FILE STATEMENT: runs it without waiting for a lock, and ends with SQLite's result.
int sql(const QString &file, const QString &statement) {
    sqlite3 *db = nullptr;
    sqlite3_open(file.toUtf8(), &db);
    const int result = sqlite3_exec(db, statement.toUtf8(), nullptr, nullptr, nullptr);
    sqlite3_close(db);
    return result;
}
}  // namespace

int main(int argc, char **argv) {
    QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.value(1) == "count") return count(arguments.value(2), arguments.value(3).toInt());
    if (arguments.value(1) == "echo") return echo(arguments.value(2));
    if (arguments.value(1) == "sql") return sql(arguments.value(2), arguments.value(3));
    return 2;
}
