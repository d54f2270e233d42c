/*
 * Keeps just the chosen entry until fill() loads the rest, then makes sure that the choice is
 * still selected.
 */
#include "keylist.h"

namespace console {

KeyList::KeyList(const QString &name, const Database &db, TWUtility::Offer offer)
    : m_utility(db), m_offer(offer) {
    setObjectName(name);
}

void KeyList::setKey(const QString &key, const QString &name) {
    clear();
    m_isFilled = false;
    TWUtility::AddItemToListBox(*this, m_offer, key, name);
    setCurrentIndex(0);
}

void KeyList::fill() {
    if (std::exchange(m_isFilled, true)) return;
    const QString chosen = key();
    m_utility.LoadMyListBox(*this, m_offer);
    if (key() == chosen && currentIndex() >= 0) return;
    // A choice missing from the loaded list is put back: at index 1 below an empty first entry,
    // otherwise at 0.
    const bool hasEmptyEntry = count() > 0 && itemText(0).isEmpty();
    if (!chosen.isEmpty() || !hasEmptyEntry) insertItem(hasEmptyEntry, chosen, chosen);
    setCurrentIndex(hasEmptyEntry && !chosen.isEmpty());
}

}  // namespace console
