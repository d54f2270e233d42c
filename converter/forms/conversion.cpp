/*
 * Runs the work on another thread and returns its result, while the dialog shows the shared
 * Progress. Cancelling, ending the session and the caller's Cancel() all lead to stopWork(), which
 * asks the work to stop through that Progress and logs why. run() still waits until the work has
 * ended.
 */
#include "conversion.h"

#include "converter/core/messages.h"
#include "converter/core/textlog.h"
#include "platform/forms/front.h"
#include "platform/forms/messages.h"
#include "platform/forms/waits.h"
#include "progressdialog.h"

namespace converter {

namespace {
constexpr int OutOfMemory = 7;
}

// The dialog keeps a reference to m_progress, which must therefore stay declared before m_dialog,
// to be built earlier and destroyed later.
Conversion::Conversion(const QString &caption, const QString &logFolder, bool showDialog)
    : m_caption(caption),
      m_log(textLogPath(logFolder)),
      m_showDialog(showDialog),
      m_dialog(new ProgressDialog(caption, m_progress)) {
    QObject::connect(m_dialog.get(), &ProgressDialog::CancelPressed,
                     [this] { stopWork("Cancel button pressed..."); });
    QObject::connect(m_dialog.get(), &ProgressDialog::Terminated, [this](bool &keep) {
        const auto answer =
            ask(m_dialog.get(), text(Text::NotCompleted), QMessageBox::Ok | QMessageBox::Cancel,
                QMessageBox::Warning, m_caption, QMessageBox::Cancel);
        // Anything but OK, such as closing the question, keeps the work going.
        keep = answer != QMessageBox::Ok;
        if (!keep) stopWork("Execution terminated...");
    });
}

// Defined here because the header only declares ProgressDialog, and unique_ptr needs the whole
// type to delete it.
Conversion::~Conversion() = default;

ImportResult Conversion::run(const std::function<ImportResult(Progress &)> &work) {
    ImportResult result;
    const auto convert = [&] { result = work(m_progress); };
    try {
        if (m_showDialog) {
            showInFront(m_dialog.get());
            runOnThread(convert, m_progress, [this] { m_dialog->refresh(); });
        } else {
            // Not cancelled when the program ends: a scheduled event would count as failed and not run again.
            runOnThread(convert);
        }
    } catch (const Error &error) {
        result = failed(error);
    } catch (const std::exception &exception) {
        // Other exceptions all get this one number; their own text tells them apart.
        result = failed(Error(OutOfMemory, exception.what()));
    }
    m_dialog->hide();
    return result;
}

void Conversion::stopWork(const QString &why) {
    m_progress.requestCancel();
    WriteTextLog(m_log, why);
}

bool Conversion::Cancel() {
    const auto answer =
        ask(nullptr, text(Text::NotCompleted), QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel,
            QMessageBox::Warning, m_caption, QMessageBox::Cancel);
    if (answer == QMessageBox::Yes) {
        m_dialog->hide();
        stopWork("Canceled from the calling application...");
    }
    // No also returns false, but leaves the work running.
    return answer == QMessageBox::Cancel;
}

}  // namespace converter
