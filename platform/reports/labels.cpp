/*
 * Lays out one label per row on sheets of three columns. add() fills the current page from left to
 * right and then downwards, endSheet() hands it over and reports the pages so far, and finish()
 * must come last, as it delivers the sheet still being filled.
 */
#include "labels.h"

#include <utility>

namespace {
constexpr Labels::Sheet letterSheet{13.5f, 36, 189, 72, 9, 30}, a4Sheet{20.4f, 42.9f, 180, 108, 7.2f, 21};
constexpr int across = 3;
constexpr float lineHeight = 12, inset = 10;
}  // namespace

Labels::Labels(const ReportLayout &layout, const ReportInput &input, const Row &first, const PageNews &news)
    : m_news(news) {
    const bool isA4 = input.paper.id() == QPageSize::A4;
    m_sheet = isA4 ? a4Sheet : letterSheet;
    m_pages =
        Pages(layout.title, QPageSize::size(isA4 ? QPageSize::A4 : QPageSize::Letter, QPageSize::Point));
    for (const QString &line : layout.label) m_lines.emplace_back(line, input.words, first);
}

void Labels::add(const Row &row) {
    // A full sheet ends only when another label comes, so finish() adds no empty one after it.
    if (m_filled == m_sheet.count) endSheet();
    QByteArrayList lines;
    for (const Phrase &phrase : m_lines) lines << phrase.of(row).simplified();
    lines.removeAll(QByteArray());

    // Label 4, counted from 0, stands in column 1 of row 1.
    const float left = m_sheet.left + float(m_filled % across) * (m_sheet.width + m_sheet.gap);
    const float top = m_sheet.top + float(m_filled / across) * m_sheet.height;
    Box box{left + inset, top + (m_sheet.height - float(lines.size()) * lineHeight) / 2,
            m_sheet.width - 2 * inset, lineHeight};
    for (const QByteArray &line : lines) {
        m_page.write(box, Style::Label, line);
        box.y += lineHeight;
    }
    ++m_filled;
}

void Labels::endSheet() {
    m_pages.add(std::make_shared<Page>(std::exchange(m_page, {})));
    m_filled = 0;
    if (m_news) m_news(m_pages);
}

Pages Labels::finish() {
    endSheet();
    m_pages.finish();
    return m_pages;
}
