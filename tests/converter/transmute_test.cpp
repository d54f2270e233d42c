/*
 * Drives the converter the way its calling program does: set the paths, start an import or the
 * summary window, then read the return value, ErrorNumber and ErrorText. Imports and windows block
 * their caller while they process events, so the tests act on them through timers set beforehand.
 * MessageAnswers takes the place of the operator at message boxes. Long polls keep an import busy
 * until a timer has fired.
 */
#include "converter/transmute.h"

#include "fleetdatabase.h"
#include "platform/forms/messages.h"
#include "platform/system/component.h"
#include "platform/system/filelock.h"
#include "platform/system/wholefile.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QElapsedTimer>
#include <QLabel>
#include <QPushButton>
#include <QThread>
#include <QTimer>
#include <thread>

namespace {
std::unique_ptr<Transmute> converterOn(const FleetDatabase &db, const QString &file = {}) {
    auto converter = createComponent<Transmute>();
    converter->HFWDBPath = converter->TxtFilePath = db.folder();
    converter->HFWDBName = "HFW.mdb";
    converter->TxtFileName = file;
    return converter;
}

/// The visible window of that title.
QDialog *window(const QString &title) {
    // Searches the application's open windows, because the converter does not hand its windows
    // out.
    for (QWidget *widget : QApplication::topLevelWidgets())
        if (widget->isVisible() && widget->windowTitle() == title) return qobject_cast<QDialog *>(widget);
    return nullptr;
}

// The captions may contain & for the shortcut key, which is removed before comparing. The window
// must not be null.
QPushButton *button(const QWidget *window, const QString &caption) {
    for (QPushButton *button : window->findChildren<QPushButton *>())
        if (button->text().remove('&') == caption) return button;
    return nullptr;
}
}  // namespace

TEST(Transmute, KeepsGenerationsOfWhatItImported) {
    const FleetDatabase db;
    const auto converter = converterOn(db, db.write("R410.TRN", sample("r410.trn")));
    converter->ShowFormRequested = false;
    // Without a number of generations the file stays in place; with 3 the next call renames it.
    // That second import finds only known records and still counts as a success.
    EXPECT_EQ(converter->ImportTransactions(), 0);
    EXPECT_TRUE(QFile::exists(db.folder() + "/R410.TRN"));
    EXPECT_TRUE(converter->TxtFilePath.endsWith(QDir::separator()));
    EXPECT_EQ(converter->ImportTransactions(3), 0);
    EXPECT_EQ(converter->ErrorNumber, 0) << converter->ErrorText.toStdString();
    EXPECT_FALSE(QFile::exists(db.folder() + "/R410.TRN"));
    EXPECT_TRUE(QFile::exists(db.folder() + "/R410.001"));

    converter->TxtFileName = db.write("Gauge.dat", "012\r\nnothing that ends");
    // A failed import must leave the file under its name, or it could not be tried again.
    EXPECT_EQ(converter->ImportGauge(3), 8503);
    EXPECT_TRUE(QFile::exists(db.folder() + "/Gauge.dat"));
}

TEST(Transmute, LeavesAFileThatAPollAddsToAtTheLastMoment) {
    const FleetDatabase db;
    const auto converter = converterOn(db, db.write("r410.trn", longPoll(10)));
    converter->ShowFormRequested = false;
    const QString path = db.folder() + "/r410.trn";
    // Taken before the import starts, as a poll would that is about to write to the file.
    auto lock = std::make_unique<FileLock>(path);
    std::thread poll([&] {
        // Waits until the records are read. An error in the log also ends the wait, so a failing
        // import cannot leave join() hanging.
        while (!db.log().contains("Transactions Import completed.") && !db.log().contains("Error"))
            QThread::msleep(10);
        QThread::msleep(200);  // time to rename the file, for an import that ignores the lock
        // The file changes before the lock is released, so the import meets 12 records where it
        // has read 10.
        replaceWholeFile(path, longPoll(12));
        lock.reset();
    });
    EXPECT_EQ(converter->ImportTransactions(3), 0);
    poll.join();
    // Renaming now would put away two records that were not imported. The file stays, and the next
    // import adds the 2 new ones to the 10 known and then renames it.
    EXPECT_FALSE(QFile::exists(db.folder() + "/r410.001"));
    EXPECT_EQ(converter->ImportTransactions(3), 0);
    EXPECT_EQ(db.row("SELECT count(*) FROM Transactions"), "12");
    EXPECT_FALSE(QFile::exists(path));
}

