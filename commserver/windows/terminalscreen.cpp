/*
 * Draws a terminal whose state libvterm keeps. What the other end sends goes through harmless()
 * into libvterm, and paintEvent() reads the cells back one by one. Keys go the other way: special
 * keys are encoded by libvterm, whose output callback emits typed(), while the rest are emitted
 * directly. The size of a cell, set with the font, decides how many rows fit and must be known
 * before rows are fitted or painted.
 */
#include "terminalscreen.h"

#include "platform/system/files.h"

#include <vterm.h>
#include <QFontDatabase>
#include <QKeyEvent>
#include <QPainter>

namespace commserver {

namespace {
constexpr int Margin = 4;

VTermKey keyOf(int key) {
    static const QHash<int, VTermKey> keys = {
        {Qt::Key_Return, VTERM_KEY_ENTER},  {Qt::Key_Enter, VTERM_KEY_ENTER},
        {Qt::Key_Tab, VTERM_KEY_TAB},       {Qt::Key_Escape, VTERM_KEY_ESCAPE},
        {Qt::Key_Up, VTERM_KEY_UP},         {Qt::Key_Down, VTERM_KEY_DOWN},
        {Qt::Key_Left, VTERM_KEY_LEFT},     {Qt::Key_Right, VTERM_KEY_RIGHT},
        {Qt::Key_Insert, VTERM_KEY_INS},    {Qt::Key_Delete, VTERM_KEY_DEL},
        {Qt::Key_Home, VTERM_KEY_HOME},     {Qt::Key_End, VTERM_KEY_END},
        {Qt::Key_PageUp, VTERM_KEY_PAGEUP}, {Qt::Key_PageDown, VTERM_KEY_PAGEDOWN},
    };
    // The function keys are numbered from 1, so F1 gives 1 and F12 gives 12.
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12) return VTermKey(VTERM_KEY_FUNCTION(key - Qt::Key_F1 + 1));
    return keys.value(key, VTERM_KEY_NONE);
}

/// libvterm writes outside its memory for characters without a width, and in insert mode. So the former are
/// replaced, and insert mode is switched off after every "h", the letter that switches a mode on.
QByteArray harmless(const QByteArray &text) {
    QString shown = fromAnsi(text);
    for (QChar &character : shown)
        if (character >= QChar(0x80) && character < QChar(0xA0)) character = '?';
    // Goes by the letter alone, so a sequence split between two calls of write() is covered too.
    // After an ordinary "h" the addition changes nothing on the screen.
    return shown.toUtf8().replace("h", "h\x1b[4l");
}

QString textOf(const VTermScreenCell &cell) {
    // A cell never written holds 0, and the right half of a wide character holds -1; both count as
    // blank. Of combined characters the first code point alone is shown.
    if (cell.chars[0] == 0 || cell.chars[0] == uint32_t(-1)) return QStringLiteral(" ");
    return QString::fromUcs4(reinterpret_cast<const char32_t *>(cell.chars), 1);
}
}  // namespace

// The screen belongs to the terminal and is freed with it, so m_terminal must be initialised
// before m_screen.
TerminalScreen::TerminalScreen(QWidget *parent)
    : QWidget(parent),
      m_terminal(vterm_new(25, Columns), vterm_free),
      m_screen(vterm_obtain_screen(m_terminal.get())) {
    vterm_set_utf8(m_terminal.get(), true);
    // Besides encoded keys, this carries libvterm's own replies to queries from the other end.
    vterm_output_set_callback(
        m_terminal.get(),
        [](const char *bytes, size_t count, void *user) {
            emit static_cast<TerminalScreen *>(user)->typed(QByteArray(bytes, qsizetype(count)));
        },
        this);
    // libvterm needs this reset before the screen is first used.
    clear();
    setFocusPolicy(Qt::StrongFocus);
    // Qt no longer clears the background, so paintEvent() has to fill the whole widget.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFontSize(11);
}

TerminalScreen::~TerminalScreen() = default;

void TerminalScreen::write(const QByteArray &text) {
    const QByteArray bytes = harmless(text);
    vterm_input_write(m_terminal.get(), bytes.constData(), size_t(bytes.size()));
    update();
}

void TerminalScreen::clear() {
    vterm_screen_reset(m_screen, true);
    update();
}

