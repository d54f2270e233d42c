/*
 * Puts a TerminalScreen in a window with menus and ties it to the port: typed text goes to
 * Port::Output, received text comes back to the screen. The port decides when the window opens,
 * and closing it by menu or frame is reported to the port. Font size, colours and window size are
 * read from the settings at the start and written back on destruction. The menus must exist before
 * these are applied, since the setters also tick the matching entry.
 */
#include "terminalwindow.h"

#include "domain/settingskeys.h"
#include "platform/forms/messages.h"
#include "platform/system/error.h"
#include "platform/system/files.h"
#include "texts/commserver/windows.h"

#include <QCloseEvent>
#include <QFileDialog>
#include <QMenuBar>

namespace commserver {

namespace {
constexpr int TwipsPerPixel = 15;  // the settings keep sizes in twips

// The menu lists them in this order, and setFontSize() takes the index.
const double fontSizes[] = {14, 12, 11, 10, 9};

/// Colours as the settings keep them, red in the lowest byte.
const struct {
    TextEntry name;
    int value;
} colors[] = {{Text::Black, 0x000000},  {Text::Red, 0x0000FF},  {Text::Green, 0x00FF00},
              {Text::Yellow, 0x00FFFF}, {Text::Blue, 0xFF0000}, {Text::Magenta, 0xFF00FF},
              {Text::Cyan, 0xFFFF00},   {Text::White, 0xFFFFFF}};

int indexOfColor(int value) {
    for (int i = 0; i < int(std::size(colors)); ++i)
        if (colors[i].value == value) return i;
    return 1;
}

// Takes the bytes from the lowest up: 0x00FFFF gives red 255, green 255 and blue 0, which is
// yellow.
QColor toColor(int value) {
    return {value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF};
}
}  // namespace

TerminalWindow::TerminalWindow(Port &port)
    : m_port(port), m_settings(SettingsKey::Terminal), m_screen(new TerminalScreen) {
    setCentralWidget(m_screen);
    setObjectName("frmTerminal");
    setWindowTitle(text(Text::TerminalTitle));
    createMenus();

    // A missing or unreadable size becomes 0, which matches no entry, so index 2, 11 points, is
    // used.
    const auto size =
        std::find(std::begin(fontSizes), std::end(fontSizes), m_settings.text("FontSize").toDouble());
    setFontSize(size == std::end(fontSizes) ? 2 : int(size - fontSizes));
    setBackColor(m_settings.number("BackColor", m_backColor));
    setForeColor(m_settings.number("ForeColor", m_foreColor));
    adjustSize();
    // Without a setting the default is the size from adjustSize(), multiplied and divided by 15
    // and so unchanged. It has to follow the font, on which that size depends.
    resize(m_settings.number("Width", width() * TwipsPerPixel) / TwipsPerPixel,
           m_settings.number("Height", height() * TwipsPerPixel) / TwipsPerPixel);

    connect(m_screen, &TerminalScreen::typed, &port, &Port::Output);
    connect(&port, &Port::terminalOpened, this, &TerminalWindow::open);
    connect(&port, &Port::terminalReceived, m_screen, &TerminalScreen::write);
    connect(&port, &Port::terminalClosed, this, &TerminalWindow::hide);
    const auto tellFailure = [this](const QString &reason) {
        if (isVisible()) showMessage(this, reason, QMessageBox::Critical, "Error");
    };
    // Queued, because the message box runs an event loop of its own and would otherwise hold up
    // the port in the middle of its work.
    connect(&port, &Port::captureFailed, this, tellFailure, Qt::QueuedConnection);
    connect(&port, &Port::captureChanged, this, [this](const QString &name) {
        // An empty name means that no capture file is open. Just one of the two menu entries is
        // enabled at a time.
        m_openCapture->setEnabled(name.isEmpty());
        m_closeCapture->setEnabled(!name.isEmpty());
        setWindowTitle(name.isEmpty() ? text(Text::TerminalTitle) : text(Text::TerminalTitle) + " - " + name);
    });
}

// Saves in twips, so a width of 640 pixels is kept as 9600. An Error must not leave a destructor,
// or the program would be terminated; the settings after the one that failed stay as they were.
TerminalWindow::~TerminalWindow() {
    try {
        m_settings.set("FontSize", QString::number(m_screen->font().pointSizeF()));
        m_settings.set("ForeColor", m_foreColor);
        m_settings.set("BackColor", m_backColor);
        m_settings.set("Width", width() * TwipsPerPixel);
        m_settings.set("Height", height() * TwipsPerPixel);
    } catch (const Error &) {  // only the change of look is lost
    }
}

void TerminalWindow::createMenus() {
    QStringList sizes, colorNames;
    for (const double size : fontSizes) sizes += QString::number(size, 'f', 2);
    // Same order as the table, so the index of a menu entry is also the index into colors.
    for (const auto &color : colors) colorNames += text(color.name);

    QMenu *file = menuBar()->addMenu(text(Text::File));
    m_openCapture = file->addAction(text(Text::OpenCaptureFile), this, &TerminalWindow::chooseCaptureFile);
    m_closeCapture =
        file->addAction(text(Text::CloseCaptureFile), this, [this] { m_port.CloseCaptureLog(); });
    m_closeCapture->setEnabled(false);
    file->addSeparator();
    file->addAction(text(Text::Exit), this, &TerminalWindow::closeTerminal);

    m_sizes =
        addChoices(menuBar()->addMenu(text(Text::Font)), sizes, [this](int index) { setFontSize(index); });
    QMenu *color = menuBar()->addMenu(text(Text::Colors));
    m_backColors = addChoices(color->addMenu(text(Text::Background)), colorNames,
                              [this](int index) { setBackColor(colors[index].value); });
    m_foreColors = addChoices(color->addMenu(text(Text::Font)), colorNames,
                              [this](int index) { setForeColor(colors[index].value); });
    menuBar()->addAction(text(Text::Clear), m_screen, &TerminalScreen::clear);
    menuBar()->addAction(text(Text::Exit), this, &TerminalWindow::closeTerminal);
}

// Makes a menu of which one entry is ticked at a time, as the group is exclusive. Choosing reacts
// to a click, not to setChecked(), so the setters can tick an entry without being called again.
QActionGroup *TerminalWindow::addChoices(QMenu *menu, const QStringList &names,
                                         const std::function<void(int)> &choose) {
    auto *group = new QActionGroup(this);
    for (int i = 0; i < names.size(); ++i) {
        QAction *action = menu->addAction(names[i], this, [=] { choose(i); });
        action->setCheckable(true);
        group->addAction(action);
    }
    return group;
}

void TerminalWindow::open(const QByteArray &held) {
    m_screen->clear();
    // The held text is cut to its last 65536 bytes, so a long backlog does not delay the opening.
    m_screen->write(toAnsi(text(Text::TerminalTitle)) + "\r\n" + held.right(1 << 16) +
                    "\r\n");  // what a screen can show
    show();
    raise();
    activateWindow();
    m_screen->setFocus();
}

void TerminalWindow::closeEvent(QCloseEvent *event) {
    // Qt must not close the window by itself: the port has to hear of it, and the window is used
    // again for the next terminal session.
    event->ignore();
    closeTerminal();
}

/// The status window comes next, which takes no focus. Some window managers give the keyboard to nobody if
/// the terminal still has it by then.
void TerminalWindow::closeTerminal() {
    hide();
    m_port.CloseTerminalWindow();
}

void TerminalWindow::chooseCaptureFile() {
    QFileDialog dialog(this, {}, {}, "Capture Files (*.CAP)");
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix("txt");
    // Leaving the dialog without a choice changes nothing about the capture.
    if (!dialog.exec()) return;
    try {
        m_port.OpenCaptureLog(dialog.selectedFiles().constFirst());
    } catch (const Error &error) {  // already logged
        showMessage(this, error.text(), QMessageBox::Critical, "Error");
    }
}

void TerminalWindow::setFontSize(int index) {
    // The index must be one of fontSizes; it picks both the menu entry and the size.
    m_sizes->actions()[index]->setChecked(true);
    m_screen->setFontSize(fontSizes[index]);
}

void TerminalWindow::setBackColor(int color) {
    m_backColor = color;
    m_backColors->actions()[indexOfColor(color)]->setChecked(true);
    // The screen takes both colours together, so the other one is passed along as it stands.
    // During construction that is still the default text colour, until setForeColor() follows.
    m_screen->setColors(toColor(m_foreColor), toColor(m_backColor));
}

void TerminalWindow::setForeColor(int color) {
    m_foreColor = color;
    m_foreColors->actions()[indexOfColor(color)]->setChecked(true);
    m_screen->setColors(toColor(m_foreColor), toColor(m_backColor));
}

}  // namespace commserver
