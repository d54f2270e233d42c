#pragma once

#include "platform/database/database.h"
#include "platform/system/texts.h"

#include <optional>

struct SystemSettings;

namespace console {

/// Which cards a list holds.
struct CardFilter {
    std::optional<QString> account;  // none: those of all accounts; empty: the maintenance cards
    QString type = "A";              // S, D or V; A: all

    bool isSpecific() const { return account && type != "A"; }  // as a new card needs it
};
Recordset openCards(const Database &db, const CardFilter &filter, const QString &order = "CardNumber");

/// What is wrong with the number of a new card; no text where it will do.
TextEntry faultOfCardNumber(const Database &db, const QString &number, const SystemSettings &settings);
QString paddedCardNumber(const QString &entry);
bool isFuelEconomyValue(const QString &entry);  // empty, or a number that `EstMPG` and `MPGRange` can hold

/// Fills the card that is being added with its account, its type and that type's defaults.
void cardTabLoadCardDefault(const Database &db, Recordset &card, const CardFilter &filter,
                            const SystemSettings &settings);
/// What the site controllers hold of a card, as its open edit has it.
std::vector<Value> controllerData(const Recordset &card);

/// Counts, before it is stored, a new card among those of its account, which has to be there.
void countNewCard(Database db, const QString &account);
void applyFuelEconomyToAll(Database db, const Value &estimate, const Value &range);  // but the driver cards

/// Those with these numbers among the cards of a filter, or else all of them.
struct CardChoice {
    CardFilter among;
    std::optional<QStringList> numbers = {};
};
/// Both flag the cards for the next card update. Callers put a transaction around them.
void reassignCards(Database db, const CardChoice &cards, const QString &account);  // empty: to none
void changeCardType(Database db, const CardChoice &cards, const QString &type);

}  // namespace console
