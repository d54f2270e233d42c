#include "converter/export/exportjob.h"
#include "converter/export/frmexport.h"
#include "converter/export/pictures.h"
#include "converter/transmute.h"
#include "domain/archive.h"
#include "fleetdatabase.h"
#include "platform/database/maintenance.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "platform/system/settings.h"
#include "tests/platform/scratch.h"

#include <sys/resource.h>
#include <unistd.h>
#include <csignal>
#include <future>
#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>
#include <QTimer>

using namespace converter;

namespace {
enum Type {
    Csv = 1,
    Sdf,
    Html,
    LongCsv,
    LongSdf,
    LongHtml,
    DBase,
    FoxPro,
    Dru,
    M4,
    Lotus,
    Excel,
    Paradox,
    Postman,
    Norland,
    Brisco
};

class Export : public testing::Test {
protected:
    Export() {
        sql("UPDATE Site SET ShortName = 'DEPOT', EMail = 'AB123' WHERE SiteId = '003'");
        sql("UPDATE Card SET Name = 'Truck One of the Northern Fleet' WHERE CardNumber = '2001'");
        sql("UPDATE Account SET Name = 'Roads' WHERE AcctNum = '100200'");
        sql("UPDATE Products SET Short = '7' WHERE ProdId = '01'");
        sql("UPDATE SystemSettings SET UOM = FALSE");
        sql("INSERT INTO Transactions (SiteID, TransNum, Date, Time, TermCode, SeqNum, Card1, Card2, Pump, "
            "ProdId, Qty, PPG,"
            " TransTotal, AcctNum, AcctName, DrvrName, VehcName, Odometer, Receipt, UserEntry2) VALUES "
            "('003', '123456',"
            " '2024-12-31 07:05:00', '07:05:00', 'E', '001', '0012', '2001', '102', '01', 12.345, 2.57, "
            "31.73, '100200',"
            " 'A \"B\", <C>&', 'MÜLLER', 'VAN' || char(13, 10) || '3', '1234567', TRUE, 'job 7')");
    }

    void sql(const QString &statement) { db.open().execute(statement); }
    void addRows(int count) {
        sql(QString("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n LIMIT %1)"
                    " INSERT INTO Transactions (SiteID, TransNum, Date, Qty) SELECT '004', i, '2025-01-02', "
                    "-i FROM n")
                .arg(count));
    }
    QString flagged() const { return db.row("SELECT count(*) FROM Transactions WHERE Exported2Fleet"); }

    ExportJob job(Type type) const { return {db.job().database(), false, {}, type, file, true}; }
    qint64 run(const ExportJob &job) {
        Progress progress;
        return job.run(progress).rows;
    }
    QByteArray content(const QString &generation = {}) const {
        QFile written(file + generation);
        return written.open(QFile::ReadOnly) ? written.readAll() : "no file";
    }
    QByteArray exported(Type type) {
        run(job(type));
        return content();
    }
    QStringList readBack(Type type, const QString &kind) {
        run(job(type));
        QProcess reader;
        reader.start("/usr/bin/python3", {SAMPLES "/../readback.py", kind, file});
        reader.waitForFinished(-1);
        EXPECT_EQ(reader.exitCode(), 0) << reader.readAllStandardError().data();
        return QString::fromUtf8(reader.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts);
    }
    std::unique_ptr<Transmute> converter(const QString &parameters) const {
        auto converter = createComponent<Transmute>();
        converter->HFWDBPath = db.folder();
        converter->HFWDBName = "HFW.mdb";
        converter->ExportParameters = parameters;
        return converter;
    }
    int runQuietly(const QString &parameters) const {
        const auto converter = this->converter(parameters);
        converter->QuietMode = true;
        return converter->ExportTransactions();
    }

    const FleetDatabase db;
    const QString file = db.folder() + "/out;1.x";
};
}  // namespace

