/*
 * Tests the windows of the server: terminal screen, terminal window, status window and tray icon.
 * Input comes as bytes written to the screen, as text from a simulated serial site or as signals
 * of a Status object, and the tests check the lines, visibility, tips and log entries that follow.
 * Where an effect may come late, the test waits for it with happens instead of checking once.
 */
#include "commserver/windows/statuswindow.h"
#include "commserver/windows/terminalwindow.h"
#include "commserver/windows/trayicon.h"
#include "domain/settingskeys.h"
#include "fixtures.h"
#include "platform/system/settings.h"
#include "shared/windows/dialoghelp.h"
#include "shared/windows/help.h"

#include <gtest/gtest.h>

#include <QMenuBar>
#include <QTemporaryDir>
#include <QTest>
#include <QTextBrowser>

using namespace commserver;

TEST(TerminalScreen, ShowsWhatComesAndTellsWhatIsTyped) {
    TerminalScreen screen;
    screen.resize(screen.sizeHint());
    QByteArray typed;
    QObject::connect(&screen, &TerminalScreen::typed, [&](const QByteArray &text) { typed += text; });
    // The escape sequences for bold and normal take up no room, the byte fc is ü in Latin-1, and
    // the backspace moves onto the X so that the exclamation mark replaces it. That leaves "two ü
    // !".
    screen.write("one\r\n\x1b[1mtwo\x1b[0m \xfc X\b!\r\n");
    EXPECT_EQ(screen.line(0), "one");
    EXPECT_EQ(screen.line(1), QString::fromUtf8("two ü !"));
    screen.resize(0, 0);  // minimised
    screen.clear();
    EXPECT_EQ(screen.line(0), "");

    QTest::keyClicks(&screen, "Ab1");
    QTest::keyClick(&screen, Qt::Key_Return);
    QTest::keyClick(&screen, Qt::Key_Backspace);
    QTest::keyClick(&screen, Qt::Key_C, Qt::ControlModifier);
    QTest::keyClick(&screen, Qt::Key_Up);
    // Return gives a lone carriage return, Ctrl+C the control character 3, and the arrow key the
    // escape sequence of a terminal's cursor key.
    EXPECT_EQ(typed, "Ab1\r\b\x03\x1b[A");
}

TEST(TerminalScreen, SurvivesAnythingThatASiteSends) {
    TerminalScreen screen;
    screen.write("\x81\x1b[J\x9d\x1b[X\x1b#4\x1b[4h" + QByteArray(200, 'x') + "\x1b[4h\x8f\x90" +
                 "9 this\r\n");
    // The fixed seed gives the same megabyte of noise in each run, so a failure can be repeated.
    // The top byte of the state is taken because the low bits of such a generator repeat after
    // short cycles.
    quint32 random = 1;
    QByteArray noise(1 << 20, 0);
    for (char &byte : noise) byte = char((random = random * 1664525 + 1013904223) >> 24);
    screen.write(noise);
    screen.write(
        "\x1b"
        "c\r\nhello there");
    EXPECT_TRUE(screen.line(1).contains("hello there")) << screen.line(1).toStdString();
}

