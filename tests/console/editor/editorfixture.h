#pragma once

#include "console/editor/frmtabs.h"
#include "console/shell/mainwindow.h"
#include "platform/forms/messages.h"
#include "platform/forms/steps.h"
#include "platform/forms/waits.h"

#include <gtest/gtest.h>

#include <QLabel>
#include <QPushButton>
#include <QTabWidget>
#include <QTemporaryDir>
#include <QTest>

using namespace console;

/// The real console on a database of its own, with two sites besides the reserved one, and the operator
/// in front of the record editor.
class EditorTest : public testing::Test {
protected:
    EditorTest();
    ~EditorTest() override;

    void openConsole();

    template <class T = QWidget>
    T *control(const char *name) const {
        return editor->findChild<T *>(name);
    }
    QString shown(const char *name) const { return controlValue(control(name)).toString(); }
    bool enabled(const char *name) const { return control(name)->isEnabled(); }
    bool offered(Command command) const { return main->commands().isEnabled(command); }

    void enter(const char *name, const QString &text) const { enter(control(name), text); }
    static void enter(QWidget *field, const QString &text);
    void click(const char *name) const { QTest::mouseClick(control(name), Qt::LeftButton); }
    void clickRow(int row) const;
    void choose(int row) const { editor->source(editor->currentTab()).moveTo(qint64(row)); }

    Value value(const QString &sql) const { return database().value(sql); }
    Database database() const;  // as another console opens it

    QTemporaryDir folder;
    std::unique_ptr<frmMain> main;
    frmtabs *editor = nullptr;

    QMessageBox::StandardButton answer = QMessageBox::Yes;  // to every question
    QStringList messages;

private:
    const MessageAnswers m_answers;
    std::unique_ptr<Workspace> m_other;
};
