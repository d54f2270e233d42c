#include "conversion.h"

#include "converter/core/messages.h"
#include "converter/core/textlog.h"
#include "platform/forms/front.h"
#include "platform/forms/messages.h"
#include "progressdialog.h"

#include <QApplication>
#include <QThread>
#include <QTimer>

namespace converter {

namespace {
constexpr int OutOfMemory = 7;
}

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
        keep = answer != QMessageBox::Ok;
        if (!keep) stopWork("Execution terminated...");
    });
}

Conversion::~Conversion() = default;

ImportResult Conversion::run(const std::function<ImportResult(Progress &)> &work) {
    ImportResult result;
    const std::unique_ptr<QThread> thread(QThread::create([&] {
        try {
            result = work(m_progress);
        } catch (const Error &error) {
            result = failed(error);
        } catch (const std::exception &exception) {
            result = failed(Error(OutOfMemory, exception.what()));
        }
    }));
    bool done = false;
    QObject::connect(thread.get(), &QThread::finished, m_dialog.get(), [&] { done = true; });

    QTimer refresh;
    QObject::connect(&refresh, &QTimer::timeout, m_dialog.get(), &ProgressDialog::refresh);
    refresh.start(100);
    if (m_showDialog) showInFront(m_dialog.get());
    thread->start();
    while (!done) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    thread->wait();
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
    return answer == QMessageBox::Cancel;
}

}  // namespace converter
