/*
 * Drives a Program inside the test process from its two sides: as a client that sends request
 * texts over a MessageSocket and compares the replies, and as an operator who clicks the visible
 * widgets. The fixture first makes a small database in a scratch folder; a test then starts the
 * Program, opens that database with a 001 request and asks for reports. Dialogs block the click
 * that opens them, so a timer started beforehand has to operate them. Texts of message boxes
 * collect in told, and hasEnded notes the ended signal.
 */
#include "reports/runner/windows/program.h"
#include "domain/protocol.h"
#include "platform/reports/pageview.h"
#include "platform/system/files.h"
#include "tests/console/editor/currentdatabase.h"
#include "tests/platform/scratch.h"

#include <QAction>
#include <QApplication>
#include <QDir>
#include <QLabel>
#include <QListWidget>
#include <QPrintDialog>
#include <QPrinter>
#include <QProgressDialog>
#include <QProxyStyle>
#include <QPushButton>
#include <QTest>

using namespace runner;

namespace {
constexpr int patience = 120000;
// Tests reuse this request where a preview of cards has to succeed. Its range 0* to 9* covers the
// numbers that addCards gives, which begin with 1.
const QString cardList = "302;cCard List.vsr;C;V;0*;9*";

struct Client {
    explicit Client(const QString &name) { socket.open(name); }

    // Takes one message off the socket. A timeout becomes the text "no reply", so the caller's
    // comparison fails legibly instead of reading from an empty queue.
    QString reply() {
        return waitUntil([&] { return socket.waiting() > 0; }, patience) ? socket.next()->text : "no reply";
    }
    // Returns the next message that waits, whatever request it belongs to. A reply left unread
    // earlier would be taken for the answer to this request.
    QString ask(const QString &request) {
        EXPECT_TRUE(socket.send("Tallix", request, SendQueued));
        return reply();
    }
    MessageSocket socket;
};

// Looks through the widgets of the whole application, so windows need not be passed around. Hidden
// widgets do not count, which lets a test check that a window has gone. The result is null when
// nothing matches or the widget found is not a T.
template <class T = QWidget>
T *find(const char *name) {
    for (QWidget *widget : QApplication::allWidgets())
        if (widget->objectName() == name && widget->isVisible()) return qobject_cast<T *>(widget);
    return nullptr;
}

class Runner : public testing::Test {
protected:
    Runner() {
        // Points CUPS at a socket path where no server listens, to keep the machine's own printers
        // out of the results. It has to be set before anything looks for printers.
        qputenv("CUPS_SERVER", "/no/printer");
        makeDatabase("HFW.mdb", 3);
    }

    void makeDatabase(const QString &name, int cards) {
        makeCurrentDatabase(scratch.path(""), name);
        addCards(name, cards);
    }
    // Replaces the cards and does not add to them: after the constructor's 3 cards, a call with
    // 1000 leaves 1000.
    void addCards(const QString &name, int cards) {
        Database db = workspace.open(scratch.path(name));
        db.execute("DELETE FROM Card");
        // Numbers run from 100001 to 100000 + cards. The recursion yields its first row, 1, before
        // it looks at the limit, so the outer condition is needed for zero cards: 1 <= 0 fails and
        // nothing is inserted.
        db.execute(
            "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?1)"
            " INSERT INTO Card (CardNumber, Name, CardType) SELECT 100000 + i, 'Truck', 'V' FROM n WHERE i "
            "<= ?1",
            cards);
    }

    void start(const QStringList &switches = {}) {
        // The new Program is constructed before the assignment destroys the previous one. hasEnded
        // is not reset here, so a test that starts twice has to clear it.
        program = std::make_unique<Program>(switches);
        QObject::connect(program.get(), &Program::ended, [this] { hasEnded = true; });
    }
    // Gives, for example, "001;", the scratch folder, and ";HFW.mdb". Tests vary the code and the
    // name to open another database or to provoke a refusal.
    QString opening(const QString &code = "001", const QString &name = "HFW.mdb") {
        return code + ';' + scratch.path("") + ';' + name;
    }
    void startForConsole() {
        start();
        // A failed ASSERT leaves this helper only; the calling test goes on.
        ASSERT_EQ(console.ask(opening()), "501;001");
    }

