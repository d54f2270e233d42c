#include "controls.h"

#include "texts/shared/entries.h"

#include <QApplication>
#include <QKeyEvent>
#include <QListView>
#include <QProxyStyle>
#include <QScopedValueRollback>
#include <QToolTip>

namespace {
/// Drops a list of a few lines down. The kind that covers the control has no scroll bar and measures every
/// entry.
class ShortListStyle : public QProxyStyle {
public:
    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                  QStyleHintReturn *data) const override {
        return hint == SH_ComboBox_Popup ? 0 : QProxyStyle::styleHint(hint, option, widget, data);
    }
};
}  // namespace

DropDown::DropDown(QWidget *parent) : QComboBox(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(12);
    setMaxVisibleItems(20);
    setInsertPolicy(NoInsert);
    connect(this, &QComboBox::activated, this, [this](int index) {
        if (std::exchange(m_before, index) != index) emit edited();
    });
}

void DropDown::setTyping(TextField *text) {
    setEditable(true);
    setLineEdit(text);
    setCompleter(nullptr);
    connect(text, &QLineEdit::textEdited, this, &DropDown::edited);
}

bool DropDown::select(const Value &data) {
    const auto isIt = [&](const QVariant &entry) {
        if (entry.typeId() == QMetaType::QString) return Value(entry) == data;
        bool isNumber = false;
        return data.toString().toDouble(&isNumber) == entry.toDouble() && isNumber;
    };
    for (int i = 0; i < count(); ++i) {
        if (!(itemData(i).isValid() ? isIt(itemData(i)) : itemText(i) == data.toString())) continue;
        setCurrentIndex(i);
        return true;
    }
    setCurrentIndex(-1);
    return false;
}

void DropDown::showPopup() {
    fill();
    m_before = currentIndex();
    m_typed.clear();
    view()->installEventFilter(this);
    if (count() > maxVisibleItems() && !std::exchange(m_scrollsWithBar, true)) scrollWithBar();
    QComboBox::showPopup();
}

void DropDown::scrollWithBar() {
    auto *style = new ShortListStyle;
    style->setParent(this);
    setStyle(style);
    if (auto *entries = qobject_cast<QListView *>(view())) entries->setUniformItemSizes(true);
    view()->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
}

bool DropDown::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() == QEvent::KeyPress && seek(*static_cast<QKeyEvent *>(event))) return true;
    return QComboBox::eventFilter(watched, event);
}

void DropDown::keyPressEvent(QKeyEvent *event) {
    if (!isEditable() && event->modifiers().testFlag(Qt::ControlModifier)) return event->ignore();
    const bool isModifier = event->key() >= Qt::Key_Shift && event->key() <= Qt::Key_Alt;
    if (!isModifier) fill();
    if (currentIndex() != m_before) m_typed.clear();  // the program has chosen meanwhile
    m_before = currentIndex();
    if (!seek(*event)) QComboBox::keyPressEvent(event);
}

/// Whether the key belongs to a search. Qt's own forgets the keys within half a second, and takes "1111" for
/// the fourth entry with a 1.
bool DropDown::seek(const QKeyEvent &key) {
    constexpr int patience = 2000;  // milliseconds
    const QString typed = key.text();
    const bool isCommand = key.modifiers() & (Qt::ControlModifier | Qt::AltModifier);
    if (key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown) m_typed.clear();  // among them the arrows
    const bool isOver = m_lastKey.hasExpired(patience) && findText(m_typed, Qt::MatchStartsWith) >= 0;
    if (key.key() == Qt::Key_Backspace && !isOver) {
        m_typed.chop(1);
        m_lastKey.start();  // who has read the tip first goes on from there
    }
    if (isEditable() || isCommand || typed.isEmpty() || !typed.front().isPrint()) return false;

    const bool isNew = m_typed.isEmpty() || m_lastKey.hasExpired(patience);
    const bool opensList = typed == " " && (isNew || findText(m_typed + typed, Qt::MatchStartsWith) < 0);
    if (opensList) return false;
    if (isNew) {
        m_beforeTyping = currentIndex();
        m_typed.clear();
    }
    m_typed += typed;
    m_lastKey.start();

    const bool isOpen = view()->isVisible();
    const int here = isOpen ? view()->currentIndex().row() : currentIndex();
    int found = entryAsTyped(here);
    if (found < 0) {
        found = m_beforeTyping;
        QApplication::beep();
        // Beside its area: there Qt shows it again, even while the same tip is being hidden.
        QToolTip::showText(mapToGlobal(QPoint(width(), 0)), text(shared::Text::NotInList).arg(m_typed), this,
                           rect());
    } else {
        QToolTip::hideText();
    }

    if (isOpen) {
        view()->setCurrentIndex(model()->index(found, modelColumn()));
    } else if (found != here) {
        const QScopedValueRollback withinWord(m_isWithinWord, here != m_beforeTyping);
        setCurrentIndex(found);
        emit activated(currentIndex());
    }
    return true;
}

/// A letter steps to the next entry that begins with it, and so does the same letter again, or a second one
/// after a letter that has chosen an entry. Nothing else begins anew: a name or an ID that isn't there would
/// choose another. -1: no entry begins as typed.
int DropDown::entryAsTyped(int here) const {
    const int first = findText(m_typed, Qt::MatchStartsWith);
    const QString letter = m_typed.right(1);
    const bool isRepeated = m_typed.count(letter, Qt::CaseInsensitive) == m_typed.size();
    const bool isSecond = m_typed.size() == 2 && m_typed.front().isLetter() &&
                          findText(m_typed.left(1), Qt::MatchStartsWith) >= 0;
    const bool steps = letter.front().isLetter() && (isRepeated || isSecond);
    if (!steps || (first >= 0 && m_typed.size() > 1)) return first;
    for (int step = 1; step <= count(); ++step) {
        const int next = (here + step) % count();
        if (itemText(next).startsWith(letter, Qt::CaseInsensitive)) return next;
    }
    return -1;
}

void DropDown::focusInEvent(QFocusEvent *event) {
    m_typed.clear();
    QComboBox::focusInEvent(event);
}
