#pragma once

#include "pages.h"
#include "platform/system/progress.h"

#include <QPageSize>

class QPrinter;

/// The paper that reports are made for unless a printer was set up: that of the user's country.
QPageSize usualPaper();

/// Prints the pages `first` to `last` (0: to the end), as many copies as the printer is set to; on other
/// paper than they were made for they are made to fit. An Error where there is no such printer or it
/// refuses the job, where the disk is full, or after a wish to cancel; then no page comes out.
void printPages(const Pages &pages, const QPrinter &printer, int first = 1, int last = 0,
                const Progress &progress = {});