    /// Starts a report of the main window, and does something in its criteria dialog.
    void begin(const char *command, const QString &report, const std::function<void()> &choose) {
        auto *list = find<QListWidget>("vsrListBox");
        list->setCurrentItem(list->findItems(report, Qt::MatchExactly).at(0));
        // The click on the command may not return before the criteria dialog has closed, so the
        // dialog is operated from a timer. With no interval set it fires whenever the event loop
        // is idle, and it does nothing until a visible CmdOK exists.
        QTimer dialog;
        QObject::connect(&dialog, &QTimer::timeout, [&] {
            if (!find("CmdOK")) return;
            choose();
            find<QPushButton>("CmdOK")->click();
        });
        dialog.start();
        find<QPushButton>(command)->click();
    }
    // Unlike begin, returns only when no run is left, so that its outcome, be it a preview or a
    // message, can be checked straight away.
    void view(const QString &report, const std::function<void()> &choose) {
        begin("cmdViewCanned", report, choose);
        ASSERT_TRUE(waitUntil([&] { return !program->runs().running(); }, patience));
    }

    static void closePreview() {
        find("frmViewReport")->close();
        // Deferred deletions otherwise wait for an event loop to come round. Delivering them here
        // removes at once what closing has scheduled for deletion.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    static QString pageNumber() { return find<QLabel>("lblPageNo")->text(); }

    // Members are destroyed in reverse order: program goes while the client, the message answers,
    // the workspace and the scratch folder still exist.
    Scratch scratch;
    Workspace workspace;
    QStringList told;
    // Answers Yes in place of an operator and keeps the text, so tests can check both what was
    // told and that nothing was.
    const MessageAnswers boxes{[this](const ShownMessage &message) {
        told << message.text;
        return QMessageBox::Yes;
    }};
    Client console{"Skt_HFWTallix"};
    std::unique_ptr<Program> program;
    bool hasEnded = false;
};

/// That of a desktop where a single click opens things.
struct SingleClickStyle : QProxyStyle {
    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                  QStyleHintReturn *more) const override {
        return hint == SH_ItemView_ActivateItemOnSingleClick
                   ? true
                   : QProxyStyle::styleHint(hint, option, widget, more);
    }
};
}  // namespace

TEST_F(Runner, EachRequestHasOneReplyAndNothingWaitsForAnOperator) {
    startForConsole();
    // A 501 reply repeats the code of the request, a 502 reply carries a failure number. The range
    // 2* to 9* finds no data because the card numbers are 100001 to 100003, and today to yesterday
    // is refused as it runs backwards. The final 149 is the client's leave.
    const QString cases[][2] = {
        {cardList, "501;302"},
        {"302;sProducts.vsr;V", "501;302"},
        {"304;eRadEvav Cmds.vsr;V;TALLIXERR.mdb", "501;304"},
        {"302;cCard List.vsr;C;V;2*;9*", "502;945;Reporter Error - No Data"},
        {"302;cCard List.vsr;C;P;0*;9*", "502;944; 482 : There is no printer."},
        {"302;cCard List.vsr;C;X", "502;998;302"},
        {"302;cDaily Totals.vsr;C;V;today;yesterday", "502;998;302"},
        {"302;cDaily Totals.vsr;A;V;today;today",
         "502;943;302;Cannot link to the archived transaction table."},
        {"302;;P", "502;942;"},
        {"302;../bin/cCard List.vsr;V", "502;942;../bin/cCard List.vsr"},
        {"304;eRadEvav Cmds.vsr;P;", "502;943"},
        {"304;eRadEvav Cmds.vsr;P;./HFW.mdb", "502;943;304;" + scratch.path("./HFW.mdb")},
        {"305;x", "502;998;305"},
        {"hello", "502;998;hello"},
        {cardList, "501;302"},
        {"149;", "501;149"},
    };
    // The requests are queued before any reply is read, so the second loop also proves that
    // replies come in the order of the requests, one for each.
    for (const auto &[request, reply] : cases) console.socket.send("Tallix", request, SendQueued);
    for (const auto &[request, reply] : cases) EXPECT_EQ(console.reply(), reply) << qPrintable(request);
    EXPECT_TRUE(hasEnded);
    EXPECT_EQ(told, QStringList());

    const Database log = workspace.open(scratch.path("Tallixerr.mdb"));
    // Refused requests are logged too: 16 cases and the opening make 17 rows.
    EXPECT_EQ(log.value("SELECT count(*) FROM RadEvavCmds").toInt(), int(std::size(cases)) + 1);
    // Eleven requests are refused but twelve errors are logged: the leading 943 belongs to no 502
    // reply. The missing printer is logged as 482, while its reply carries 944.
    EXPECT_EQ(log.value("SELECT group_concat(ErrorNum) FROM Errors").toString(),
              "943,945,482,998,998,943,942,942,943,943,998,998");
}

