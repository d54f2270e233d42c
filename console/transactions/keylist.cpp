#include "keylist.h"

#include <QApplication>
#include <QKeyEvent>

namespace console {

KeyList::KeyList(const QString &name, const Database &db, TWUtility::Offer offer)
    : m_utility(db), m_offer(offer) {
    setObjectName(name);
}

void KeyList::setKey(const QString &key, const QString &name) {
    clear();
    m_isFilled = false;
    m_typed.clear();
    TWUtility::AddItemToListBox(*this, m_offer, key, name);
    setCurrentIndex(0);
}

void KeyList::fill() {
    if (std::exchange(m_isFilled, true)) return;
    const QString chosen = key();
    m_utility.LoadMyListBox(*this, m_offer);
    if (key() == chosen && currentIndex() >= 0) return;
    const bool hasEmptyEntry = count() > 0 && itemText(0).isEmpty();
    if (!chosen.isEmpty() || !hasEmptyEntry) insertItem(hasEmptyEntry, chosen, chosen);
    setCurrentIndex(hasEmptyEntry && !chosen.isEmpty());
}

void KeyList::showPopup() {
    fill();
    DropDown::showPopup();
}

void KeyList::keyPressEvent(QKeyEvent *event) {
    const bool isModifier = event->key() >= Qt::Key_Shift && event->key() <= Qt::Key_Alt;
    if (isModifier) return DropDown::keyPressEvent(event);
    fill();
    const bool isCommand = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier);
    if (!isCommand && event->text().size() == 1 && event->text().front().isLetterOrNumber())
        return seek(event->text());
    m_typed.clear();
    DropDown::keyPressEvent(event);
}

/// Qt's own search forgets the keys within half a second, and takes "1111" for the fourth entry with a 1.
void KeyList::seek(const QString &typed) {
    constexpr int patience = 2000;  // milliseconds
    if (!m_lastKey.isValid() || m_lastKey.hasExpired(patience)) m_typed.clear();
    m_lastKey.start();
    m_typed += typed;
    const int index = findText(m_typed, Qt::MatchStartsWith);
    if (index < 0) return QApplication::beep();
    if (index == currentIndex()) return;
    setCurrentIndex(index);
    emit edited();
}

void KeyList::focusInEvent(QFocusEvent *event) {
    m_typed.clear();
    DropDown::focusInEvent(event);
}

void KeyList::wheelEvent(QWheelEvent *event) {
    if (hasFocus()) fill();
    DropDown::wheelEvent(event);
}

}  // namespace console
