#pragma once

#include "fuellings.h"

#include <unordered_map>

namespace converter {

/// Keeps something for each card, apart for its uses by a person and by a vehicle.
template <class Kept>
class ByCard {
public:
    /// For the cards of one fuelling; nullptr without such a card.
    struct Pair {
        Kept *person, *vehicle;

        Kept *ofOdometer() const { return vehicle ? vehicle : person; }
    };

    explicit ByCard(const Database &db);

    Pair of(const Row &fuelling);

private:
    struct Card {
        bool isOnFile = false, isVehicles = false, isDrivers = false;
        QByteArray shortName = {};
        bool wasVehicles = false;  // a deleted card, as its fuellings so far tell
        Kept asPerson = {}, asVehicle = {};
    };

    Card *find(QUtf8StringView number);  // in any case of its letters
    static bool isVehicleFirst(const Card *first, const Card *second, const Row &fuelling);

    std::unordered_map<std::string, Card> m_cards;
};

template <class Kept>
ByCard<Kept>::ByCard(const Database &db) {
    for (const Row &row : db.read("SELECT CardNumber, CardType = 'V', CardType = 'D', ShortName FROM Card"))
        if (Card *card = find(row.text(0)))
            *card = {true, row[1].toBool(), row[2].toBool(), row[3].toString().toUtf8()};
}

template <class Kept>
ByCard<Kept>::Pair ByCard<Kept>::of(const Row &fuelling) {
    Card *first = find(fuelling.text(Fuellings::Card1)), *second = find(fuelling.text(Fuellings::Card2));
    if (isVehicleFirst(first, second, fuelling)) std::swap(first, second);
    if (second && !second->isOnFile) second->wasVehicles = true;
    return {first ? &first->asPerson : nullptr, second ? &second->asVehicle : nullptr};
}

template <class Kept>
ByCard<Kept>::Card *ByCard<Kept>::find(QUtf8StringView number) {
    if (number.isEmpty()) return nullptr;
    std::string key(number.data(), number.size());
    for (char &character : key) character = char(std::toupper(uchar(character)));
    return &m_cards[key];
}

/// The rule of isOdometerOfFirstCard(), where cards may have been deleted. Numbers are given out again,
/// so a driver's card counts only under the name that the fuelling has kept.
template <class Kept>
bool ByCard<Kept>::isVehicleFirst(const Card *first, const Card *second, const Row &fuelling) {
    if (!first || (second && second->isVehicles)) return false;
    if (!second) return first->isVehicles || first->wasVehicles;
    const auto drove = [&](const Card *card, Fuellings::Cell name) {
        return card->isDrivers && !fuelling.isNull(name) && fuelling.text(name) == card->shortName;
    };
    return first->isVehicles || (drove(second, Fuellings::Name2) && !drove(first, Fuellings::Name1));
}

}  // namespace converter