TEST_F(Runner, AFirstRequestThatIsRefusedEndsIt) {
    scratch.file("Text.mdb", "no database");
    // Without an open database a request gets 999. An opening gets 943 if it names just the folder
    // or a file that holds no database.
    const QString cases[][2] = {{cardList, "502;999;302"},
                                {"300", "502;999;300"},
                                {opening("003", ""), "502;943;" + withSeparator(scratch.path(""))},
                                {opening("001", "Text.mdb"), "502;943;" + scratch.path("Text.mdb")}};
    for (const auto &[request, reply] : cases) {
        // A refusal ends the Program, so each case has a client and a Program of its own.
        Client client("Client");
        start();
        EXPECT_EQ(client.ask(request), reply);
        // Clears the flag while reading it; otherwise the next case would pass on the end of this
        // one.
        EXPECT_TRUE(std::exchange(hasEnded, false));
    }
}

TEST_F(Runner, EachClientKeepsItsDatabaseUntilItLeavesOrDies) {
    makeDatabase("Empty.mdb", 0);
    startForConsole();
    Client scheduler("Skt_KELTTallix");
    // The console has already opened its database, yet the scheduler is refused: an opening counts
    // for the client that sent it.
    EXPECT_EQ(scheduler.ask(cardList), "502;999;302");
    EXPECT_EQ(scheduler.ask(opening("003", "Empty.mdb")), "501;003");

    program->runs().printToFile(scratch.path("printed.pdf"));
    // This reply is left unread while the console asks, so requests of both clients are under way
    // together. Each must get the answer for its own database: no data in the empty one, a printed
    // page from the three cards.
    scheduler.socket.send("Tallix", cardList, SendQueued);
    EXPECT_EQ(console.ask("302;cCard List.vsr;P;0*;9*"), "501;302");
    EXPECT_TRUE(scheduler.reply().startsWith("502;945"));
    EXPECT_TRUE(fileExists(scratch.path("printed.pdf")));
    EXPECT_EQ(Pages::load(scratch.path("LastReport.rpt")).count(), 1);

    QString atOnce;
    // The answer to an immediate message is caught by the received signal and not taken from the
    // queue that reply reads.
    QObject::connect(&scheduler.socket, &MessageSocket::received, [&](const Message &m) { atOnce = m.text; });
    scheduler.socket.send("Tallix", "149", SendImmediate);
    ASSERT_TRUE(waitUntil([&] { return !atOnce.isEmpty(); }, patience));
    EXPECT_EQ(atOnce, "502;999;Tallix Opened Non Queued");

    // Opening again is allowed and needs no second leave: one 149 lets the console go. The Program
    // stays because the scheduler has not left.
    EXPECT_EQ(console.ask(opening()), "501;001");
    EXPECT_EQ(console.ask("149"), "501;149");
    EXPECT_FALSE(hasEnded);
    // The scheduler goes without a 149. No reply marks that moment, so the test has to wait for
    // the end.
    scheduler.socket.close();
    EXPECT_TRUE(waitUntil([&] { return hasEnded; }, patience));
}

