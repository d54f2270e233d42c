/*
 * Runs a step, catches what it throws and hands that to two replaceable handlers, one that shows
 * and one that logs. The handlers are variables shared by the whole program, with defaults that
 * work before setErrorHandlers() is called.
 */
#include "steps.h"

#include "messages.h"

namespace {
ErrorHandler showHandler = [](const Error &error, const QString &) {
    showMessage(nullptr, error.text(), QMessageBox::Warning);
};
ErrorHandler writeToErrorLog = [](const Error &error, const QString &source) {
    qWarning("%s: error %d, %s", qPrintable(source), error.number(), error.what());
};

void report(OnError handling, const QString &source, const Error &error) {
    if (handling == OnError::ShowAndLog) showError(error, source);
    if (handling != OnError::Ignore) writeToErrorLog(error, source);
}
}  // namespace

void setErrorHandlers(ErrorHandler show, ErrorHandler log) {
    showHandler = std::move(show);
    writeToErrorLog = std::move(log);
}

void showError(const Error &error, const QString &source) {
    showHandler(error, source);
}

bool runStep(OnError handling, const QString &source, const std::function<void()> &step) {
    try {
        step();
        return true;
    } catch (const Error &error) {
        report(handling, source, error);
    } catch (const std::exception &error) {
        // These exceptions carry no number, so they are reported as error 0. Anything that is
        // neither an Error nor a std::exception leaves runStep() uncaught.
        report(handling, source, Error(0, QString::fromUtf8(error.what())));
    }
    return false;
}
