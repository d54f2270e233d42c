/*
 * Turns a finished PDF and a printer's settings into one CUPS job. submitPrintJob() looks up the
 * CUPS functions while running, writes the PDF to a temporary file, builds the option list from
 * optionsOf() and has the file printed under the queue's name. A failed step throws an Error; the
 * temporary file goes when the function ends, whichever way it ends.
 */
#include "printserver.h"

#include "platform/system/error.h"

#include <cerrno>
#include <map>
#include <QDir>
#include <QLibrary>
#include <QPrintEngine>
#include <QPrinter>
#include <QTemporaryFile>

namespace {
/// Qt has found the printer through this library, so it is there whenever a job is sent.
template <class Function>
Function *cups(const char *name) {
    // Looking the names up here spares the program a link-time dependency on CUPS; 2 is the
    // library's major version.
    const QFunctionPointer function = QLibrary::resolve("cups", 2, name);
    if (!function) throw Error(PrinterError, "CUPS is not installed.");
    return reinterpret_cast<Function *>(function);
}

const char *sidesOf(QPrinter::DuplexMode duplex, bool isWide) {
    if (duplex == QPrinter::DuplexNone) return "one-sided";
    // With DuplexAuto the shape decides: a wide job turns on the short edge, another one on the
    // long edge.
    const bool turnsOnShortEdge =
        duplex == QPrinter::DuplexShortSide || (duplex == QPrinter::DuplexAuto && isWide);
    return turnsOnShortEdge ? "two-sided-short-edge" : "two-sided-long-edge";
}

std::map<QString, QString> optionsOf(const PrintJob &job, const QPrinter &printer) {
    constexpr int week = 7 * 24 * 60 * 60;  // by itself, the server drops the job of a printer that is off
    std::map<QString, QString> options = {{"job-cancel-after", QString::number(week)},
                                          {"media", printer.pageLayout().pageSize().key()},
                                          {"sides", sidesOf(printer.duplex(), job.isWide)}};
    if (job.isWide) options["landscape"] = "";
    if (printer.colorMode() == QPrinter::GrayScale) options["print-color-mode"] = "monochrome";
    if (printer.copyCount() > 1) options["copies"] = QString::number(printer.copyCount());
    if (printer.copyCount() > 1 && printer.collateCopies()) options["Collate"] = "True";

    // What else was chosen in the print dialog: names and values in turn.
    const auto dialogOptions = QPrintEngine::PrintEnginePropertyKey(0xfe00);
    const QStringList chosen = printer.printEngine()->property(dialogOptions).toStringList();
    // Written last, so a dialog choice replaces an option of the same name set above; a last name
    // without a value is ignored.
    for (qsizetype i = 0; i + 1 < chosen.size(); i += 2) options[chosen[i]] = chosen[i + 1];
    return options;
}
}  // namespace

void submitPrintJob(const PrintJob &job, const QPrinter &printer) {
    const auto addOption = cups<int(const char *, const char *, int, void **)>("cupsAddOption");
    const auto freeOptions = cups<void(int, void *)>("cupsFreeOptions");
    const auto printFile = cups<int(const char *, const char *, const char *, int, void *)>("cupsPrintFile");
    const auto lastError = cups<const char *()>("cupsLastErrorString");

    QTemporaryFile file;
    // flush() matters because CUPS opens the file by its name and sees nothing of what is still in
    // this object's buffer.
    if (!file.open() || file.write(job.pdf) != job.pdf.size() || !file.flush()) {
        const QString why = qt_error_string(errno);
        throw Error(ErrorNumber::DiskFull, why + ": " + QDir::tempPath());
    }

    int count = 0;
    void *options = nullptr;
    // Adding an option may move the array, so both the new count and the pointer are carried into
    // the next call.
    for (const auto &[name, value] : optionsOf(job, printer))
        count = addOption(name.toUtf8(), value.toUtf8(), count, &options);
    const QString queue = printer.printerName().section('/', 0, 0);  // without the name of an instance
    const int id =
        printFile(queue.toUtf8(), QFile::encodeName(file.fileName()), job.title.toUtf8(), count, options);
    freeOptions(count, options);
    if (id == 0) throw Error(PrinterError, QString::fromUtf8(lastError()));
}
