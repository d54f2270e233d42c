// What all windows of a program get by its linking this library, also those that are no Form.

#include "operation.h"
#include "place.h"
#include "platform/database/lockwait.h"
#include "waits.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>

namespace {
bool holdsValue(const QObject *object) {
    return qobject_cast<const QLineEdit *>(object) || qobject_cast<const QComboBox *>(object) ||
           qobject_cast<const QAbstractSpinBox *>(object) || qobject_cast<const QPlainTextEdit *>(object) ||
           qobject_cast<const QAbstractItemView *>(object);
}

/// A value that can't be changed is still there to be read, and so is its caption.
void keepReadable(QWidget *control, float strength) {
    QPalette palette = control->palette();
    QColor text = palette.color(QPalette::Active, QPalette::Text);
    text.setAlphaF(0.6f);
    palette.setColor(QPalette::PlaceholderText, text);  // some dark themes leave it black
    text.setAlphaF(strength);
    for (const auto role : {QPalette::Text, QPalette::ButtonText, QPalette::WindowText})
        palette.setColor(QPalette::Disabled, role, text);
    if (control->property("readOnly").toBool())  // while it is disabled, it looks like the others
        for (const auto group : {QPalette::Active, QPalette::Inactive})
            palette.setColor(group, QPalette::Base, palette.color(group, QPalette::Window));
    control->setPalette(palette);
}

/// Alt together with Ctrl is how some keyboards write their third characters.
bool isMenuKey(const QKeyEvent &key) {
    const auto modifiers = key.modifiers() & (Qt::AltModifier | Qt::ControlModifier);
    return modifiers == Qt::AltModifier && !key.text().isEmpty() && key.text().front().isPrint();
}

/// Esc on a list that has dropped down is for that list alone, not for the window's Cancel as well.
bool closesPopup(QKeyEvent &key) {
    QWidget *popup = QApplication::activePopupWidget();
    if (key.key() != Qt::Key_Escape || !popup || !qobject_cast<QComboBox *>(popup->parent())) return false;
    static_cast<QComboBox *>(popup->parent())->hidePopup();
    key.accept();
    return true;
}

/// Qt lets the button look pressed for 0.1 s before it acts, and the next keys would overtake it.
bool press(QAbstractButton &button) {
    if (button.isCheckable()) button.setFocus();
    button.click();
    return true;
}

/// The button that a letter without Alt presses in a message box.
QAbstractButton *answerOf(const QWidget &box, const QKeyEvent &key) {
    const auto *question = qobject_cast<const QMessageBox *>(&box);
    if (!question || key.modifiers() & (Qt::AltModifier | Qt::ControlModifier | Qt::MetaModifier))
        return nullptr;
    for (QAbstractButton *button : question->buttons())
        if (button->shortcut() == QKeySequence(Qt::ALT | Qt::Key(key.key()))) return button;
    return nullptr;
}

/// Switches something on and off, or leads on to the next question.
bool isForOneClick(const QWidget *widget) {
    const auto *button = qobject_cast<const QPushButton *>(widget);
    return widget->property("takesOneClick").toBool() || (button && button->isDefault());
}

/// Not beside an open list or menu, which gets that press, too.
bool isWithin(const QWidget &widget, const QEvent &press) {
    return widget.rect().contains(static_cast<const QMouseEvent &>(press).position().toPoint());
}

/// A click in a list that moves by a few pixels is still for the row that was pressed. Qt would take in its
/// neighbour, or scroll.
class RowClick {
public:
    void begin(const QMouseEvent &press) {
        m_place = press.globalPosition();
        m_drags = false;
    }

    /// True if a move or the release has been dealt with here.
    bool holds(QWidget &widget, const QMouseEvent &event) {
        const QPointF way = event.globalPosition() - m_place, place = event.position() - way;
        const bool isPressed = event.buttons() || event.button();
        if (!isPressed || !showsRows(widget) || !widget.rect().contains(place.toPoint())) return false;
        if (way.manhattanLength() >= QApplication::startDragDistance()) {
            m_drags = true;
            return false;
        }
        if (event.type() == QEvent::MouseMove && !m_drags) return true;
        QMouseEvent still(event.type(), place, m_place, event.button(), event.buttons(), event.modifiers(),
                          event.pointingDevice());
        QCoreApplication::sendEvent(&widget, &still);  // after a drag, it brings the choice back
        return true;
    }

private:
    static bool showsRows(const QWidget &widget) {
        const auto *list = qobject_cast<const QAbstractItemView *>(widget.parent());
        return list && list->viewport() == &widget && !qobject_cast<const QHeaderView *>(list);
    }

    QPointF m_place;
    bool m_drags = false;
};

class Manners : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject *watched, QEvent *event) override {
        if (!watched->isWidgetType()) return false;
        auto *widget = static_cast<QWidget *>(watched);
        switch (event->type()) {
            case QEvent::PaletteChange:  // the desktop may turn dark
                if (!widget->testAttribute(Qt::WA_WState_Polished)) return false;  // it isn't complete yet
                [[fallthrough]];
            case QEvent::Polish:
                if (holdsValue(widget) && !holdsValue(widget->parent())) keepReadable(widget, 0.72f);
                if (qobject_cast<QLabel *>(widget) || qobject_cast<QCheckBox *>(widget))
                    keepReadable(widget, 0.45f);
                return false;
            case QEvent::Show:
                if (widget->isWindow() && !event->spontaneous()) placeWell(widget);
                return false;
            case QEvent::DeferredDelete:
                if (!widget->isWindow() || isIdle()) return false;
                deleteWhenIdle(widget);
                return true;
            case QEvent::ShortcutOverride:
                return closesPopup(*static_cast<QKeyEvent *>(event));
            case QEvent::Shortcut: {
                auto *button = qobject_cast<QAbstractButton *>(widget);
                return button && !static_cast<QShortcutEvent *>(event)->isAmbiguous() && press(*button);
            }
            case QEvent::MouseButtonPress:
                m_pressed.reset();
                if (isWithin(*widget, *event)) m_pressed = widget->window();
                m_rowClick.begin(*static_cast<QMouseEvent *>(event));
                return false;
            case QEvent::MouseMove:
            case QEvent::MouseButtonRelease:
                return event->spontaneous() && m_rowClick.holds(*widget, *static_cast<QMouseEvent *>(event));
            case QEvent::MouseButtonDblClick:  // its second half may hit what has come up meanwhile
                m_rowClick.begin(*static_cast<QMouseEvent *>(event));
                return event->spontaneous() && m_pressed &&
                       (widget->window() != *m_pressed || isForOneClick(widget));
            case QEvent::KeyPress:
                if (QAbstractButton *answer = answerOf(*widget, *static_cast<QKeyEvent *>(event)))
                    return press(*answer);
                if (!isMenuKey(*static_cast<QKeyEvent *>(event)) || !holdsValue(widget)) return false;
                event->ignore();  // types nothing, and goes on to the window
                return true;
            default:
                return false;
        }
    }

private:
    std::optional<QPointer<QWidget>> m_pressed;  // none: the press has only closed a list or menu beside it
    RowClick m_rowClick;
};

void installManners() {
    QCoreApplication::instance()->installEventFilter(new Manners(QCoreApplication::instance()));
    showLockWaits([] {
        return qobject_cast<QGuiApplication *>(QCoreApplication::instance()) ? std::make_shared<BusyPointer>()
                                                                             : nullptr;
    });
}
}  // namespace

Q_COREAPP_STARTUP_FUNCTION(installManners)
