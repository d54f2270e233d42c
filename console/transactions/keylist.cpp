#include "keylist.h"

#include <QKeyEvent>
#include <QListView>
#include <QProxyStyle>

namespace console {

namespace {
/// Drops a list of a few lines down. The kind that covers the control would measure every entry.
class ShortListStyle : public QProxyStyle {
public:
    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                  QStyleHintReturn *data) const override {
        return hint == SH_ComboBox_Popup ? 0 : QProxyStyle::styleHint(hint, option, widget, data);
    }
};
}  // namespace

KeyList::KeyList(const QString &name, const Database &db, TWUtility::Offer offer)
    : m_utility(db), m_offer(offer) {
    setObjectName(name);
    auto *style = new ShortListStyle;
    style->setParent(this);
    setStyle(style);
    auto *entries = new QListView;
    entries->setUniformItemSizes(true);
    setView(entries);
    entries->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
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
    if (!isModifier) fill();
    DropDown::keyPressEvent(event);
}

void KeyList::wheelEvent(QWheelEvent *event) {
    if (hasFocus()) fill();
    DropDown::wheelEvent(event);
}

}  // namespace console
