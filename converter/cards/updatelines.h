#pragma once

#include "domain/systemsettings.h"
#include "platform/system/progress.h"

namespace converter {

/// What a controller knows of a card beyond the plain fields. A field that its layout lacks is sent empty.
enum class CardLayout { Plain, Prompts, ChipKeys };
std::optional<CardLayout> cardLayoutOf(const QString &systemCode);

/// A line of the card update files, with the fields of all layouts.
struct UpdateLine {
    qint64 row;  // of AccountCard, Card or CardDeleted
    QString acctNum;
    QByteArray text;  // empty for a deleted account that has no number on the controllers
};

/// What the controllers have to be told.
struct CardUpdate {
    std::vector<UpdateLine> accounts, cards, deletedCards;
    QStringList warnings;  // for the log

    bool isEmpty() const { return accounts.empty() && cards.empty() && deletedCards.empty(); }
    QByteArray content(CardLayout layout) const;
};

/// A failure that has its own words in the log.
struct UpdateError : Error {
    UpdateError(const Error &error, const QString &logLine) : Error(error), logLine(logLine) {}
    QString logLine;
};

/// The flagged accounts and cards, and the deleted cards; for a resend every account and card, as additions.
CardUpdate readCardUpdate(const Database &db, const SystemSettings &settings, bool resend,
                          const Progress &progress);

/// The condition for the flagged rows of Card or AccountCard.
QString isFlagged(const SystemSettings &settings);

}  // namespace converter