TEST(Pictures, FillTheirFieldAndNoOther) {
    const std::tuple<const char *, int, const char *> cases[] = {
        {"12", 5, "00012"}, {"-1.5", 3, "-02"},    {"7033123456789012345", 19, "7033123456789012345"},
        {"Unl", 3, "Unl"},  {"12AB", 5, " 12AB"},  {"", 3, "   "},
        {".", 3, "  ."},    {"123456", 4, "    "}, {"TOO LONG", 4, "    "}};
    for (const auto &[value, width, expected] : cases) EXPECT_EQ(numberField(value, width), expected);
    EXPECT_EQ(amountField(9.995, 6, 2) + amountField(1.005, 4, 2), "010.001.01");
    EXPECT_EQ(errorOf([] { amountField(999.95, 5, 1); }), ErrorNumber::Overflow);
}

TEST_F(Export, OtherProgramsReadTheTables) {
    const QString row =
        R"("0012"|"2001"|%1|"07:05"|"123456"|"001"|"003"|"102"|"01"|%2|""|"100200"|"A "B", <C>&"|"MÜLLER"|%3|""|""|"1"|""|%4|"E")";
    const QString numbers = "12.345|2.57|1234567", van = "\"VAN 3\"", wideVan = "\"VAN  3\"",
                  litres = "\"1\"";
    const QString csv = row.arg("20241231", numbers, van, "\"\"");
    const QString html = row.arg("\"12/31/2024\"", R"("12.345"|"2.570"|"1234567")", van, litres);
    const QString more = R"(|"DEPOT"|%1|""|"job 7"|""|""|""|""|""|""|""|"0")";
    const std::tuple<Type, const char *, const char *, QString> cases[] = {
        {Csv, "csv", "", csv},
        {LongCsv, "csv", "", csv + more.arg("31.73")},
        {Html, "html", "\"Single/Driver\"|\"Vehicle\"", html},
        {LongHtml, "html", "\"Single/Driver\"", html + more.arg("\"31.73\"")},
        {DBase, "dbf", "\"SINGLE_DRI\"|\"VEHICLE\"", row.arg("2024-12-31", numbers, wideVan, litres)},
        {FoxPro, "dbf", "\"SINGLE_DRI\"", row.arg("2024-12-31", numbers, wideVan, litres)},
        {Excel, "xls", "\"Single/Driver\"", row.arg("2024-12-31", numbers, van, litres)},
        {Lotus, "wk3", "\"Single/Driver\"",
         row.arg("\"2024-12-31\"", R"("12.345"|"2.57"|"1.23457e+06")", wideVan, litres)},
        {Paradox, "db", "\"Single/Driver\"", row.arg("2024-12-31", numbers, van, litres)},
    };
    addRows(40);
    for (const auto &[type, kind, headings, expected] : cases) {
        QStringList rows = readBack(type, kind);
        if (*headings && !rows.isEmpty()) {
            EXPECT_TRUE(rows.takeFirst().startsWith(headings)) << type;
        }
        ASSERT_EQ(rows.size(), 41) << type;
        EXPECT_EQ(rows.first(), expected) << type;
        EXPECT_TRUE(rows.last().contains("-40")) << type;
    }
}

TEST_F(Export, LinesOfFixedWidthHaveEveryFieldInItsPlace) {
    const QByteArray sdf =
        "0012               2001               2024123107:0512340010031001    12.345     2.57000      "
        "          100200   A \"B\", <CM\xDCLLER   VAN  3                    1    E";
    const QByteArray gap(20, ' ');
    const std::pair<Type, QByteArray> cases[] = {
        {Sdf, sdf},
        {LongSdf,
         sdf + "DEPOT           31.73" + QByteArray(30, ' ') + QByteArray("job 7").leftJustified(240) + '0'},
        {Dru, "T1366070510001202001   M\xDCLLER?????????234567123410010001235085"},
        {M4, "T1366 07 052000120 2001000M\xDCLLER 000000000 2345671234 1001 00012.35" + gap + "003"},
        {Postman, "10020001000000000123000000000"},
        {Norland,
         "00    2570012345000000234567000000000000012000000000000000000000000020010000011020002412310705"
         "00000000030" +
             gap + "Truck One of the Nor100200              Roads               00000000003173" +
             QByteArray(57, '0')},
        {Brisco,
         "31122024   0705                  2001 Truck One of the  AB1230000  007  0000012.35  00234567  "
         "00000123456"},
    };
    for (const auto &[type, line] : cases)
        EXPECT_EQ(exported(type).toStdString(), (line + "\r\n").toStdString()) << type;
}

