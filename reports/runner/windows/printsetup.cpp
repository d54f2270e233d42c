#include "printsetup.h"

#include "domain/settingskeys.h"
#include "platform/reports/printing.h"
#include "platform/reports/printserver.h"
#include "platform/system/error.h"
#include "platform/system/settings.h"
#include "texts/runner/windows.h"

namespace runner {

namespace {
constexpr char Name[] = "Printer";
constexpr char Width[] = "Paper Width", Height[] = "Paper Height";  // in points
constexpr char Duplex[] = "Duplex";
constexpr char Color[] = "Color";
}  // namespace

void PrintSetup::store(const QPrinter &printer) {
    Settings settings(SettingsKey::Reporter);
    const QSize paper = printer.pageLayout().pageSize().sizePoints();
    settings.set(Width, paper.width());
    settings.set(Height, paper.height());
    if (printer.printerName().isEmpty()) return;  // there was none to choose
    settings.set(Name, printer.printerName());
    settings.set(Duplex, printer.duplex());
    settings.set(Color, printer.colorMode());
}

QPageSize PrintSetup::paper() {
    const Settings settings(SettingsKey::Reporter);
    const QSize points(settings.number(Width), settings.number(Height));
    return points.isEmpty() ? usualPaper() : QPageSize(points);
}

std::unique_ptr<QPrinter> PrintSetup::newPrinter() {
    const Settings settings(SettingsKey::Reporter);
    auto printer = std::make_unique<QPrinter>(QPrinter::HighResolution);
    if (const QString name = settings.text(Name); !name.isEmpty()) {
        printer->setPrinterName(name);
        printer->setDuplex(QPrinter::DuplexMode(settings.number(Duplex)));
        printer->setColorMode(settings.number(Color) ? QPrinter::Color : QPrinter::GrayScale);
    }
    printer->setPageSize(paper());
    return printer;
}

void PrintSetup::requireChosen(const QPrinter &printer) {
    const QString name = Settings(SettingsKey::Reporter).text(Name);
    if (!name.isEmpty() && name != printer.printerName())
        throw Error(PrinterError, text(Text::PrinterGone).arg(name));
}

}  // namespace runner
