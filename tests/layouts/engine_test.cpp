/*
 * Tests the report engine with small layouts that are written to a file, loaded and filled from a
 * generated table of numbers. Most tests compare the text lines of the finished pages, in which
 * '|' separates the cells. The later ones save, print and show pages, and run reports as jobs. A
 * job works while the test goes on, so those tests wait for its signal or for its end.
 */
#include "platform/reports/makepages.h"
#include "platform/reports/pageview.h"
#include "reportfleet.h"

#include <gtest/gtest.h>
#include <QFile>
#include <QPrinter>
#include <QRegularExpression>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

namespace {
class Engine : public testing::Test, public ReportFolder {
protected:
    /// `n` counts from 1 in the table Numbers.
    ReportLayout layout(const QString &select, const QString &rest) const {
        QFile file(path("cTest.vsr"));
        file.open(QIODevice::WriteOnly);
        file.write(
            ("title Test\nquery WITH RECURSIVE Numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM Numbers)\n"
             "    SELECT " +
             select + '\n' + rest)
                .toUtf8());
        // Closing writes out the buffer, without which load() could read an incomplete file.
        file.close();
        return ReportLayout::load(file.fileName());
    }
    Pages pages(const QString &select, const QString &rest) const {
        return makePages(layout(select, rest), {open()});
    }
    Pages numbers(int count) const {
        return pages(QString("n FROM Numbers LIMIT %1").arg(count), "column n | Number | 1 | 0");
    }
};

QByteArray contentOf(const QString &path) {
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    return file.readAll();
}
}  // namespace

TEST_F(Engine, HeadingsRepeatAndNeitherTheyNorTotalsStandAlone) {
    // The groups have different lengths, so page breaks fall at many places in them. At n = 8 and
    // 9 the outer group changes from 2 to 3 while Inner_ stays 1, so the inner group has to end
    // with the outer one.
    const Pages report =
        pages("n, 'row' AS Word, CAST(sqrt(n) AS INT) AS Outer_, n / 7 AS Inner_ FROM Numbers LIMIT 1500",
              "group Outer_ | Outer {Outer_} | Total outer\ngroup Inner_ | Inner {Inner_} | Total inner\n"
              "column Word | Word | 1\ncolumn n | Number | 1 | 0 | sum\ntotal Total of {# row}");
    ASSERT_GT(report.count(), 30);
    EXPECT_EQ(flawsOf(report), QStringList());
    for (int number = 1; number <= report.count(); ++number) {
        SCOPED_TRACE(number);
        const QStringList lines = linesOf(report, number);
        // Every page starts anew with the title, the captions and both group headings, and a row
        // follows them directly.
        EXPECT_EQ(lines.mid(1, 2), QStringList({"Test", "Word|Number"}));
        EXPECT_TRUE(lines[3].startsWith("Outer ") && lines[4].startsWith("Inner ") &&
                    lines[5].startsWith("row|"));
        // The line above the footer must have cells. A heading has none and would be standing
        // alone there.
        EXPECT_TRUE(lines.end()[-2].contains('|'));
        EXPECT_EQ(lines.last(), QString("Test|Page %1").arg(number));
    }
    // No row is lost or doubled at a page break.
    EXPECT_EQ(linesOf(report).filter("row|").size(), 1500);
    EXPECT_FALSE(linesOf(report).filter("(continued)").isEmpty());
    // The sum of 1 to 1500 is 1500 * 1501 / 2 = 1,125,750.
    EXPECT_EQ(linesOf(report).end()[-2], "Total of 1,500 rows|1,125,750");
}

