#include "platform/settings.h"

#include <QCoreApplication>

/// The other process in tests of what several programs do at once.
int main(int argc, char **argv) {
    QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.value(1) == "count") {  // NAME TIMES
        Settings settings("Software\\Tarnwell\\Counts");
        for (int i = 0; i < arguments.value(3).toInt(); ++i)
            settings.set(arguments.value(2), settings.number(arguments.value(2)) + 1);
    }
}