TEST_F(Export, WhatIsNoNumberLeavesTheColumnsBehindIt) {
    sql("UPDATE Transactions SET TransNum = 'M001', Odometer = '======', Pump = NULL, ProdId = '2',"
        " AcctNum = 'CITY', DrvrName = 'M BERGSTROM'");
    sql("INSERT INTO Products (ProdId, Short) VALUES ('2', 'Unl')");
    const QByteArray gap(20, ' ');
    const std::pair<Type, QByteArray> cases[] = {
        {Dru,
         "T1366070510001202001M BERGSTR?????????"  // "??=" would be a trigraph
         "======M001   20001235049"},
        {M4, "T1366 07 052000120 2001M BERGSTR 000000000 ======M001    2 00012.35" + gap + "003"},
        {Postman, "  CITY02000000000123000000000"},
        {Norland,
         "00M001257001234500000 ======00000000000001200000000000000000000000002001000002   000241231070500000"
         "000030" +
             gap + "Truck One of the NorCITY                " + gap + "00000000003173" + QByteArray(57, '0')},
        {Brisco,
         "31122024   0705                  2001 Truck One of the  AB1230000  Unl  0000012.35    ======  "
         "       M001"},
    };
    for (const auto &[type, line] : cases)
        EXPECT_EQ(exported(type).toStdString(), (line + "\r\n").toStdString()) << type;

    sql("UPDATE Transactions SET AcctNum = '1002001234'");
    EXPECT_TRUE(exported(Postman).startsWith("      02")) << "the first digits are another account's number";
    EXPECT_EQ(exported(Sdf).mid(103, 10), "         A");
}

TEST_F(Export, RefusesAnAmountThatDoesNotFitAndNamesItsTransaction) {
    const std::tuple<Type, const char *, const char *> cases[] = {
        {Dru, "Qty", "100000"},           {M4, "Qty", "100000"},  {Postman, "Qty", "1234.5"},
        {Norland, "Qty", "1234.5"},       {Norland, "PPG", "10"}, {Brisco, "Qty", "1e7"},
        {DBase, "Qty", "123456789012345"}};
    addRows(1);
    for (const auto &[type, field, amount] : cases) {
        sql(QString("UPDATE Transactions SET Qty = 1, PPG = 1, %1 = %2 WHERE SiteID = '003'")
                .arg(field, amount));
        try {
            run(job(type));
            ADD_FAILURE() << type;
        } catch (const Error &error) {
            EXPECT_EQ(error.number(), ErrorNumber::Overflow);
            EXPECT_TRUE(error.text().contains("Transaction 123456 of site 003, 12/31/2024, ")) << type;
        }
    }
    EXPECT_EQ(flagged() + content(), "0no file");
}

TEST_F(Export, PostmanListsEveryVehicleThoseWithoutANumberFirst) {
    sql("DELETE FROM Transactions");
    sql("INSERT INTO Transactions (SiteID, Date, TransNum, AcctNum, ProdId, Qty, MiscKB, VehcName) SELECT "
        "'003', '2025-01-01',"
        " column1, column1, column2, 2.5, column3, column4 FROM (VALUES (1, '1', '30', 'X'), (2, '16', NULL, "
        "'4'),"
        " (3, '1', NULL, NULL), (4, '1', 'AB', NULL), (5, '1', NULL, 'zed'))");
    EXPECT_EQ(
        exported(Postman).toStdString(),
        "00000501000000000025000000000\r\n00000401000000000025000000000\r\n00000301000000000025000000000\r\n"
        "00000200000000400000020000000\r\n00000101000003000025000000000\r\n");
}

