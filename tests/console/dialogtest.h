/*
 * Gives each test a copy of a ready database and drives one dialog through key presses and clicks.
 * A test prepares rows in db, calls open(), works the controls by name and then compares the
 * tables or the message texts collected in told. open() has to come before the helpers that look
 * for controls, since these search the dialog in form.
 */
#pragma once

#include "console/shell/common.h"
#include "platform/forms/form.h"
#include "tests/console/editor/currentdatabase.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QTemporaryDir>
#include <QTest>

/// A main database of the current version for the length of a test, and the operator in front of one dialog.
/// Message boxes get the answers of the test, and OK when it has none.
class DialogTest : public testing::Test {
protected:
    DialogTest() {
        static const QTemporaryDir original;
        // Built once per program run and copied for each test, so changes made by one test don't
        // reach the next.
        if (!QFile::exists(original.filePath("HFW.mdb"))) makeCurrentDatabase(original.path(), "HFW.mdb");
        copyDatabase(original.filePath("HFW.mdb"), path);
        db = workspace.open(path);
        setErrorHandlers([](const Error &error, const QString &) { console::ShowErrorAndLog(error, false); },
                         [](const Error &, const QString &) {});
    }

    template <class Dialog, class... Args>
    Dialog &open(Args &&...args) {
        form = std::make_unique<Dialog>(args...);
        form->show();
        form->activateWindow();
        // Focus and key presses depend on the active window, and activation may come late, so this
        // waits up to 20 seconds.
        EXPECT_TRUE(waitUntil([&] { return QApplication::activeWindow() == form.get(); }, 20'000));
        return static_cast<Dialog &>(*form);
    }

    template <class T = QWidget>
    T *control(const QString &name) const {
        T *found = form->findChild<T *>(name);
        if (!found) throw std::runtime_error("no control " + name.toStdString());
        return found;
    }
    QString shown(const QString &name) const { return controlValue(control(name)).toString(); }
    bool enabled(const QString &name) const { return control(name)->isEnabled(); }
    QString focus() const { return form->focusWidget()->objectName(); }

    void enter(const QString &name, const QString &text) const {
        control(name)->setFocus();
        control<QLineEdit>(name)->selectAll();
        QTest::keyClick(control(name), Qt::Key_Delete);
        QTest::keyClicks(control(name), text);
    }
    void press(const QString &name) const {
        control<QAbstractButton>(name)->click();
        QApplication::processEvents();
    }
    void pick(const QString &list, const QString &text) const {
        auto *box = control<QComboBox>(list);
        ASSERT_GE(box->findText(text), 0) << qPrintable(text);
        QTest::keyClick(box, Qt::Key_Up);  // or nothing happens where the first entry is the one
        // Each key press moves one entry toward the wanted one, so the box reports its changes as
        // it does for an operator.
        while (box->currentText() != text)
            QTest::keyClick(box, box->currentIndex() < box->findText(text) ? Qt::Key_Down : Qt::Key_Up);
    }

    /// The rows of a result, "a|b;c|d", with "~" for Null.
    static std::string rows(const Database &db, const QString &sql) {
        QStringList lines;
        for (const Row &row : db.read(sql)) {
            QStringList fields;
            for (int i = 0; i < row.size(); ++i) fields << (row.isNull(i) ? "~" : row.text(i).toString());
            lines << fields.join('|');
        }
        return lines.join(';').toStdString();
    }
    std::string rows(const QString &sql) const { return rows(db, sql); }
    /// Lets every update of a table fail where the condition holds.
    void refuse(const QString &table, const QString &condition = "TRUE") {
        // The trigger has a fixed name, so a second call on the same database fails.
        db.execute("CREATE TRIGGER refusal BEFORE UPDATE ON " + table + " WHEN " + condition +
                   " BEGIN SELECT RAISE(ABORT, 'refused'); END");
    }
    // Empties the list, so each message can be matched once; two messages with these words since
    // the last call also give false.
    bool wasTold(const QString &words) { return std::exchange(told, {}).filter(words).size() == 1; }

    // Members go in reverse order: the dialog before the database and workspace it uses, and these
    // before the folder is removed.
    const QTemporaryDir folder;
    const QString path = folder.filePath("HFW.mdb");
    Workspace workspace;
    Database db;
    std::unique_ptr<Form> form;
    QStringList told;
    QList<QMessageBox::StandardButton> answers;

private:
    const MessageAnswers m_boxes{[this](const ShownMessage &message) {
        told += message.text;
        return answers.isEmpty() ? QMessageBox::Ok : answers.takeFirst();
    }};
};
