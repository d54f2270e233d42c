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
    pages->backward();
    EXPECT_TRUE(pages->toPlainText().startsWith("Halcyon Help"));

    static const QRegularExpression link("href=\"([^\"#]+)");
    const QDir help(":/help");
    for (const QString &name : help.entryList({"*.html"})) {
        QFile page(help.filePath(name));
        ASSERT_TRUE(page.open(QFile::ReadOnly));
        for (auto found = link.globalMatch(QString::fromUtf8(page.readAll())); found.hasNext();) {
            const QString target = found.next().captured(1);
            EXPECT_TRUE(help.exists(target)) << qPrintable(name + " leads to " + target);
        }
    }
    window->close();
}

TEST(Help, SearchListsThePagesThatHaveAllWords) {
    searchHelp(nullptr);
    QWidget *window = QApplication::topLevelWidgets().value(0);
    QTest::keyClicks(window->findChild<QLineEdit *>(), "MONTHLY follower");
    const QString found = window->findChild<QTextBrowser *>()->toPlainText();
    EXPECT_TRUE(found.simplified().endsWith("listed here. When an event runs")) << qPrintable(found);
    window->close();
}

TEST(Help, F1InAModalDialogOpensItsPageInFrontOfIt) {
    const DialogHelp help;
    QDialog criteria;
    criteria.setObjectName("frmGUILink03");
    auto *field = new QLineEdit(&criteria);
    criteria.open();
    QString page;
    QTimer::singleShot(0, &criteria, [&] {
        auto *window = qobject_cast<HelpWindow *>(QApplication::activeModalWidget());
        ASSERT_TRUE(window);
        page = window->findChild<QTextBrowser *>()->documentTitle();
        window->close();
    });
    QTest::keyClick(field, Qt::Key_F1);
    EXPECT_EQ(page, "Reports");
}
