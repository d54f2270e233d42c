#include "commserver/core/server.h"
#include "platform/system/settings.h"

#include <cstdio>
#include <QCoreApplication>

/// The communication server without its windows and its pause between two calls. It tells when it listens.
int main(int argc, char **argv) {
    QCoreApplication application(argc, argv);
    commserver::Server server({Settings::folder(), {}, {.retryWait = 0, .endWait = 300'000, .link = {}}});
    QObject::connect(&server, &commserver::Server::ended, &application, &QCoreApplication::quit);
    if (!server.open()) return 1;
    std::puts("listening");
    std::fflush(stdout);
    return application.exec();
}
