/*
 * Keeps a page as packed marks with their texts end to end in one array, and paints, stores and
 * restores it. A mark knows only the size of its text; where the text begins follows from the
 * sizes before it, so marks and texts have to be added and cut in step. One table gives each style
 * its colour and font, for the Ruler that breaks lines as well as for painting, so measured and
 * drawn widths agree.
 */
#include "page.h"

#include <algorithm>
#include <optional>
#include <QDataStream>
#include <QPainter>
#include <QTextBoundaryFinder>
#include <utility>

namespace {
constexpr QRgb ink = 0x1a1a1a, navy = 0x1f3a5f, grey = 0x5a6270;

// In the order of Style, whose value is the index here; a new style needs its row at the same
// place.
constexpr struct Look {
    QRgb colour;
    float size = 0;  // in points; a fill has none
    bool bold = false;
} looks[] = {
    {ink, 8.5f},         // Body
    {ink, 8.5f, true},   // Strong
    {navy, 9.5f, true},  // Heading
    {navy, 8, true},     // Caption
    {navy, 17, true},    // Title
    {grey, 10, true},    // Company
    {grey, 8.5f},        // Note
    {grey, 8.5f},        // PageNumber
    {ink, 10},           // Label
    {0xdde5ef},          // CaptionFill
    {0xf1f4f8},          // HeadingFill
    {navy},              // Rule
    {0xd9dde3},          // Hairline
};

/// Fonts have whole pixel sizes, so text is measured and drawn this much larger than it shows.
constexpr float grain = 10;
constexpr float twip = 0.05f;

const Look &lookOf(Style style) {
    return looks[int(style)];
}

QFont fontOf(Style style) {
    QFont font(QStringList{"Liberation Sans", "Arial", "DejaVu Sans"});
    font.setPixelSize(qRound(lookOf(style).size * grain));
    font.setBold(lookOf(style).bold);
    font.setHintingPreference(QFont::PreferNoHinting);
    // With kerning, a text would not be as wide as the sum of its letters, which is what Ruler
    // adds up.
    font.setKerning(false);
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    return font;
}

void drawLine(QPainter &painter, const QRectF &box, Align align, const QString &text) {
    const QFontMetricsF metrics(painter.font());
    const double width = metrics.horizontalAdvance(text);
    // Half a capital's height below the middle, so that capitals stand centred in the box.
    const double baseline = box.center().y() + metrics.capHeight() / 2;
    if (width <= box.width()) {
        painter.drawText(QPointF(align == Align::Left ? box.left() : box.right() - width, baseline), text);
        return;
    }
    // Squeezed across only, from the left edge: a text of 120 in a box of 100 is scaled by 100 /
    // 120 and keeps its height. It then fills the box, so the alignment no longer matters.
    painter.save();
    painter.translate(box.left(), baseline);
    painter.scale(box.width() / width, 1);
    painter.drawText(QPointF(), text);
    painter.restore();
}
}  // namespace

// ---- Page ----

void Page::write(Box box, Style style, QByteArrayView utf8, Align align) {
    // Rounds to the nearest twip and stays within 16 bits: 36 points become 720, and a negative
    // place becomes 0.
    const auto packed = [](float points) {
        return quint16(std::max(0.0f, std::min(points / twip + 0.5f, 65535.0f)));
    };
    const auto size = quint16(utf8.size());
    m_marks.push_back(
        {packed(box.x), packed(box.y), packed(box.width), packed(box.height), size, style, align});
    m_texts.append(utf8.first(size));
}

// Finds each text by adding up the sizes before it. The views point into m_texts, so use them
// before anything more is written to this page.
std::vector<Page::Mark> Page::marks() const {
    std::vector<Mark> marks;
    const char *text = m_texts.constData();
    for (const Packed &mark : m_marks) {
        const Box box{mark.x * twip, mark.y * twip, mark.width * twip, mark.height * twip};
        marks.push_back({box, {text, mark.textSize}, mark.style, mark.align});
        text += mark.textSize;
    }
    return marks;
}

// The texts of the moved marks are the tail of m_texts. With texts of 5, 3 and 4 bytes, a cut at
// mark 2 moves the last 4 bytes. The mark may be at most size(), which gives an empty page; 0
// moves everything.
Page Page::cutFrom(size_t mark) {
    Page rest;
    rest.m_marks.assign(m_marks.begin() + qsizetype(mark), m_marks.end());
    qsizetype textSize = 0;
    for (const Packed &moved : rest.m_marks) textSize += moved.textSize;
    rest.m_texts = m_texts.last(textSize);
    m_marks.resize(mark);
    m_texts.chop(textSize);
    return rest;
}

// The other page must not be this one, as its texts are read while this one's array grows.
void Page::paste(const Page &other, float down) {
    for (Mark mark : other.marks()) {
        mark.box.y += down;
        write(mark.box, mark.style, mark.text, mark.align);
    }
}

