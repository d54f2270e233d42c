#pragma once

#include <QDateTime>
#include <QStringList>

/// The choices for one report, as they are remembered and sent to the runner: ";C;V;0*;9*;previous month".
/// The first field is "C" for the main database or "A" for its archive, and missing in old strings; then
/// comes "P" to print or "V" to view. An empty criterion keeps its place.
struct ReportParameters {
    bool archive = false;
    bool print = false;
    QStringList criteria = {};
    bool isValid = true;  // it said whether to print or to view

    static ReportParameters from(const QString &text);
    QString text() const;
};

/// What the next dialog of the report starts from. Printing that was forced is no choice: there the earlier
/// one stays.
QString parametersToRemember(const QString &chosen, const QString &earlier, bool printingWasForced);

/// Dates travel with the month first, whatever the machine's own form is.
QString parameterDate(QDate date);  // "6/1/2024"
QString parameterTime(QTime time);  // "11:59:59 PM"

/// The first and the last second that a criterion stands for: without a time, its whole day. Not valid
/// where it is no date. They are wall-clock values, held as UTC because that has no hour that is skipped.
QDateTime firstSecondOf(const QString &criterion);
QDateTime lastSecondOf(const QString &criterion);