TEST(TerminalWindow, GivesTheLinkToTheOperator) {
    Logs logs;
    Port port(logs);
    SerialSite site(9);
    LinkSettings settings;
    settings.PortNumber = "9";
    settings.BaudRate = "9600";
    settings.Parity = "N";
    settings.length = "8";
    settings.stopbits = "1";
    port.OpenComm(settings);
    port.Connect();
    site.send("hello");
    EXPECT_TRUE(happens([&] { return port.deviceLink().WaitFor("hello", 0); }));

    bool isHidden = false;  // when the server hears of the end, and may show its status window
    QObject::connect(&port, &Port::terminalClosed, [&] {
        // Noted at the moment of the signal, because a check after close has returned could not
        // tell which came first, the hiding or the signal.
        isHidden = std::ranges::none_of(QApplication::topLevelWidgets(), &QWidget::isVisible);
    });
    int size;
    {
        TerminalWindow window(port);
        port.OpenTerminalWindow();
        EXPECT_TRUE(window.isVisible());
        auto *screen = window.findChild<TerminalScreen *>();
        EXPECT_EQ(screen->line(0), "Halcyon Chat Window");
        EXPECT_EQ(screen->line(1), "hello");
        site.send("r>");
        EXPECT_TRUE(happens([&] { return screen->line(2) == "r>"; }));
        QTest::keyClicks(screen, "x");
        EXPECT_TRUE(happens([&] { return site.received() == "x"; }));

        const DialogHelp helper;
        QTest::keyClick(screen, Qt::Key_F1);
        HelpWindow *help = nullptr;
        // The assignment inside the condition keeps the window that was found. It is an ASSERT
        // because the next line dereferences the pointer.
        ASSERT_TRUE(happens([&] { return help = qobject_cast<HelpWindow *>(QApplication::activeWindow()); }));
        EXPECT_EQ(help->findChild<QTextBrowser *>()->documentTitle(), "Polling a site");
        help->close();

        const auto choose = [&](const QString &menu, int index) {
            for (QMenu *found : window.findChildren<QMenu *>())
                if (found->title() == menu) found->actions()[index]->trigger();
        };
        choose("Fo&nt", 0);
        size = screen->font().pointSize();
        EXPECT_EQ(size, 14);
        window.close();
        EXPECT_TRUE(isHidden);
        EXPECT_FALSE(port.TerminalOpen());
    }
    // The first window is gone by now, so its font size must have been kept outside it.
    EXPECT_EQ(TerminalWindow(port).findChild<TerminalScreen *>()->font().pointSize(), size);
}

TEST(StatusWindow, ShowsItselfUnlessAClientWorksInBatchMode) {
    Status status;
    clsErrorLog errors;
    StatusWindow window(status, errors);
    // An expected absence uses up the whole patience, so those checks get 300, while an expected
    // window gets 60000 and normally returns much sooner.
    const auto comesUp = [&](int patience) { return happens([&] { return window.isVisible(); }, patience); };
    emit status.showable(true);
    emit status.batchMode(true);
    emit status.calling("001", true, 0);
    EXPECT_FALSE(comesUp(300));
    // Forcing overrides batch mode, but further down it does not override a status that is not
    // showable.
    window.ForceShow();
    EXPECT_TRUE(comesUp(60000));
    emit status.showable(false);
    EXPECT_FALSE(window.isVisible());
    window.ForceShow();
    EXPECT_FALSE(comesUp(300));

    emit status.showable(true);
    emit status.batchMode(false);
    emit status.calling("001", false, 1);
    EXPECT_TRUE(comesUp(60000));
    auto *cancel = window.findChildren<QPushButton *>().last();
    EXPECT_TRUE(cancel->isEnabled());
    emit status.online("001", "COM1:9600,8,N,1");
    EXPECT_FALSE(cancel->isEnabled());
}

TEST(StatusWindow, LogsThatItsDetailsCannotBeRemembered) {
    Settings(SettingsKey::Server).set("StatusDetail", "HIDE");
    const QTemporaryDir folder;
    Status status;
    clsErrorLog errors;
    errors.OpenLog(folder.filePath("commerr.log"));
    StatusWindow window(status, errors);

    // Its lock file's name would be too long, so that not even root can change this copy.
    const QString usual = Settings::file(), unchangeable = folder.filePath(QString(250, 's'));
    QFile::copy(usual, unchangeable);
    // Only the click that saves the detail setting runs against the unchangeable copy. The usual
    // path is put back at once, or later tests would use the copy too.
    qputenv("HALCYON_SETTINGS", QFile::encodeName(unchangeable));
    window.findChildren<QPushButton *>().first()->click();
    qputenv("HALCYON_SETTINGS", QFile::encodeName(usual));

    QFile log(folder.filePath("commerr.log"));
    ASSERT_TRUE(log.open(QFile::ReadOnly));
    EXPECT_TRUE(log.readAll().contains("Cannot save values to registry [984]"));
}

TEST(TrayIcon, NamesAModemsPortAndReturnsToThatTip) {
    Status status;
    const TrayIcon tray(status);
    emit status.online("001", "555-0100", "COM3");
    // Progress comes between going online and being done, so the tip checked at the end has to be
    // the one for the connection again.
    emit status.progress("Polling");
    emit status.done();
    EXPECT_EQ(tray.findChild<QSystemTrayIcon *>()->toolTip(), "Connected to Site 001  [COM3:555-0100]");
}
