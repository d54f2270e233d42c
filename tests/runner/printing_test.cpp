/*
 * Follows a report from Print Setup through a separately started runner to a test print queue. The
 * steps build on each other: the printer chosen first is used by the night run, whose saved pages
 * are then printed again under a file size limit. Later steps make the stored printer invalid,
 * choose another, and check that no partial job was queued in the meantime.
 */
#include "platform/reports/printing.h"
#include "domain/protocol.h"
#include "domain/settingskeys.h"
#include "reports/runner/windows/printsetup.h"
#include "reports/runner/windows/program.h"
#include "tests/console/editor/currentdatabase.h"
#include "tests/day/printqueue.h"
#include "tests/platform/scratch.h"

#include <sys/resource.h>
#include <csignal>
#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QPrintDialog>

using namespace runner;

namespace {
void chooseInPrintSetup(const QString &printer) {
    RunQueue runs;
    frmTallix window(runs);
    // Set before the menu item is triggered, because it has to fire while the dialog is open and
    // the trigger has not yet returned.
    QTimer::singleShot(0, [&] {
        auto *dialog = window.findChild<QPrintDialog *>();
        dialog->findChild<QComboBox *>("printers")->setCurrentText(printer);
        dialog->accept();
    });
    for (QAction *item : window.findChildren<QAction *>())
        if (item->text() == "Print &Setup") item->trigger();
}

/// By a runner that is started for this report alone. Gives its reply.
QString printAtNight(const QString &folder) {
    const Program program;
    MessageSocket scheduler;
    scheduler.open("Skt_KELTTallix");
    scheduler.send("Tallix", "003;" + folder + ";HFW.mdb", SendQueued);
    scheduler.send("Tallix", "302;cCard List.vsr;C;P;0*;9*", SendQueued);
    // Waits up to two minutes for both replies; the first is dropped and the second, to the print
    // request, is returned.
    if (!waitUntil([&] { return scheduler.waiting() == 2; }, 120'000)) return "no reply";
    scheduler.next();
    return scheduler.next()->text;
}
}  // namespace

// One test for all: a program keeps to the first print server that it has met.
TEST(Printing, OnlyWholeJobsReachTheQueueAndThatOfPrintSetup) {
    PrintQueue queue;
    const Scratch scratch;
    makeCurrentDatabase(scratch.path(""), "HFW.mdb");
    Database db = Workspace().open(scratch.path("HFW.mdb"));
    db.execute("INSERT INTO Card (CardNumber, Name, CardType) VALUES ('1001', 'Truck', 'V')");

    chooseInPrintSetup("office");
    ASSERT_EQ(printAtNight(scratch.path("")), "501;302");
    EXPECT_TRUE(queue.nextPrintout().contains("Truck"));
    EXPECT_TRUE(queue.lastTicket().contains("/printers/office"));
    // The length is given because the bytes contain zeros. The last four, 00 09 3A 80, are 604800
    // seconds, or 7 times 86400.
    EXPECT_TRUE(queue.lastTicket().contains(QByteArray("job-cancel-after\0\4\0\x09\x3a\x80", 22)))
        << "a week, for a printer that is off";

    const Pages pages = Pages::load(scratch.path("LastReport.rpt"));
    QPrinter toFile;
    toFile.setOutputFileName(scratch.path("whole.pdf"));
    printPages(pages, toFile);
    PrintSetup::store(toFile);  // as where no printer is found
    EXPECT_EQ(PrintSetup::newPrinter()->printerName(), "office");
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // 200 bytes less than the finished PDF, so that writing fails close to the end, when most of
    // the job is already there.
    const rlimit nearlyEnough{rlim_t(QFile(toFile.outputFileName()).size() - 200), usual.rlim_max};
    // Otherwise the signal would end the test program; ignored, it lets the write fail with an
    // error.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &nearlyEnough);
    const int failure = errorOf([&] { printPages(pages, *PrintSetup::newPrinter()); });
    // Put back before anything else is checked or written.
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_EQ(failure, ErrorNumber::DiskFull);

    Settings(SettingsKey::Reporter).set("Printer", "sold");
    EXPECT_EQ(printAtNight(scratch.path("")), "502;944; 482 : Print Setup's printer is missing: sold");

    QString told;
    const MessageAnswers answers([&](const ShownMessage &message) {
        told += message.text;
        return QMessageBox::Ok;
    });
    chooseInPrintSetup("paper");
    EXPECT_TRUE(told.contains("missing: sold")) << qPrintable(told);
    // A new name tells the printouts apart: had the failed job been queued, the next printout
    // would still show "Truck".
    db.execute("UPDATE Card SET Name = 'Van'");
    ASSERT_EQ(printAtNight(scratch.path("")), "501;302");
    EXPECT_TRUE(queue.nextPrintout().contains("Van")) << "nothing has come in between";
    EXPECT_TRUE(queue.lastTicket().contains("/printers/paper"));
}
