#pragma once

#include "platform/system/error.h"

#include <functional>

/// Runs the steps of a handler, one after the other. A step that fails is reported and the next one
/// runs; the answer is True when all of them succeeded. Work that must stop at its first failure is
/// one step:
///
///     logErrors("frmtabs/SiteUpdateListBox", [&] { showProvider(); }, [&] { showSystem(); });
template <class... Steps>
bool showErrors(const QString &source, const Steps &...steps);  // and log them
template <class... Steps>
bool logErrors(const QString &source, const Steps &...steps);
template <class... Steps>
bool ignoreErrors(const Steps &...steps);

/// How the program shows a failure to the operator and how it logs one; set once, at its start.
/// The source is the object and the procedure that failed, joined by a slash.
using ErrorHandler = std::function<void(const Error &error, const QString &source)>;
void setErrorHandlers(ErrorHandler show, ErrorHandler log);
void showError(const Error &error, const QString &source = {});  // one that is in the log already

enum class OnError { ShowAndLog, Log, Ignore };
bool runStep(OnError handling, const QString &source, const std::function<void()> &step);

template <class... Steps>
bool showErrors(const QString &source, const Steps &...steps) {
    bool good = true;
    ((good = runStep(OnError::ShowAndLog, source, steps) && good), ...);
    return good;
}

template <class... Steps>
bool logErrors(const QString &source, const Steps &...steps) {
    bool good = true;
    ((good = runStep(OnError::Log, source, steps) && good), ...);
    return good;
}

template <class... Steps>
bool ignoreErrors(const Steps &...steps) {
    bool good = true;
    ((good = runStep(OnError::Ignore, {}, steps) && good), ...);
    return good;
}