TEST_F(Runner, ItGivesUpWhereItCannotKeepALog) {
    // A folder under the log's name keeps a file from being opened there. It must exist before the
    // opening request, whose reply then names the path.
    QDir().mkdir(scratch.path("Tallixerr.mdb"));
    start();
    EXPECT_EQ(console.ask(opening()), "502;149;943;" + scratch.path("Tallixerr.mdb"));
    EXPECT_TRUE(hasEnded);
}

TEST_F(Runner, ClientsHearWhenTheSystemEndsIt) {
    startForConsole();
    program->shutDown();
    // Nothing was asked: this 149 is sent by the Program of its own accord.
    EXPECT_EQ(console.reply(), "149");
}

TEST_F(Runner, APreviewPagesZoomsAndLeavesTenPagesAsTheLastReport) {
    // Enough cards for more than ten pages, without which the limit checked at the end would not
    // show.
    addCards("HFW.mdb", 1000);
    startForConsole();
    ASSERT_EQ(console.ask(cardList), "501;302");
    auto *view = find("frmViewReport")->findChild<PageView *>();
    const QString total = '/' + QString::number(view->pages().count());
    find<QPushButton>("cmdNext")->click();
    EXPECT_EQ(pageNumber(), "2" + total);
    QTest::keyClick(view, Qt::Key_End);
    // Page down on the last page must stay there. Dropping the slash from total gives the page
    // count, so with 25 pages the label would be "25/25".
    QTest::keyClick(view, Qt::Key_PageDown);
    EXPECT_EQ(pageNumber(), total.mid(1) + total);

    auto *zoom = find<QComboBox>("cmbZoom");
    zoom->lineEdit()->selectAll();
    // The x must be refused while the digits around it are taken, which leaves 200%.
    QTest::keyClicks(zoom, "2x00");
    EXPECT_EQ(zoom->currentText(), "200%");
    for (int i = 0; i < 2; ++i) QTest::keyClick(view, Qt::Key_Plus, Qt::KeypadModifier);
    EXPECT_EQ(zoom->currentText(), "225%");
    closePreview();

    // Request 300 brings up the main window, whose menu reopens the last report. Of the longer
    // report just ten pages were kept.
    ASSERT_EQ(console.ask("300"), "501;300");
    find("frmTallix")->findChild<QAction *>("mnuLastReport")->trigger();
    EXPECT_EQ(pageNumber(), "1/10");
}

TEST_F(Runner, AnAbortedPreviewIsNoReport) {
    // The run has to last long enough for the timer to find the preview and click its exit before
    // the report is complete.
    addCards("HFW.mdb", 50000);
    startForConsole();
    QTimer canceller;
    QObject::connect(&canceller, &QTimer::timeout, [&] {
        if (find("frmViewReport")) find<QPushButton>("cmdExit")->click();
    });
    canceller.start();
    EXPECT_EQ(console.ask(cardList), "502;946;" + cardList);
    EXPECT_EQ(told.size(), 1);
    // The folder is checked after the Program has gone, so a file written on its way out would be
    // noticed as well.
    program.reset();
    EXPECT_FALSE(fileExists(scratch.path("LastReport.rpt")));
}

TEST_F(Runner, TheOperatorsCriteriaAreRememberedAsChosenAndHisFailuresAreNoReplies) {
    Database db = workspace.open(scratch.path("HFW.mdb"));
    db.execute("UPDATE SystemSettings SET UsePrevReportParams = TRUE");
    startForConsole();
    ASSERT_EQ(console.ask("300"), "501;300");

    view("Site Totals", [] { find<QAbstractButton>("optRelative")->click(); });
    EXPECT_EQ(told, QStringList("Error - No Report Data"));
    // The relative words are stored, not the dates they stood for, and they are stored although
    // the report found no data.
    EXPECT_EQ(db.value("SELECT params FROM CannedControl WHERE RptName = 'Site Totals'").toString(),
              ";C;V;0*;9*;yesterday;yesterday");

    find<QPushButton>("cmdExit")->click();
    EXPECT_FALSE(hasEnded);
    // The next message in the queue is the answer to 149, which proves that the operator's failed
    // report sent the console nothing.
    EXPECT_EQ(console.ask("149"), "501;149");
}

