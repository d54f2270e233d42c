#pragma once

#include <QString>

class QPrinter;

inline constexpr int PrinterError = 482;

struct PrintJob {
    QString title;
    QByteArray pdf;
    bool isWide = false;
};

/// Hands a job to CUPS, with all that the printer is set to. When this returns, the whole job is in the
/// queue; after an Error nothing of it is.
void submitPrintJob(const PrintJob &job, const QPrinter &printer);
