#pragma once

#include "console/shell/systemsettings.h"
#include "platform/forms/operation.h"
#include "tests/console/editor/editorfixture.h"

#include <QApplication>
#include <QComboBox>
#include <QTimer>

/// The record editor on two accounts with some cards.
class FleetTest : public EditorTest {
protected:
    explicit FleetTest(RecordEditor::Tab tab) {
        Database db = database();
        db.execute(
            "INSERT INTO Account (AcctNum, Name, NumberOfCards) VALUES ('A1', 'Parks', 3), ('M,1', 'Roads', "
            "0)");
        db.execute("INSERT INTO AccountCard (AcctNum) VALUES ('A1'), ('M,1')");
        db.execute(
            "INSERT INTO Card (CardNumber, CardType, AcctNum, Name, StatCode) VALUES ('1001', 'S', 'A1', "
            "'Mower', '00'),"
            " ('1002', 'S', 'A1', 'Van', '77'), ('2001', 'D', 'A1', 'Ida', NULL), ('900000001', 'V', NULL, "
            "'Spare', '00')");
        editor->TabRefreshDataControl();
        editor->setCurrentTab(tab);
    }

    /// Lets the refreshes run that have waited for the operation.
    void settle() const {
        bool done = false;
        whenIdle(editor, [&] { done = true; });
        EXPECT_TRUE(waitUntil([&] { return done; }, 10000));
    }
    void press(const char *button) const {
        control<QPushButton>(button)->click();
        settle();
    }
    void run(Command command) const {
        ASSERT_TRUE(offered(command)) << int(command);
        main->commands().run(command);
        settle();
    }
    /// Chooses the first entry that begins with a text, as the operator does with the pointer.
    static void pick(QComboBox *list, const QString &text) {
        list->showPopup();
        list->hidePopup();
        const int entry = list->findText(text, Qt::MatchStartsWith);
        ASSERT_GE(entry, 0) << qPrintable(text);
        list->setCurrentIndex(entry);
        emit list->activated(entry);
    }
    void pick(const char *list, const QString &text) const { pick(control<QComboBox>(list), text); }
    /// What the operator does in the next dialog, which is closed afterwards.
    static void inDialog(std::function<void(QWidget &)> work) {
        QTimer::singleShot(0, [work] {
            QWidget *dialog = QApplication::activeModalWidget();
            ASSERT_TRUE(dialog);
            work(*dialog);
            dialog->close();
        });
    }
    QString counts() const {
        return value("SELECT group_concat(NumberOfCards) FROM (SELECT * FROM Account ORDER BY AcctNum)")
            .toString();
    }
};
