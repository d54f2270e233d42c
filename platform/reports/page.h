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
        quint32 at;  // where its text begins
        quint16 size;
        Style style;
        Align align;
    };

    void fill(Box box, Style style) { write(box, style, {}); }
    /// A text that is wider than its box is condensed.
    void write(Box box, Style style, QByteArrayView utf8, Align align = Align::Left);

    const std::vector<Mark> &marks() const { return m_marks; }
    QByteArrayView textOf(const Mark &mark) const { return {m_texts.constData() + mark.at, mark.size}; }
    Page cutFrom(size_t mark);
    void paste(const Page &other, float down);

    void paint(QPainter &painter, int total) const;  // the number of all pages; 0 while it isn't known

    friend QDataStream &operator<<(QDataStream &out, const Page &page);
    friend QDataStream &operator>>(QDataStream &in, Page &page);

private:
    std::vector<Mark> m_marks;
    QByteArray m_texts;
};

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
