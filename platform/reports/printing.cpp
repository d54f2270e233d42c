/*
 * Draws the chosen pages into a PDF in memory, then writes it to the printer's output file or
 * submits it as a print job. Neither happens before the document is complete, so cancelling or
 * failing while it is drawn leaves the file and the queue untouched. Every page is scaled to the
 * paper, whatever size it was laid out for.
 */
#include "printing.h"

#include "platform/system/error.h"
#include "platform/system/wholefile.h"
#include "printserver.h"

#include <algorithm>
#include <QBuffer>
#include <QLocale>
#include <QPainter>
#include <QPdfWriter>
#include <QPrinter>

namespace {
[[noreturn]] void fail(const QString &why) {
    throw Error(PrinterError, why);
}

bool isWide(const Pages &pages) {
    return pages.size().width() > pages.size().height();
}

void printPage(QPainter &painter, const QPdfWriter &pdf, const Pages &pages, int number) {
    const QSizeF paper = pdf.pageLayout().fullRectPixels(pdf.resolution()).size();
    // Shrinks to fit but doesn't enlarge, as resolution / 72 is true size. A Letter page, 612
    // points wide, comes to about 0.97 on A4 with its 595.
    const double scale = std::min({paper.width() / pages.size().width(),
                                   paper.height() / pages.size().height(), pdf.resolution() / 72.0});
    painter.save();
    // Centred across, but kept at the top edge.
    painter.translate((paper.width() - scale * pages.size().width()) / 2, 0);
    painter.scale(scale, scale);
    pages.paint(painter, number);
    painter.restore();
}

/// In memory: a QPrinter overlooks a write that fails, can't abort, and sends whatever it has to the queue.
QByteArray documentOf(const Pages &pages, const QList<int> &numbers, const QPageSize &paper,
                      const Progress &progress) {
    QBuffer document;
    document.open(QBuffer::WriteOnly);
    QPdfWriter pdf(&document);
    pdf.setTitle(pages.title());
    // Set before the painter begins, so that it holds for the first sheet too. No margins are
    // added, as the pages bring their own.
    pdf.setPageLayout({paper, isWide(pages) ? QPageLayout::Landscape : QPageLayout::Portrait, QMarginsF()});

    // Declared after the writer and the buffer, so that when fail() throws, the painter is gone
    // before what it draws on.
    QPainter painter;
    if (!painter.begin(&pdf)) fail("The report was not printed.");
    for (qsizetype sheet = 0; sheet < numbers.size(); ++sheet) {
        // begin() has already opened the first sheet.
        if (sheet > 0) pdf.newPage();
        printPage(painter, pdf, pages, numbers[sheet]);
        if (progress.cancelRequested()) fail("Printing was cancelled.");
    }
    // Ending the painter completes the PDF; the buffer's data isn't whole before that.
    painter.end();
    return document.data();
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

void printPages(const Pages &pages, const QPrinter &printer, int first, int last, const Progress &progress) {
    // Where there is no printer, Qt stands in with a PDF file that has no name.
    const bool isPrinter = printer.outputFormat() == QPrinter::NativeFormat && printer.isValid();
    if (!isPrinter && printer.outputFileName().isEmpty()) fail("There is no printer.");
    first = std::max(first, 1);
    // A last page below 1 or past the end means the end. With no pages, last becomes 0 and the
    // next check fails.
    if (last < 1 || last > pages.count()) last = pages.count();
    if (first > last) fail("There are no pages to print.");

    const bool isFile = !printer.outputFileName().isEmpty();
    const int copies = isFile ? printer.copyCount() : 1;  // the print server makes its own
    // A file has to contain its copies: two of pages 1 to 3 are 1, 2, 3, 1, 2, 3.
    QList<int> numbers;
    for (int copy = 0; copy < copies; ++copy)
        for (int number = first; number <= last; ++number) numbers += number;

    const QByteArray document = documentOf(pages, numbers, printer.pageLayout().pageSize(), progress);
    if (isFile)
        replaceWholeFile(printer.outputFileName(), document);
    else
        submitPrintJob({pages.title(), document, isWide(pages)}, printer);
}