TEST_F(Export, FlagsOnlyWhatStandsInTheFile) {
    sql("INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('777', '1', '2025-01-01')");
    addRows(1);
    sql("INSERT INTO TransIncomplete (SiteID, TransNum, Date) VALUES ('003', '9', '2025-01-01')");
    ExportJob incomplete = job(Dru);
    incomplete.UseIncomplete = true;
    incomplete.selection = {"TransIncomplete.TransNum = '9'"};
    EXPECT_EQ(run(incomplete), 1);
    EXPECT_EQ(flagged(), "0");

    EXPECT_EQ(run(job(LongCsv)), 2) << "it leaves out the unknown site, which stands between them";
    EXPECT_EQ(db.row("SELECT SiteID FROM Transactions WHERE Exported2Fleet ORDER BY 1"), "003\n004");
}

TEST_F(Export, DoesNotFlagWhatArrivesMeanwhile) {
    addRows(1);
    Workspace other;
    Database changing = other.open(db.job().database());
    Transaction import(other);
    changing.execute("DELETE FROM Transactions WHERE SiteID = '004'");
    changing.execute(
        "INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('007', '1', '2025-01-02'), ('007', '2', "
        "'2025-01-02')");
    Progress progress;
    auto exporting = std::async(std::launch::async, [&] { return job(Csv).run(progress).rows; });
    while (progress.value() < 2 &&
           exporting.wait_for(std::chrono::milliseconds(5)) != std::future_status::ready) {
    }
    import.commit();
    EXPECT_EQ(exporting.get(), 2);
    EXPECT_EQ(db.row("SELECT SiteID FROM Transactions WHERE Exported2Fleet"), "003");
}