TEST_F(Runner, NoReportRunsWhereItsCriteriaCannotBeReadOrKept) {
    Database db = workspace.open(scratch.path("HFW.mdb"));
    db.execute("UPDATE SystemSettings SET UsePrevReportParams = TRUE");
    startForConsole();
    // The trigger lets the criteria be read but makes storing them fail; dropping the table then
    // makes reading fail. Both failures close the main window, so each round asks for it again
    // with 300.
    for (const auto &[damage, message] :
         {std::pair("CREATE TRIGGER t BEFORE UPDATE ON CannedControl BEGIN SELECT RAISE(FAIL, ''); END",
                    "Write Last Parameter"),
          std::pair("DROP TABLE CannedControl", "Missing CannedControl")}) {
        db.execute(damage);
        ASSERT_EQ(console.ask("300"), "501;300");
        view("Card List", [] {});
        EXPECT_TRUE(std::exchange(told, {}).join(' ').contains(message)) << message;
        EXPECT_FALSE(find("frmViewReport") || find("frmTallix"));
    }
}

TEST_F(Runner, APreviewPrintsBehindANoticeThatCanCancelIt) {
    addCards("HFW.mdb", 20000);
    startForConsole();
    QFile file(scratch.path("out.pdf"));
    program->runs().printToFile(file.fileName());
    ASSERT_EQ(console.ask(cardList), "501;302");

    QTimer user;
    QList<int> copies, ranges;
    int cancelled = 0;
    // One timer serves both dialogs that a click on cmdPrint opens in turn. It notes the settings
    // the print dialog starts with, changes them and accepts, then presses the button of the
    // progress notice.
    user.callOnTimeout([&] {
        QWidget *window = QApplication::activeModalWidget();
        if (auto *dialog = qobject_cast<QPrintDialog *>(window)) {
            copies += dialog->printer()->copyCount();
            ranges += dialog->printRange();
            dialog->printer()->setCopyCount(3);
            dialog->printer()->setPrintRange(QPrinter::CurrentPage);
            dialog->done(QDialog::Accepted);
        }
        if (!qobject_cast<QProgressDialog *>(window)) return;
        window->findChild<QPushButton *>()->click();
        ++cancelled;
    });
    user.start();
    for (int i = 0; i < 2; ++i) find<QPushButton>("cmdPrint")->click();
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(cancelled, 2);
    EXPECT_FALSE(file.exists());
    // The 3 copies and the current page chosen in the first round must not carry over: the second
    // dialog starts again with 1 copy and all pages.
    EXPECT_EQ(copies, QList<int>({1, 1}));
    EXPECT_EQ(ranges, QList<int>({QPrinter::AllPages, QPrinter::AllPages}));
}

TEST_F(Runner, WhatPrintsIsFinishedAfterAllHaveLeft) {
    addCards("HFW.mdb", 5000);
    startForConsole();
    QFile file(scratch.path("out.pdf"));
    program->runs().printToFile(file.fileName());
    ASSERT_EQ(console.ask("300"), "501;300");
    // Uses begin and not view, because the report must still be printing when the client leaves
    // and the window closes.
    begin("cmdPrintCanned", "Card List", [] {});
    EXPECT_EQ(console.ask("149"), "501;149");
    find("frmTallix")->close();
    EXPECT_FALSE(hasEnded);
    EXPECT_TRUE(waitUntil([&] { return hasEnded; }, patience));
    EXPECT_TRUE(file.exists());

    hasEnded = false;
    startForConsole();
    ASSERT_EQ(console.ask(cardList), "501;302");
    // Queued before the click, which blocks in the print dialog; the lambda therefore runs inside
    // the dialog's event loop. The client leaves there, and the open dialog alone keeps the
    // Program from ending.
    QTimer::singleShot(0, [&] {
        auto *dialog = qobject_cast<QPrintDialog *>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        EXPECT_EQ(console.ask("149"), "501;149");
        EXPECT_FALSE(hasEnded);
        dialog->done(QDialog::Accepted);
    });
    find<QPushButton>("cmdPrint")->click();
    // No wait is needed: the end has come by the time the click returns.
    EXPECT_TRUE(hasEnded);
}

