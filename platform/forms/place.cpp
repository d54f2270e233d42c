#include "place.h"

#include "form.h"

#include <QApplication>
#include <QScreen>
#include <QWindow>

namespace {
constexpr QSize FrameSize(10, 40);  // what the window system may add around a window

/// Of the screen on which most of a window stands.
QRect roomAround(QPoint place, QSize size) {
    const QScreen *screen = QGuiApplication::screenAt(place + QPoint(size.width(), size.height()) / 2);
    return (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry();
}

/// The nearest place at which a window of that size is wholly to be seen.
QPoint onScreen(QPoint place, QSize size) {
    const QRect room = roomAround(place, size);
    return {std::max(room.left(), std::min(place.x(), room.right() - size.width())),
            std::max(room.top(), std::min(place.y(), room.bottom() - size.height()))};
}

const QWidget *shownSplash() {
    for (const QWidget *window : QApplication::topLevelWidgets())
        if (window->windowType() == Qt::SplashScreen && window->isVisible()) return window;
    return nullptr;
}

class Place : public QObject {
public:
    Place(QWidget *window, const Settings &settings, const QString &name, bool withSize)
        : QObject(window), m_window(window), m_settings(settings), m_name(name), m_withSize(withSize) {
        window->installEventFilter(this);
    }

    bool eventFilter(QObject *, QEvent *event) override {
        if (event->spontaneous() || m_window->isMinimized() || m_window->isMaximized()) return false;
        if (event->type() == QEvent::Show) m_sizeWhenShown = m_window->size();
        if (event->type() == QEvent::Hide)
            ignoreErrors([this] { save(); });  // a place is not worth a message
        return false;
    }

private:
    void save() {
        m_settings.set(m_name + "Left", m_window->x() * TwipsPerPixel);
        m_settings.set(m_name + "Top", m_window->y() * TwipsPerPixel);
        if (!m_withSize || m_window->size() == m_sizeWhenShown) return;
        m_settings.set(m_name + "Width", m_window->width() * TwipsPerPixel);
        m_settings.set(m_name + "Height", m_window->height() * TwipsPerPixel);
    }

    QWidget *m_window;
    Settings m_settings;
    QString m_name;
    bool m_withSize;
    QSize m_sizeWhenShown;  // not the operator's choice: it may have given way to a small screen
};
}  // namespace

QSize roomBelow(const QWidget *window) {
    const QRect screen = window->screen()->availableGeometry();
    const int below = screen.bottom() - window->y() - window->height() - FrameSize.height();
    return QSize(screen.width(), below > screen.height() / 2 ? below : screen.height()) - FrameSize;
}

void keepBelow(QWidget *window, const QWidget *bar) {
    const QRect frame = bar->frameGeometry();
    if (!bar->isVisible() || window->windowState() || window->y() <= frame.top()) return;
    if (!frame.intersects({window->pos(), window->size()})) return;
    if (frame.bottom() > bar->screen()->availableGeometry().center().y()) return;  // there is no room
    window->resize(window->size().boundedTo(roomBelow(bar)));
    window->move(window->x(), frame.bottom() + 1);
}

void placeWell(QWidget *window) {
    const Qt::WindowType type = window->windowType();
    if ((type != Qt::Window && type != Qt::Dialog && type != Qt::Tool) || window->windowState()) return;
    const QRect screen = window->screen()->availableGeometry();
    const QSize size = window->size().boundedTo(screen.size() - FrameSize);
    if (size != window->size()) {
        const QPoint place = window->pos();
        window->setMinimumSize(window->minimumSizeHint());  // also where the size is fixed
        window->resize(size);
        // resize() takes the place for that of the window without its frame.
        if (window->testAttribute(Qt::WA_Moved)) window->windowHandle()->setFramePosition(place);
    }
    if (!qobject_cast<QDialog *>(window) || window->testAttribute(Qt::WA_Moved)) return;

    const QWidget *owner = window->parentWidget() ? window->parentWidget()->window() : nullptr;
    const QWidget *splash = shownSplash();
    QRect place({}, size);
    place.moveCenter(screen.center());
    if (splash && !owner)
        place.moveTop(splash->geometry().bottom() + 12);
    else if (!owner || owner->height() > screen.height() / 5)
        return;  // it will stand over the middle of its owner
    window->move(onScreen(place.topLeft(), size + FrameSize));
}

void rememberPlace(QWidget *window, const Settings &settings, const QString &name, QPoint place, QSize size) {
    const auto pixels = [&](const char *part, int fallback) {
        return settings.number(name + part, fallback) / TwipsPerPixel;
    };
    const QPoint last(pixels("Left", place.x()), pixels("Top", place.y()));
    if (size.isValid()) {  // On a smaller screen, it gives way before its place does.
        const QSize kept(pixels("Width", size.width()), pixels("Height", size.height()));
        const QPoint corner = roomAround(last, kept).bottomRight() - last;
        const QSize room = QSize(corner.x(), corner.y()) - FrameSize;
        window->resize(kept.boundedTo(room.expandedTo(size / TwipsPerPixel)));
    }
    const QSize shown = window->testAttribute(Qt::WA_Resized) ? window->size() : window->sizeHint();
    window->move(onScreen(last, shown + FrameSize));
    new Place(window, settings, name, size.isValid());
}
