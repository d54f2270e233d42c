#include "printing.h"

#include "platform/system/error.h"

#include <algorithm>
#include <QLibrary>
#include <QLocale>
#include <QPainter>
#include <QPrintEngine>
#include <QPrinter>
#include <QScopeGuard>

namespace {
[[noreturn]] void fail(const QString &why) {
    constexpr int printerError = 482;
    throw Error(printerError, why);
}

/// Qt hands the job to CUPS and doesn't look at the answer.
void checkQueue() {
    constexpr int firstFailure = 0x100;
    const auto status = reinterpret_cast<int (*)()>(QLibrary::resolve("cups", 2, "cupsLastError"));
    const auto why = reinterpret_cast<const char *(*)()>(QLibrary::resolve("cups", 2, "cupsLastErrorString"));
    if (status && why && status() >= firstFailure) fail(QString::fromUtf8(why()));
}

/// Qt can't abort a job: whatever was painted goes to CUPS. So the job gets a range of pages that CUPS
/// refuses.
void discardJob(QPainter &painter, QPrinter &printer) {
    const auto cupsOptions = QPrintEngine::PrintEnginePropertyKey(0xfe00);
    QPrintEngine *engine = printer.printEngine();
    const QStringList options = engine->property(cupsOptions).toStringList();
    engine->setProperty(cupsOptions, QStringList{"page-ranges", "0-0"});
    painter.end();
    engine->setProperty(cupsOptions, options);
}

void printPage(QPainter &painter, const QPrinter &printer, const Pages &pages, int number) {
    const QSizeF paper = printer.paperRect(QPrinter::DevicePixel).size();
    const double scale = std::min({paper.width() / pages.size().width(),
                                   paper.height() / pages.size().height(), printer.resolution() / 72.0});
    painter.save();
    painter.translate((paper.width() - scale * pages.size().width()) / 2, 0);
    painter.scale(scale, scale);
    pages.paint(painter, number);
    painter.restore();
}
}  // namespace

QPageSize usualPaper() {
    switch (QLocale::system().territory()) {
        case QLocale::AnyTerritory:
        case QLocale::Canada:
        case QLocale::Mexico:
        case QLocale::UnitedStates:
            return QPageSize(QPageSize::Letter);
        default:
            return QPageSize(QPageSize::A4);
    }
}

void printPages(const Pages &pages, QPrinter &printer, int first, int last, const Progress &progress) {
    // Where there is no printer, Qt stands in with a PDF file that has no name.
    const bool isPrinter = printer.outputFormat() == QPrinter::NativeFormat && printer.isValid();
    if (!isPrinter && printer.outputFileName().isEmpty()) fail("There is no printer.");
    first = std::max(first, 1);
    if (last < 1 || last > pages.count()) last = pages.count();
    if (first > last) fail("There are no pages to print.");

    const auto restore = qScopeGuard([&, before = printer.pageLayout()] { printer.setPageLayout(before); });
    const bool wide = pages.size().width() > pages.size().height();
    printer.setPageOrientation(wide ? QPageLayout::Landscape : QPageLayout::Portrait);
    printer.setFullPage(true);
    printer.setDocName(pages.title());

    QPainter painter;
    if (!painter.begin(&printer)) fail("The printer doesn't take the report.");
    const int each = last - first + 1;
    const int sheets = each * (printer.supportsMultipleCopies() ? 1 : printer.copyCount());
    for (int sheet = 0; sheet < sheets; ++sheet) {
        if (progress.cancelRequested()) {
            discardJob(painter, printer);
            fail("Printing was cancelled.");
        }
        if (sheet > 0 && !printer.newPage()) fail("The printer doesn't take the report.");
        printPage(painter, printer, pages, first + sheet % each);
    }
    if (!painter.end() || printer.printerState() == QPrinter::Error) fail("The report was not printed.");
    if (isPrinter && printer.outputFileName().isEmpty()) checkQueue();
}