TEST_F(Engine, ATextLongerThanAPageLosesNothing) {
    // One single cell with 2000 words, a line break and a run of 300 letters without a space,
    // which has to be broken within the word.
    const Pages report = pages(
        "group_concat('wörd' || n, ' ') || char(13, 10) || printf('%.300c', 'x') AS Memo"
        " FROM (SELECT n FROM Numbers LIMIT 2000)",
        "column Memo | Memo | 1");
    EXPECT_GT(report.count(), 2);
    EXPECT_EQ(flawsOf(report), QStringList());
    const QString text = linesOf(report).join(' ');
    // The lookbehind leaves the space before a word to the previous match. If the pattern consumed
    // it, every other word would be missed.
    EXPECT_EQ(text.count(QRegularExpression("(?<= )wörd\\d+ ")), 2000);
    EXPECT_EQ(text.count('x'), 300);
}

TEST_F(Engine, ACodeIsBrokenBeforeItBecomesTooNarrowToRead) {
    const Pages report =
        pages("'12345678901234567890' AS Code", "column Code | Code | 1 | code\ncolumn Code | Again | 9");
    EXPECT_EQ(flawsOf(report), QStringList());
    // The first column has a tenth of the width, so the code is split after 14 digits instead of
    // being squeezed. The wide column shows it whole.
    EXPECT_EQ(linesOf(report).mid(3, 2), QStringList({"12345678901234|12345678901234567890", "567890"}));
}

TEST_F(Engine, TotalsAreTheSumsOfWhatShows) {
    // The true sum, 1,234,567.058, would print as .06. The total adds the rounded cells, 0.00 +
    // 0.00 - 0.05 + 1,234,567.10, so it agrees with the column as printed. NULL leaves its cell
    // out and adds nothing.
    EXPECT_EQ(
        linesOf(pages("'a' AS a, column1 AS x FROM (VALUES (0.004), (0.004), (-0.05), (NULL), (1234567.1))",
                      "column a | A | 1\ncolumn x | X | 1 | 0.00 | sum\ntotal All"))
            .mid(3, 6),
        QStringList({"a|0.00", "a|0.00", "a|-0.05", "a", "a|1,234,567.10", "All|1,234,567.05"}));
}

TEST_F(Engine, LabelsFillSheetsAndSkipEmptyLines) {
    // A sheet takes 30 labels, three in a row, so the 31st starts a second one. The empty street
    // leaves no gap, and the town moves up.
    const Pages sheets =
        pages("n, NULL AS Street FROM Numbers LIMIT 31", "label No. {n}\nlabel {Street}\nlabel Town");
    ASSERT_EQ(sheets.count(), 2);
    EXPECT_EQ(linesOf(sheets, 1).mid(0, 3),
              QStringList({"No. 1|No. 2|No. 3", "Town|Town|Town", "No. 4|No. 5|No. 6"}));
    EXPECT_EQ(linesOf(sheets, 2), QStringList({"No. 31", "Town"}));
}

TEST_F(Engine, AFaultyLayoutSaysWhatIsWrong) {
    const std::pair<QString, QString> cases[] = {
        {"colum a | A | 1", "cTest.vsr, line 4: \"colum a | A | 1\" is not understood."},
        {"column a | A", "needs a field, a caption and a width"},
        {"column a | A | 1 | euro", "no format \"euro\""},
        {"column a | A | 1 | date | sum", "can't have the total"},
        {"column b | B | 1", "has no field b"},
        {"use missing", "missing.vsi"},
        {"", "columns or labels"},
    };
    // Each layout has to throw, and the complaint needs to be just a part of the message.
    // ADD_FAILURE doesn't throw, so the loop goes on with the next case.
    for (const auto &[line, complaint] : cases) try {
            pages("1 AS a", line);
            ADD_FAILURE() << qPrintable(line);
        } catch (const Error &error) {
            EXPECT_TRUE(error.text().contains(complaint)) << error.what();
        }
}

