/*
 * Drives the help windows as a user would and checks the text they show: a page opened by its
 * name, pages searched by words, and the place where F1 opens from a dialog. The first test also
 * reads the pages under :/help as files and follows their links. The tests find their window among
 * the application's top-level or modal widgets, so each closes the one it opened.
 */
#include "shared/windows/help.h"

#include "shared/windows/dialoghelp.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QLineEdit>
#include <QRegularExpression>
#include <QTest>
#include <QTextBrowser>
#include <QTimer>

TEST(Help, OpensAtTheRightPageAndEveryLinkLeadsToOne) {
    showHelp("contents", nullptr);
    showHelp("dosusers", nullptr);
    const QWidgetList windows = QApplication::topLevelWidgets();
    ASSERT_EQ(windows.size(), 1) << "one help window for both";
    QWidget *window = windows.first();
    auto *pages = window->findChild<QTextBrowser *>("pages");
    EXPECT_TRUE(pages->toPlainText().startsWith("Help for users of Halcyon for DOS"));
    // Going back reaches the contents only if the second call stayed in the first call's window
    // and kept its history.
    pages->backward();
    EXPECT_TRUE(pages->toPlainText().startsWith("Halcyon Help"));

    // Splits a link into file and place: "reports.html#tank" gives "reports.html" and "tank", and
    // without a # the place is empty. A link within its own page begins with # and isn't matched.
    static const QRegularExpression link("href=\"([^\"#]+)#?([^\"]*)");
    const QDir help(":/help");
    for (const QString &name : help.entryList({"*.html"})) {
        QFile page(help.filePath(name));
        ASSERT_TRUE(page.open(QFile::ReadOnly));
        for (auto found = link.globalMatch(QString::fromUtf8(page.readAll())); found.hasNext();) {
            const QRegularExpressionMatch to = found.next();
            QFile target(help.filePath(to.captured(1)));
            EXPECT_TRUE(target.open(QFile::ReadOnly)) << qPrintable(name + " leads to " + target.fileName());
            const QString place = to.captured(2);
            EXPECT_TRUE(place.isEmpty() || target.readAll().contains("<a name=\"" + place.toUtf8() + "\">"))
                << qPrintable(name + " leads to " + place);
        }
    }
    window->close();
}

TEST(Help, SearchListsThePagesThatHaveAllWords) {
    searchHelp(nullptr);
    QWidget *window = QApplication::topLevelWidgets().value(0);
    // No Enter is sent, so the list must follow the typing itself.
    QTest::keyClicks(window->findChild<QLineEdit *>(), "MONTHLY follower");
    const QString found = window->findChild<QTextBrowser *>()->toPlainText();
    EXPECT_TRUE(found.simplified().endsWith("listed here. When an event runs")) << qPrintable(found);
    window->close();
}

TEST(Help, F1InAModalDialogOpensInFrontOfItWhereItsAnswerIs) {
    const DialogHelp help;
    for (const auto &[name, heading] : {std::pair("frmGUILink03", "Reports"),
                                        {"frmGUILink08", "Tank reconciliation"},
                                        {"frmReprice", "Repricing transactions"},
                                        {"frmMPGCalc", "Fuel economy"}}) {
        QDialog dialog;
        dialog.setObjectName(name);
        auto *field = new QLineEdit(&dialog);
        dialog.open();
        QStringList visible;
        // Set before the key click, because the result is read right after it: the timer has to
        // fire in the event loop that the modal help window runs during the click.
        QTimer::singleShot(0, &dialog, [&] {
            auto *window = qobject_cast<HelpWindow *>(QApplication::activeModalWidget());
            ASSERT_TRUE(window);
            const auto *pages = window->findChild<QTextBrowser *>();
            QTextCursor text = pages->cursorForPosition({0, 0});
            // Selects from the top left to the bottom right of the viewport, so a heading counts
            // only if it is in view, and only as a whole paragraph.
            text.setPosition(pages->cursorForPosition(pages->viewport()->rect().bottomRight()).position(),
                             QTextCursor::KeepAnchor);
            visible = text.selectedText().split(QChar::ParagraphSeparator);
            window->close();
        });
        QTest::keyClick(field, Qt::Key_F1);
        EXPECT_TRUE(visible.contains(heading)) << name << " opens at " << qPrintable(visible.join('\n'));
    }
}