QString TerminalScreen::line(int row) const {
    QString text;
    VTermScreenCell cell;
    for (int column = 0; column < Columns; ++column)
        if (vterm_screen_get_cell(m_screen, {row, column}, &cell)) text += textOf(cell);
    while (text.endsWith(' ')) text.chop(1);
    return text;
}

void TerminalScreen::setFontSize(double points) {
    QFont font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    font.setPointSizeF(points);
    setFont(font);
    const QFontMetrics metrics(font);
    // Taken from one letter, which holds for the whole grid because the font has a fixed pitch.
    m_cell = {metrics.horizontalAdvance('M'), metrics.height()};
    setMinimumWidth(sizeHint().width());
    fitRows();
}

void TerminalScreen::setColors(const QColor &text, const QColor &background) {
    m_text = text;
    m_background = background;
    update();
}

QSize TerminalScreen::sizeHint() const {
    return {Columns * m_cell.width() + 2 * Margin, 25 * m_cell.height() + 2 * Margin};
}

int TerminalScreen::rows() const {
    int rows, columns;
    vterm_get_size(m_terminal.get(), &rows, &columns);
    return rows;
}

void TerminalScreen::fitRows() {
    // With cells 16 pixels high, a height of 408 less two margins of 4 leaves 400, which is 25
    // rows. Where not even one row fits, the terminal keeps its former size.
    const int fitting = (height() - 2 * Margin) / m_cell.height();
    if (fitting >= 1 && fitting != rows()) vterm_set_size(m_terminal.get(), fitting, Columns);
    update();
}

void TerminalScreen::resizeEvent(QResizeEvent *) {
    fitRows();
}

void TerminalScreen::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.fillRect(rect(), m_background);
    painter.translate(Margin, Margin);
    // The default colours are replaced by the operator's, so setColors() also changes text already
    // on the screen. Others may be palette indexes and are converted in the copy.
    const auto color = [this](VTermColor color) {
        if (VTERM_COLOR_IS_DEFAULT_FG(&color)) return m_text;
        if (VTERM_COLOR_IS_DEFAULT_BG(&color)) return m_background;
        vterm_screen_convert_color_to_rgb(m_screen, &color);
        return QColor(color.rgb.red, color.rgb.green, color.rgb.blue);
    };

    VTermPos cursor;
    vterm_state_get_cursorpos(vterm_obtain_state(m_terminal.get()), &cursor);
    QFont cellFont = font();
    for (int row = 0; row < rows(); ++row) {
        for (int column = 0; column < Columns; ++column) {
            VTermScreenCell cell;
            if (!vterm_screen_get_cell(m_screen, {row, column}, &cell)) continue;
            const QRect place(QPoint(column * m_cell.width(), row * m_cell.height()), m_cell);
            const bool isCursor = row == cursor.row && column == cursor.col && hasFocus();
            QColor front = color(cell.fg), back = color(cell.bg);
            // The cursor is drawn by swapping the colours. On a cell that is already reversed the
            // two cancel out, so the cursor still stands out there.
            if (bool(cell.attrs.reverse) != isCursor) std::swap(front, back);
            if (back != m_background) painter.fillRect(place, back);
            // A blank needs no glyph; its background is already drawn. An underlined blank
            // therefore shows no line.
            if (cell.chars[0] == 0 || cell.chars[0] == ' ') continue;
            cellFont.setBold(cell.attrs.bold);
            cellFont.setUnderline(cell.attrs.underline);
            painter.setFont(cellFont);
            painter.setPen(front);
            painter.drawText(place, Qt::AlignLeft | Qt::AlignTop | Qt::TextDontClip, textOf(cell));
        }
    }
}

void TerminalScreen::keyPressEvent(QKeyEvent *event) {
    const int key = event->key();
    const bool controls = event->modifiers() & Qt::ControlModifier && key >= Qt::Key_A && key <= Qt::Key_Z;
    // Comes first, because Return, Tab and Escape also carry a text and would otherwise be sent as
    // that, past libvterm.
    if (keyOf(key) != VTERM_KEY_NONE)
        vterm_keyboard_key(m_terminal.get(), keyOf(key), VTERM_MOD_NONE);
    else if (key == Qt::Key_Backspace)
        emit typed("\b");
    else if (controls)
        emit typed(QByteArray(1, char(key - Qt::Key_A + 1)));
    else if (!event->text().isEmpty())
        emit typed(toAnsi(event->text()));
}

}  // namespace commserver