TEST_F(Engine, TheFirstPagesAreSavedAndAFileCutShortIsRefused) {
    const Pages report = numbers(200);
    const QString saved = path("LastReport.rpt");
    report.save(saved, 2);
    EXPECT_EQ(linesOf(Pages::load(saved)), linesOf(report, 1) + linesOf(report, 2));
    EXPECT_EQ(Pages::load(saved).size(), report.size());
    // Starts one byte short of the whole file and halves down to one byte: 999, 499, 249 and so on
    // for 1000 bytes. Each remainder has to be refused.
    for (qint64 size = QFile(saved).size() - 1; size > 0; size /= 2) {
        QFile::resize(saved, size);
        EXPECT_THROW(Pages::load(saved), Error);
    }
}

TEST_F(Engine, PrintsTheChosenPagesAndFailsWithoutAPrinter) {
    const Pages report = numbers(200);
    QPrinter printer;
    printer.setOutputFormat(QPrinter::PdfFormat);
    // A PDF without a file name has nowhere to go, and the next name lies in a folder that doesn't
    // exist. Both must end in an error.
    EXPECT_THROW(printPages(report, printer), Error);
    printer.setOutputFileName(path("no such folder/out.pdf"));
    EXPECT_THROW(printPages(report, printer), Error);

    QPrinter working;
    working.setOutputFileName(path("out.pdf"));
    working.setCopyCount(3);
    printPages(report, working, 2, 3);
    // Pages 2 and 3 in three copies make 6. The line break in the pattern keeps the "/Type /Pages"
    // entry out of the count.
    EXPECT_EQ(contentOf(path("out.pdf")).count("/Type /Page\n"), 6);
}

TEST_F(Engine, AJobShowsPagesBeforeItEndsAndCanBeAbortedWithinItsQuery) {
    // Without a LIMIT the query goes on counting after 79 and finds no further row, so it doesn't
    // finish. The first page has to show meanwhile, and the test can end only if the job is broken
    // off when it is destroyed.
    const ReportLayout endless = layout("n FROM Numbers WHERE n < 80", "column n | Number | 1 | 0");
    ReportJob job([&](const Progress &progress, const PageNews &news) {
        return makePages(endless, {open()}, progress, news);
    });
    ASSERT_TRUE(QSignalSpy(&job, &ReportJob::pagesAdded).wait(60'000));
    EXPECT_TRUE(job.isRunning());
    EXPECT_EQ(job.pages().count(), 1);
}

TEST_F(Engine, AJobEndsWithItsPagesOrItsFailure) {
    ReportJob good([report = numbers(200)](auto &, auto &) { return report; });
    // The error is kept and handed out by failure(), with its number, after the job has ended.
    ReportJob bad([](auto &, auto &) -> Pages { throw Error(7, "no"); });
    ASSERT_TRUE(QTest::qWaitFor([&] { return !good.isRunning() && !bad.isRunning(); }, 60'000));
    EXPECT_FALSE(good.failure());
    EXPECT_EQ(good.pages().count(), numbers(200).count());
    EXPECT_EQ(bad.failure().value().number(), 7);
}

TEST_F(Engine, TheViewKeepsItsPageWhileTheReportGrowsAndZoomsWithTheMouse) {
    PageView view;
    view.resize(600, 400);
    view.show();
    view.setPages(numbers(60));
    // Sixty rows fill two pages, so 9 is limited to 2. The longer report that follows must not
    // move the reader from there.
    view.setCurrentPage(9);
    EXPECT_EQ(view.currentPage(), 2);
    view.setPages(numbers(200));
    EXPECT_EQ(view.currentPage(), 2);

    QTest::mouseClick(view.viewport(), Qt::LeftButton);
    QTest::mouseDClick(view.viewport(), Qt::LeftButton);
    EXPECT_EQ(view.zoom(), 125);
    EXPECT_GT(view.verticalScrollBar()->maximum(), 0);
    view.setZoom(PageView::wholePage);
    // A whole page fits into the view, so there is nothing left to scroll.
    EXPECT_EQ(view.verticalScrollBar()->maximum(), 0);
}