void Page::paint(QPainter &painter, int total) const {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    // Boxes are enlarged by the grain to match the fonts, and the painter shrinks both back to
    // points.
    painter.scale(1 / grain, 1 / grain);
    std::optional<Style> inHand;
    for (const Mark &mark : marks()) {
        const QRectF box(mark.box.x * grain, mark.box.y * grain, mark.box.width * grain,
                         mark.box.height * grain);
        const Look &look = lookOf(mark.style);
        if (!look.size) {
            painter.fillRect(box, QColor(look.colour));
            continue;
        }
        // Fonts are costly to set, so a run of texts in one style shares font and pen. Fills in
        // between change neither.
        if (std::exchange(inHand, mark.style) != mark.style) {
            painter.setFont(fontOf(mark.style));
            painter.setPen(QColor(look.colour));
        }
        QString text = QString::fromUtf8(mark.text);
        // The stored text is only "Page 3", as the total isn't known when the page ends; with 12
        // pages it is drawn as "Page 3 of 12".
        if (mark.style == Style::PageNumber && total) text += QString(" of %1").arg(total);
        drawLine(painter, box, mark.align, text);
    }
    painter.restore();
}

QDataStream &operator<<(QDataStream &out, const Page &page) {
    out << quint32(page.size());
    for (const Page::Mark &mark : page.marks())
        out << mark.box.x << mark.box.y << mark.box.width << mark.box.height << mark.style << mark.align
            << mark.text.toByteArray();
    return out;
}

QDataStream &operator>>(QDataStream &in, Page &page) {
    quint32 marks = 0;
    // The count comes from the stream, so the loop also ends at the first failed read.
    for (in >> marks; marks > 0 && in.status() == QDataStream::Ok; --marks) {
        Box box;
        Style style;
        Align align;
        QByteArray text;
        in >> box.x >> box.y >> box.width >> box.height >> style >> align >> text;
        // Painting uses the style as an index into looks. The mark is still added, so the caller
        // has to check the stream's status before using the page.
        if (size_t(style) >= std::size(looks)) in.setStatus(QDataStream::ReadCorruptData);
        page.write(box, style, text, align);
    }
    return in;
}

// ---- Ruler ----

Ruler::Ruler(Style style)
    : m_style(style), m_metrics(fontOf(style)), m_lineHeight(lookOf(style).size * 1.22f) {
    // Wider than any room, so a line break or another control character makes surelyFits() fail
    // and sends the text through wrap().
    constexpr float never = 1e9f;
    for (int c = 0; c < int(m_ascii.size()); ++c)
        m_ascii[c] = QChar(c).isPrint() ? float(m_metrics.horizontalAdvance(QChar(c))) / grain : never;
}

// Adds up the table's widths; at the first character beyond ASCII the font measures the whole text
// instead.
float Ruler::width(QStringView text) const {
    float width = 0;
    for (const QChar c : text) {
        if (c.unicode() >= m_ascii.size()) return float(m_metrics.horizontalAdvance(text.toString())) / grain;
        width += m_ascii[c.unicode()];
    }
    return width;
}

bool Ruler::surelyFits(QByteArrayView utf8, float room) const {
    for (const char c : utf8) {
        if (uchar(c) >= m_ascii.size()) return false;
        room -= m_ascii[uchar(c)];
    }
    return room >= 0;
}

// Takes letters until the room is used up, then goes back to the last place where a word ended.
// With room for 8 equal letters, "sales report" runs to "sales re", goes back to 5 and gives
// "sales" and "report".
QByteArrayList Ruler::wrap(QByteArrayView utf8, float room) const {
    if (surelyFits(utf8, room)) return {utf8.toByteArray()};
    QByteArrayList lines;
    for (QString paragraph : QString::fromUtf8(utf8).split('\n')) {
        // What the split leaves, such as a tab or the \r of a Windows line end, counts as a space.
        for (QChar &c : paragraph)
            if (c.category() == QChar::Other_Control) c = ' ';
        paragraph = paragraph.trimmed();

        // Steps by whole graphemes, so a letter isn't parted from its combining accents.
        QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, paragraph);
        const QStringView text = paragraph;
        for (qsizetype start = 0; start < text.size();) {
            qsizetype end = start, afterWord = 0;
            float left = room;
            letters.setPosition(start);
            for (qsizetype next; (next = letters.toNextBoundary()) > 0; end = next) {
                // A line can end before a space or after one of these signs, which then stays on
                // it. Checking end > start first keeps end - 1 within the line.
                if (text[end] == ' ' || (end > start && QStringView(u"-/;").contains(text[end - 1])))
                    afterWord = end;
                left -= width(text.sliced(end, next - end));
                // The first letter is taken even where it is too wide; otherwise the line would be
                // empty and the outer loop would not move on.
                if (left < 0 && end > start) break;
            }
            // If the loop ran to the end of the paragraph, all the rest fits and there is nothing
            // to go back from.
            if (end < text.size() && afterWord > start) end = afterWord;
            lines << text.sliced(start, end - start).trimmed().toUtf8();
            for (start = end; start < text.size() && text[start] == ' ';) ++start;
        }
    }
    // Blank paragraphs add no line, so a text of nothing else still needs its one empty line.
    return lines.isEmpty() ? QByteArrayList{QByteArray()} : lines;
}