TEST_F(Runner, ItsWindowShowsWhatAClientAsksForAndEndsOnAForeignDatabase) {
    startForConsole();
    ASSERT_EQ(console.ask("300"), "501;300");
    // Chooses the other option first, so that optFixed can only be checked because of the client's
    // request.
    find<QAbstractButton>("optTable")->click();
    ASSERT_EQ(console.ask(cardList), "501;302");
    EXPECT_TRUE(find<QAbstractButton>("optFixed")->isChecked());
    EXPECT_EQ(find<QLabel>("TallixStatus")->text(), "");

    QWidget *page = find("frmViewReport")->findChild<PageView *>()->viewport();
    // Sent by hand, since QTest's double click would release the button as well. The state between
    // press and release is what shows "Resizing"; the zoom follows on release.
    QMouseEvent click(QEvent::MouseButtonDblClick, {9, 9}, {9, 9}, Qt::LeftButton, Qt::LeftButton, {});
    QApplication::sendEvent(page, &click);
    EXPECT_EQ(find<QComboBox>("cmbZoom")->currentText(), "Resizing");
    QTest::mouseRelease(page, Qt::LeftButton);
    EXPECT_EQ(find<QComboBox>("cmbZoom")->currentText(), "125%");
    closePreview();

    // Empties the settings while the Program has the database open, so the next report must notice
    // that it is no longer a valid one.
    workspace.open(scratch.path("HFW.mdb")).execute("DELETE FROM SystemSettings");
    view("Card List", [] {});
    EXPECT_TRUE(told.value(0).contains("Not a Halcyon For Windows Database?"));
    EXPECT_FALSE(find("frmTallix"));
}

TEST_F(Runner, ASingleClickRunsNoReportOnAnyDesktop) {
    // A widget does not own the style it is given, so the style is declared before the window and
    // outlives it.
    SingleClickStyle style;
    RunQueue runs;
    frmTallix window(runs);
    auto *list = window.findChild<QListWidget *>("vsrListBox");
    list->setStyle(&style);
    list->addItem("Card List");
    window.show();
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualItemRect(list->item(0)).center());
    EXPECT_EQ(told, QStringList());
    // The Return key does try to run the report, which shows that the silence after the click is
    // not that of a dead list.
    QTest::keyClick(list, Qt::Key_Return);
    EXPECT_EQ(told.size(), 1) << "there is no database";
}

TEST_F(Runner, StartedByHandItIsTheOperatorsUntilHeClosesIt) {
    // The /c switch makes the Program start on the default database, so the default has to be set
    // before each start.
    DataFolder::of(scratch.path("Gone.mdb")).makeDefault();
    start({"/c"});
    ASSERT_TRUE(waitUntil([&] { return std::exchange(hasEnded, false); }, patience));
    EXPECT_TRUE(told.value(0).startsWith("Error - Database Path or Name"));

    DataFolder::of(scratch.path("HFW.mdb")).makeDefault();
    start({"/c"});
    ASSERT_TRUE(waitUntil([] { return find("frmTallix"); }, patience));
    // A first request that is refused ends a Program started for a client, but not this one. Nor
    // does it end when its last client leaves.
    EXPECT_EQ(console.ask("149"), "502;999;149");
    EXPECT_EQ(console.ask(opening()), "501;001");
    EXPECT_EQ(console.ask("149"), "501;149");

    for (const char *report : {"Card List", "Site List", "Account List", "Vehicle Card List"})
        view(report, [] {});
    // Of the four reports run, Card List was the first, and it no longer heads the list.
    EXPECT_EQ(find("frmTallix")->findChild<QAction *>("mnuReportsList")->text(), "1). Site List");
    EXPECT_TRUE(find("frmViewReport"));
    EXPECT_FALSE(hasEnded);
    // The main window decides: the Program ends although a preview is still open.
    find("frmTallix")->close();
    EXPECT_TRUE(hasEnded);
}