TEST_F(Export, AFailureOrACancelLeavesTheOldFileAndNoFlags) {
    db.write("out;1.x", "old");
    addRows(8'191);
    EXPECT_EQ(errorOf([&] { run(job(Lotus)); }), 3349);

    Progress cancelled;
    cancelled.requestCancel();
    EXPECT_EQ(errorOf([&] { job(Csv).run(cancelled); }), 8500);

    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small{100'000, usual.rlim_max};
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    for (const Type type : {Csv, DBase, Excel}) {
        try {
            run(job(type));
            ADD_FAILURE() << type;
        } catch (const Error &error) {
            EXPECT_EQ(error.number(), ErrorNumber::DiskFull);
            EXPECT_EQ(error.text(), qt_error_string(EFBIG) + ": " + file);
        }
    }
    setrlimit(RLIMIT_FSIZE, &usual);

    EXPECT_EQ(content(), "old");
    EXPECT_EQ(flagged(), "0");
    EXPECT_EQ(QDir(db.folder()).entryList({"out;1.x?*"}), QStringList());
}

TEST_F(Export, AKillLeavesAWholeFileAndNoFlagsWithoutIt) {
    constexpr int rows = 30'000;
    addRows(rows - 1);
    for (const int step : {rows / 3, rows + 1}) {  // while it writes, and while it flags
        db.write("out;1.x", "old");
        const QStringList arguments = {db.job().database(), file, QString::number(step)};
        EXPECT_EQ(QProcess::execute(programFolder() + "export_program", arguments), -1);
        const bool isWhole = content().count('\n') == rows + 1;  // one name has a line break
        EXPECT_TRUE(isWhole || content() == "old") << step;
        EXPECT_TRUE(flagged() == "0" || (isWhole && flagged().toInt() == rows)) << flagged().toInt();
    }
}

TEST_F(Export, FlagsAllOrNone) {
    addRows(25'000);
    sql("CREATE TRIGGER Refuse BEFORE UPDATE ON Transactions WHEN old.TransNum = '12000'"
        " BEGIN SELECT raise(FAIL, 'refused'); END");
    EXPECT_NE(errorOf([&] { run(job(Csv)); }), 0);
    EXPECT_EQ(flagged(), "0");
    EXPECT_EQ(content(), "no file") << "its rows come with the next export";

    sql("DROP TRIGGER Refuse");  // now it is the commit that fails, as on a full disk
    sql("CREATE TABLE Late (Id INTEGER PRIMARY KEY, Other REFERENCES Late DEFERRABLE INITIALLY DEFERRED)");
    sql("CREATE TRIGGER Refuse AFTER UPDATE ON Transactions BEGIN INSERT INTO Late VALUES (NULL, 0); END");
    db.write(QFileInfo(file).fileName(), "old");
    ExportJob nightly = job(Csv);
    nightly.keepsReplaced = true;
    EXPECT_NE(errorOf([&] { run(nightly); }), 0);
    EXPECT_EQ(flagged(), "0");
    EXPECT_EQ(content() + ", " + content(".001"), "old, no file");
}

TEST_F(Export, UnattendedItKeepsEveryFileThatNobodyHasTakenAway) {
    constexpr int nights = 23;
    const QString flagging = "True;;;True;True;True;True;1;" + file;
    QByteArrayList files;
    for (int night = 0; night < nights; ++night) {
        sql(QString("INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('004', %1, '2025-01-02')")
                .arg(night));
        EXPECT_EQ(runQuietly(flagging), 0);
        files.prepend(content());
    }
    for (int age = 1; age < nights; ++age) EXPECT_EQ(content(QString::asprintf(".%03d", age)), files[age]);
    EXPECT_EQ(db.log().count("out;1.x.001"), nights - 1);

    EXPECT_EQ(runQuietly("True;;;True;True;False;False;1;" + file), 0);
    EXPECT_EQ(content(".001"), files[1]) << "an export that doesn't flag only replaces";
}

TEST_F(Export, NeverReplacesADatabaseOrTheSettings) {
    copyDatabase(db.job().database(), db.folder() + "/copy.bak");
    QFile::link(db.job().database(), db.folder() + "/link.csv");
    ASSERT_EQ(link(qPrintable(db.job().database()), qPrintable(db.folder() + "/same.csv")), 0);
    ExportJob misled = job(Csv);
    for (const char *name : {"hfw.MDB", "kelt.mdb", "HFW.mdb-wal", "copy.bak", "link.csv", "same.csv"}) {
        misled.file = db.folder() + '/' + name;
        EXPECT_EQ(errorOf([&] { run(misled); }), ErrorNumber::PermissionDenied) << name;
    }
    misled.file = Settings::file();
    EXPECT_EQ(errorOf([&] { run(misled); }), ErrorNumber::PermissionDenied);
}

TEST_F(Export, SaveAsAsksAboutTheFileThatWillBeWritten) {
    db.write("dec.csv", "old");
    QStringList names = {"kelt.mdb", "none/dec.csv", "Dec.csv", " ", " DEC.CSV\n"}, told;
    const MessageAnswers answers([&](const ShownMessage &message) {
        told += message.text;
        return names.isEmpty() ? QMessageBox::Yes : QMessageBox::No;
    });
    QTimer typist;
    typist.callOnTimeout([&] {
        auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
        if (!dialog) return;
        dialog->findChild<QLineEdit *>("fileNameEdit")->setText(names.takeFirst());
        static_cast<QDialog *>(dialog)->accept();
    });
    typist.start();
    ExportParameters parameters;
    EXPECT_TRUE(chooseExportFile(parameters, db.folder(), true, nullptr));
    ASSERT_EQ(told.size(), 4);
    EXPECT_TRUE(told[0].contains("can't be overwritten"));
    EXPECT_TRUE(told[1].startsWith("Path not found"));
    EXPECT_TRUE(told[2].startsWith("dec.csv already exists."));
    EXPECT_EQ(parameters.file, db.folder() + "/dec.csv");
}

TEST_F(Export, AStoredFileGetsTheEndingOfItsNewTypeInAnyFolder) {
    ASSERT_TRUE(QDir(db.folder()).mkdir("other"));
    const std::tuple<Type, const char *, const char *> cases[] = {
        {Csv, "dBASE IV (*.dbf)", "/fuel.dbf"},        {Dru, "Brisco/Esso (*.txt)", "/fuel.txt"},
        {Csv, "Postman/VMAS (*.)", "/fuel"},           {Csv, "ASCII CSV (*.csv)", "/fuel.dat"},
        {Csv, "ASCII CSV (*.csv)", "/other/fuel.dat"}, {Csv, "dBASE IV (*.dbf)", "/other/fuel.dbf"}};
    for (const auto &[type, chosen, name] : cases) {
        ExportParameters parameters;
        parameters.type = type;
        parameters.file = db.folder() + "/fuel.dat";
        QTimer::singleShot(0, [&] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            dialog->selectNameFilter(chosen);
            dialog->setDirectory(QFileInfo(db.folder() + name).path());
            static_cast<QDialog *>(dialog)->accept();
        });
        EXPECT_TRUE(chooseExportFile(parameters, {}, false, nullptr));
        EXPECT_EQ(parameters.file, db.folder() + name);
    }
}

TEST_F(Export, AStoredFileAcceptedAsItStandsStaysItselfOrIsChosenAnew) {
    ASSERT_TRUE(QDir(db.folder()).mkdir("fuel"));
    QString told;
    const MessageAnswers answers([&](const ShownMessage &message) {
        told += message.text;
        return QMessageBox::Ok;
    });
    const auto accepted = [&](const QString &stored) {
        QTimer::singleShot(0, [] {
            auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
            for (int enter = 0; enter < 2 && dialog->isVisible(); ++enter) dialog->accept();
            if (dialog->isVisible()) dialog->reject();
        });
        ExportParameters parameters;
        parameters.file = stored;
        return chooseExportFile(parameters, db.folder(), false, nullptr) ? parameters.file : "none";
    };
    EXPECT_EQ(accepted(db.folder() + "/fuel.csv"), db.folder() + "/fuel.csv");
    EXPECT_EQ(accepted(db.folder() + "/FUEL/oil.csv"), db.folder() + "/fuel/oil.csv");
    EXPECT_EQ(told, "");
    EXPECT_EQ(accepted("/unplugged/fuel.csv"), "none");
    EXPECT_EQ(told, "Path not found: /unplugged");
}

TEST_F(Export, AListFromTheScreenGoesStraightToSaveAsAndIsNotFlagged) {
    addRows(2);
    const auto converter = this->converter("True;;;True;True;True;True;1;" + file);
    converter->WhereSQL = "SiteID = '004'";
    QTimer::singleShot(0, [] {
        auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
        if (dialog) static_cast<QDialog *>(dialog)->accept();
    });
    EXPECT_EQ(converter->ExportTransactions(), 0);
    EXPECT_EQ(content().count('\n'), 2);
    EXPECT_EQ(flagged(), "0");
}

TEST_F(Export, SaysThatDaysAreArchivedToWhoeverWantsThem) {
    addRows(1);
    QString told;
    const MessageAnswers answers([&](const ShownMessage &message) {
        told += message.text;
        return QMessageBox::Ok;
    });
    const auto toldBy = [&](const QString &choices, const QString &list = {}, bool isScheduled = false) {
        const auto converter = this->converter(choices + "1;" + file);
        converter->WhereSQL = list;
        converter->ReturnParamsOnly = isScheduled;
        const auto close = [] { QApplication::activeModalWidget()->close(); };
        QTimer::singleShot(0, [close] {
            if (auto *saveAs = QApplication::activeModalWidget()->findChild<QAbstractButton *>("cmdFinish")) {
                QTimer::singleShot(0, close);
                saveAs->click();
            }
            close();
        });
        EXPECT_NE(converter->ExportTransactions(), 0) << "it was cancelled";
        return std::exchange(told, {});
    };
    const QString onlyNew = "True;True;True;True;", flaggedToo = "True;;;True;True;False;True;";
    const QString archived = "False;12/31/2024 12:00:00 AM;1/31/2025 11:59:59 PM;" + onlyNew;
    EXPECT_EQ(toldBy(flaggedToo), "") << "there is no archive";

    setLastArchiveDate(db.open(), {2024, 12, 31});
    for (const QString &choices : {archived, flaggedToo, QString("True;;;True;True;True;False;")})
        EXPECT_EQ(toldBy(choices), "What was archived through 12/31/2024 can't be exported any more.")
            << qPrintable(choices);
    EXPECT_EQ(toldBy("True;;;" + onlyNew), "") << "the accounting's next export";
    EXPECT_EQ(toldBy("False;1/1/2025 12:00:00 AM;1/31/2025 11:59:59 PM;" + onlyNew), "");
    EXPECT_EQ(toldBy(archived, "TRUE"), "");
    EXPECT_EQ(toldBy(archived, {}, true), "");
}

TEST_F(Export, UnattendedItTakesWhatItsParametersSayOrNothing) {
    addRows(3);
    sql("UPDATE Transactions SET ManualEntry = TransNum = '1', NetworkTrans = TransNum = '2'");
    for (const QString &wrong :
         QStringList{"", "False;13/45/2025;1/2/2025;True;True;True;True;1;" + file,
                     "True;;;True;True;True;True;17;" + file, "True;;;True;Maybe;True;True;1;" + file})
        EXPECT_EQ(runQuietly(wrong), ErrorNumber::TypeMismatch) << qPrintable(wrong);
    EXPECT_EQ(runQuietly("True;;;True;True;True;True;1;/no/such/folder/out.csv"), ErrorNumber::PathNotFound);
    EXPECT_EQ(content(), "no file");

    const QString day = "False;1/2/2025 12:00:00 AM;1/2/2025 11:59:59 PM;True;True;True;True;1;" + file;
    EXPECT_EQ(runQuietly(day), 0);
    EXPECT_EQ(db.row("SELECT TransNum FROM Transactions WHERE Exported2Fleet"), "3");
    EXPECT_EQ(runQuietly(day), 0);
    EXPECT_EQ(content().count('\n'), 1) << "the file of the first run stays";
    EXPECT_TRUE(db.log().contains("does not produce any data"));
}

TEST_F(Export, TheWizardGivesBackStoredParametersWithWhatWasChanged) {
    const auto converter =
        this->converter("False;3/1/2004 12:00:00 AM;3/31/2004 01:30:00 PM;True;False;True;False;3;" + file);
    converter->ReturnParamsOnly = true;
    QTimer::singleShot(0, [] {
        const auto click = [wizard = QApplication::activeModalWidget()](const char *name) {
            wizard->findChild<QAbstractButton *>(name)->click();
        };
        for (const char *name : {"cmdNext", "optMarkFleet0", "cmdNext", "chkOptionalRecords0"}) click(name);
        QTimer::singleShot(0, [] { qobject_cast<QDialog *>(QApplication::activeModalWidget())->accept(); });
        click("cmdFinish");
    });
    EXPECT_EQ(converter->ExportTransactions(), 0);
    EXPECT_EQ(converter->ExportParameters,
              "False;3/1/2004 12:00:00 AM;3/31/2004 01:30:00 PM;False;False;True;True;3;" + file);
    EXPECT_EQ(content(), "no file");

    QTimer::singleShot(0, [] { QApplication::activeModalWidget()->close(); });
    EXPECT_EQ(converter->ExportTransactions(), 8500);
}
