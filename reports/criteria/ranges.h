#pragma once

#include "platform/database/database.h"
#include "platform/forms/layout.h"
#include "platform/system/texts.h"

namespace criteria {

/// What a From/To range runs over: accounts, cards, products or sites.
struct RangeKind {
    char letter;  // of the report's MenuItem
    const char *name;
    const char *query;  // of the keys and their names
    TextEntry fromLabel, toLabel, refusal;
    int longestKey;
    int greatestValue = 0;  // 0: any
    bool hasLetters = false;

    static const RangeKind *of(QChar letter);

    QString lastOfAll() const { return hasLetters ? "z*" : "9*"; }
    /// "key,  name" for each record, with the key as its data.
    std::vector<ListEntry> entries(const Database &db, const QString &cardFilter) const;

    bool takesKey(QChar typed, const QString &entry) const;
    QString objection(const QString &bound) const;  // empty where there is none
    QString filledUp(const QString &bound) const;   // with zeros, as all keys but accounts' have them: "04"
};

/// The key of a list entry, also of one as a report's heading has it, or what was typed. An account's key can
/// hold commas.
QString boundOf(const QString &entry, const std::vector<ListEntry> &entries);

/// Older versions remembered the upper bound "12*" filled up with "z", which no box would take.
QString asPattern(const QString &upperBound);

}  // namespace criteria
