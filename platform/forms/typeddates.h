#pragma once

#include <QDate>
#include <QTime>

/// What the operator means by a text in a field that writes its values in `format`, in the default locale.
/// The answer is not valid where the text means nothing, or could mean two things.

/// With any separators or none, with or without leading zeros, with two or four digits for the year.
QDate typedDate(const QString &text, const QString &format);

/// The same for a time. On a 12-hour clock, the hours 1 to 12 need at least the first letter of AM or PM.
QTime typedTime(const QString &text, const QString &format);

/// The letters of the format's numbers in their order: "Mdy" for "M/d/yyyy", "hm" for "HH:mm".
QString sectionsOf(const QString &format);