TEST(Transmute, StopsWhenTheOperatorCancels) {
    const FleetDatabase db;
    const auto converter = converterOn(db, db.write("r410.trn", longPoll(50'000)));
    // Runs inside the import's event processing. The 50,000 records have to last longer than these
    // 300 ms, or there would be no window to click in.
    QTimer::singleShot(300, [] { button(window("Importing data..."), "Cancel")->click(); });
    EXPECT_EQ(converter->ImportTransactions(3), 8500);
    EXPECT_EQ(converter->ErrorText, "Operation cancelled by operator");
    // Neither records nor a summary row may remain, and the file has to keep its name for the next
    // attempt.
    EXPECT_EQ(db.row("SELECT (SELECT count(*) FROM Transactions), (SELECT count(*) FROM TransProcessed)"),
              "0|0");
    EXPECT_TRUE(QFile::exists(db.folder() + "/r410.trn"));
    EXPECT_TRUE(db.log().contains("Cancel button pressed..."));
}

TEST(Transmute, AsksBeforeItsCallerCancels) {
    const FleetDatabase db;
    const auto converter = converterOn(db, db.write("r410.trn", longPoll(20'000)));
    EXPECT_FALSE(converter->Cancel());  // nothing runs, nothing is asked

    // Set by each timer just before it calls Cancel(), which asks its question and gets this value
    // at once.
    QMessageBox::StandardButton answer;
    QString title;
    const MessageAnswers answers([&](const ShownMessage &question) {
        EXPECT_EQ(question.text, "Process is not completed, do you want to terminate?");
        title = question.title;
        return answer;
    });
    QTimer::singleShot(100, [&] {
        answer = QMessageBox::Cancel;
        // The result is true only for the answer Cancel. No and Yes both give false, though after
        // No the import goes on and after Yes it stops, so the result alone does not tell whether
        // it was ended.
        EXPECT_TRUE(converter->Cancel());
        answer = QMessageBox::No;
        EXPECT_FALSE(converter->Cancel());
    });
    EXPECT_EQ(converter->ImportTransactions(), 0);
    EXPECT_EQ(title, "Importing data...");

    QTimer::singleShot(100, [&] {
        answer = QMessageBox::Yes;
        EXPECT_FALSE(converter->Cancel());
    });
    // The file was not renamed, so the same one is read again; its records are duplicates now, but
    // reading them takes long enough to be interrupted.
    EXPECT_EQ(converter->ImportTransactions(), 8500);
    EXPECT_TRUE(db.log().contains("Canceled from the calling application..."));
}

/// The operator goes on working, also with the database, while an import runs.
TEST(Transmute, LeavesTheWindowsAlive) {
    const FleetDatabase db;
    Database open = db.open();
    const auto converter = converterOn(db, db.write("r410.trn", longPoll(20'000)));
    qint64 longest = 0;
    int edits = 0;
    QElapsedTimer sinceLast;
    QTimer work;
    QObject::connect(&work, &QTimer::timeout, [&] {
        // The longest gap between two ticks is the longest time that the windows could not react.
        longest = std::max(longest, sinceLast.restart());
        // Writes the count before this edit and then adds the one row changed, so the last name
        // stored is edits - 1. A write that was lost or locked out would break this.
        edits += int(open.execute("UPDATE Site SET Name = ? WHERE SiteId = '003'", edits));
    });
    work.start(10);
    sinceLast.start();
    EXPECT_EQ(converter->ImportTransactions(), 0);
    EXPECT_GT(edits, 10);
    EXPECT_EQ(db.row("SELECT Name FROM Site WHERE SiteId = '003'"), QString::number(edits - 1));
    EXPECT_LT(longest, 5000);  // of a slow test build; the benchmark measures it
}

TEST(Transmute, ShowsTheSummaries) {
    const FleetDatabase db;
    const auto converter = converterOn(db);
    QStringList shown;
    const MessageAnswers answers([&](const ShownMessage &message) {
        shown << message.text;
        return QMessageBox::Ok;
    });
    converter->DisplaySummary();
    EXPECT_EQ(shown, QStringList("Import Summary Log is Empty."));

    db.open().execute(
        "INSERT INTO TransProcessed (Date, ImportType, NumRecords, Successful)"
        " VALUES ('2026-03-12 08:15:00', 2, 11, 7), ('2026-03-13', 3, 12, 8), ('2026-03-14', 1, 13, 9)");
    // Fires once DisplaySummary() has its window open, since that call returns only after the
    // click on Close at the end.
    QTimer::singleShot(0, [&] {
        QDialog *summary = window("Import Summary");
        const auto shows = [&](const QString &text) {
            for (const QLabel *label : summary->findChildren<QLabel *>())
                if (label->text() == text) return true;
            return false;
        };
        QPushButton *previous = button(summary, "Previous"), *next = button(summary, "Next");
        // The window opens at the newest row, so there is no next one.
        EXPECT_TRUE(shows("13") && shows("9") && shows("from QUILL2 or R7300"));
        EXPECT_FALSE(next->isEnabled());
        // Two steps back lead from the third row to the first, which is why Previous is then
        // disabled.
        previous->click();
        previous->click();
        EXPECT_TRUE(shows("11") && shows("7") && shows("from R410"));
        EXPECT_FALSE(previous->isEnabled());
        EXPECT_TRUE(next->isEnabled());
        // Makes the deletion fail with a message of the database. The operator is to see its text
        // without the leading number, and the window stays usable for a second try.
        db.open().execute("CREATE TRIGGER Kept DELETE ON TransProcessed BEGIN SELECT RAISE(ABORT, '3200 Kept.'); END");
        button(summary, "Purge")->click();
        EXPECT_EQ(shown.last(), "Kept.");
        db.open().execute("DROP TRIGGER Kept");
        button(summary, "Purge")->click();
        EXPECT_FALSE(next->isEnabled());
        button(summary, "Close")->click();
    });
    converter->DisplaySummary();
    EXPECT_EQ(db.rows("SELECT * FROM TransProcessed"), QStringList());

    converter->HFWDBName = "none.mdb";
    converter->DisplaySummary();
    EXPECT_EQ(shown.last(), "File could not be found: ");
    // The missing database is reported in a message box only; the error number stays 0.
    EXPECT_EQ(converter->ErrorNumber, 0);
}
