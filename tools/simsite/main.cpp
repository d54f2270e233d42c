/*
 * Turns the command line into a Setup, builds the site from it and dispenses the past fuellings
 * before the faults are set and the first port or terminal opens. It then prints where to call and
 * runs the event loop, whose timer adds a fuelling at each interval. Exceptions from setting up
 * end in the handler below main, with a message and exit code 1.
 */
#include "site.h"

#include <cstdio>
#include <QCommandLineParser>
#include <QCoreApplication>
#include <QTimer>

using namespace simsite;

namespace {
// An entry with a value name takes a value, and a fourth string is its default; one without is a
// switch, read with isSet().
const QList<QCommandLineOption> options = {
    {"site", "The site's id.", "number", "1"},
    {"port", "The loopback port; a free one without it.", "number", "0"},
    {"serial", "Answer on a pseudo-terminal instead."},
    {"gauge-port", "A controller's gauge also answers on this port.", "number"},
    {"passwords", "The controller's passwords, in order.", "a,b,c"},
    {"code", "The gauge's security code.", "code"},
    {"cards", "The cards that it holds; D: or V: in front makes a driver's or a vehicle's.", "list",
     "1001,1002,1003"},
    {"account", "The account that they are on; 0 for none.", "number", "1"},
    {"pin", "The PIN that they have.", "digits"},
    {"fuellings", "How many it has dispensed in the last day.", "count", "25"},
    {"every", "Seconds from one further fuelling to the next; 0 for none.", "seconds", "60"},
    {"baud", "Send no faster than this.", "rate", "0"},
    {"seed", "Another number gives other fuellings.", "number", "1"},
    {"garble", "Damage this record once.", "record", "0"},
    {"stall", "Fall silent at this record.", "record", "0"},
    {"hang-up", "End the call at this record.", "record", "0"},
    {"refuse", "Refuse these cards in an update.", "list"},
    {"network", "Clear nothing, as if some fuellings had yet to reach their card network."},
};

// "D:1001" becomes driver card 1001 and "1001" a single card: the last section is the whole text
// if there is no colon.
Card cardOf(const QString &text, int account, const QString &pin) {
    const Card::Type type = text.startsWith("D:")   ? Card::Driver
                            : text.startsWith("V:") ? Card::Vehicle
                                                    : Card::Single;
    return {.number = text.section(':', -1), .type = type, .account = account, .pin = pin};
}

void say(const QString &text) {
    std::puts(qPrintable(text));
    // Into a pipe, output would otherwise stay in the buffer, and a program waiting to learn the
    // port would wait on.
    std::fflush(stdout);
}
}  // namespace

int main(int argc, char **argv) try {
    QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription("A simulated fuelling site, for trying Halcyon without a real one.");
    parser.addHelpOption();
    parser.addPositionalArgument("device", "r410, r7300 or gauge");
    parser.addOptions(options);
    parser.process(application);
    // Joining the arguments lets a missing device and a surplus one fail the same comparison.
    // showHelp() exits and doesn't return.
    const QString device = parser.positionalArguments().join(' ').toLower();
    if (device != "r410" && device != "r7300" && device != "gauge") parser.showHelp(2);
    // Negative numbers and text that is no number become 0.
    const auto number = [&](const char *name) { return std::max(0, parser.value(name).toInt()); };
    // Empty parts are skipped, so "1001,,1002" gives two cards.
    const auto list = [&](const char *name) { return parser.value(name).split(',', Qt::SkipEmptyParts); };

    // Here empty parts are kept, since a password counts by its position: in "a,,c" the last one
    // remains the third. A gauge gets the R7300's setup.
    Setup setup{device == "r410" ? Setup::R410 : Setup::R7300, number("site"),
                parser.value("passwords").split(','), parser.value("code")};
    for (const QString &card : list("cards"))
        setup.cards.push_back(cardOf(card, number("account"), parser.value("pin")));
    // The cards refer to this account by its number; with 0 there is neither an account nor a
    // reference to one.
    if (number("account") > 0) setup.accounts.push_back({number("account"), "CITY WORKS"});
    setup.baud = number("baud");
    setup.seed = number("seed");
    Site site(setup);
    site.dispense(number("fuellings"));
    // The 1 lets the garbling strike once. The gauge counts its answers from 1, so a fault left at
    // 0 never meets one of them.
    site.setFaults(
        {number("garble"), 1, number("stall"), number("hang-up"), list("refuse"), parser.isSet("network")});

    const Site::Device called = device == "gauge" ? Site::Gauge : Site::Controller;
    // Printed only once the device can be called, so whoever reads the line may connect at once.
    say(device + ": " + (parser.isSet("serial") ? site.plugIn(called) : site.listen(called, number("port"))));
    // Asks whether the option is set rather than for its number, because 0 is a valid request for
    // a free port.
    if (parser.isSet("gauge-port")) say("gauge: " + site.listen(Site::Gauge, number("gauge-port")));

    QTimer customers;
    customers.callOnTimeout([&] { site.dispense(1); });
    // A timer with an interval of 0 would fire on each pass of the event loop, so 0 leaves it
    // stopped.
    if (number("every") > 0) customers.start(std::chrono::seconds(number("every")));
    return application.exec();
} catch (const std::exception &failure) {
    std::fprintf(stderr, "simsite: %s\n", failure.what());
    return 1;
}
