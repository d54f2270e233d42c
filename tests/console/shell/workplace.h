#pragma once

#include "console/shell/common.h"
#include "console/shell/globals.h"
#include "platform/database/maintenance.h"
#include "platform/forms/form.h"
#include "platform/system/files.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

using namespace console;

/// A console's data folder with a new main and logging database, for the length of a test. Message boxes
/// get the answers of the test, and OK when it has none; failures are noted in place of being logged.
class Workplace : public testing::Test {
protected:
    Workplace() {
        gDBFolder = folder.path() + '/';
        gDBName = "HFW.mdb";
        gDBPath = gDBFolder + gDBName;
        gErrDBPath = gDBFolder + "HFWErr.mdb";
        compactDatabase(programFolder() + "hfwtmplt.dat", gDBPath);
        compactDatabase(programFolder() + "errtmplt.dat", gErrDBPath);
        gWorkspace = std::make_unique<Workspace>("MainWS");
        setErrorHandlers([](const Error &error, const QString &) { ShowErrorAndLog(error); },
                         [this](const Error &, const QString &source) { logged += source; });
    }
    ~Workplace() override { gWorkspace.reset(); }

    Database database() { return gWorkspace->open(gDBPath); }

    QTemporaryDir folder;
    QStringList logged;  // the sources of failures
    QStringList told;    // the texts of message boxes
    QList<QMessageBox::StandardButton> answers;

private:
    const MessageAnswers m_boxes{[this](const ShownMessage &message) {
        told += message.text;
        return answers.isEmpty() ? QMessageBox::Ok : answers.takeFirst();
    }};
};

template <class T>
T *control(QWidget &window, const char *name) {
    T *found = window.findChild<T *>(name);
    if (!found) throw std::runtime_error(std::string("no control ") + name);
    return found;
}
