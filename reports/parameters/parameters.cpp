/*
 * Reads and writes the parameter string: the source A or C, the output P or V, then the criteria.
 * Dates and times in it are written with the C locale, so they don't depend on the system's
 * settings.
 */
#include "parameters.h"

#include "platform/database/value.h"

#include <QLocale>
#include <QTimeZone>

ReportParameters ReportParameters::from(const QString &text) {
    // Skips one leading semicolon. Splitting gives at least one field even for an empty text, so
    // first() below has something to read.
    QStringList fields = text.mid(text.startsWith(';')).split(';');
    const auto take = [&] { return fields.isEmpty() ? QString() : fields.takeFirst(); };
    const auto isOutput = [](const QString &field) { return field == "P" || field == "V"; };

    // A string may lack the source: "V;0*;9*" is read as "C;V;0*;9*".
    const QString source = isOutput(fields.first()) ? "C" : take();
    const QString output = take();
    return {
        .archive = source == "A", .print = output == "P", .criteria = fields, .isValid = isOutput(output)};
}

QString ReportParameters::text() const {
    return (QStringList{"", archive ? "A" : "C", print ? "P" : "V"} + criteria).join(';');
}

QString parametersToRemember(const QString &chosen, const QString &earlier, bool printingWasForced) {
    ReportParameters remembered = ReportParameters::from(chosen);
    // Forced printing wasn't the operator's choice, so the earlier one is kept.
    if (printingWasForced) remembered.print = ReportParameters::from(earlier).print;
    return remembered.text();
}

QString parameterDate(QDate date) {
    return QLocale::c().toString(date, "M/d/yyyy");
}

QString parameterTime(QTime time) {
    return QLocale::c().toString(time, "h:mm:ss AP");
}

static QDateTime momentOf(const QString &criterion, QTime withoutTime) {
    const Moment moment = Moment::fromText(criterion).value_or(Moment());
    if (!moment.date.isValid()) return {};
    // A colon tells that the criterion has a time of its own. UTC has no clock changes, so no time
    // of day is skipped or repeated.
    return QDateTime(moment.date, criterion.contains(':') ? Value(moment).toTime() : withoutTime,
                     QTimeZone::utc());
}

QDateTime firstSecondOf(const QString &criterion) {
    return momentOf(criterion, QTime(0, 0));
}

QDateTime lastSecondOf(const QString &criterion) {
    return momentOf(criterion, QTime(23, 59, 59));
}
