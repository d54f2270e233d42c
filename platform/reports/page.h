#pragma once

#include <array>
#include <QByteArray>
#include <QFontMetricsF>
#include <QStringList>
#include <vector>

class QDataStream;
class QPainter;

/// The look of everything that a report can show: kinds of text first, then kinds of filled boxes.
enum class Style : quint8 {
    Body,
    Strong,
    Heading,
    Caption,
    Title,
    Company,
    Note,
    PageNumber,
    Label,
    CaptionFill,
    HeadingFill,
    Rule,
    Hairline,
};

enum class Align : quint8 { Left, Right };

struct Box {
    float x, y, width, height;
};

/// One page as a list of marks, each a line of text or a filled box. It is kept small, as a report can
/// have thousands.
class Page {
public:
    struct Mark {
        Box box;
        QByteArrayView text;  // in UTF-8; it lasts as long as the page
        Style style;
        Align align;
    };

    void fill(Box box, Style style) { write(box, style, {}); }
    /// A text that is wider than its box is condensed.
    void write(Box box, Style style, QByteArrayView utf8, Align align = Align::Left);

    std::vector<Mark> marks() const;
    size_t size() const { return m_marks.size(); }
    Page cutFrom(size_t mark);  // takes no more memory than it needs; this page keeps its own
    void paste(const Page &other, float down);

    void paint(QPainter &painter, int total) const;  // the number of all pages; 0 while it isn't known

private:
    struct Packed {
        quint16 x, y, width, height;  // in twentieths of a point
        quint16 textSize;
        Style style;
        Align align;
    };
    std::vector<Packed> m_marks;
    QByteArray m_texts;  // one after the other
};

QDataStream &operator<<(QDataStream &out, const Page &page);
QDataStream &operator>>(QDataStream &in, Page &page);

/// Measures the text of one style, the same for every screen and printer.
class Ruler {
public:
    explicit Ruler(Style style);

    Style style() const { return m_style; }
    float lineHeight() const { return m_lineHeight; }
    float width(QStringView text) const;
    /// A quick test that only plain letters pass: what fails it goes through wrap().
    bool surelyFits(QByteArrayView utf8, float room) const;
    /// At least one line; broken between words, and within a word that is too long by itself.
    QByteArrayList wrap(QByteArrayView utf8, float room) const;

private:
    Style m_style;
    QFontMetricsF m_metrics;
    std::array<float, 128> m_ascii;
    float m_lineHeight;
};
