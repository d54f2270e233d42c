/*
 * Reserves strips down the page and starts a new page when one doesn't fit. strip() advances m_y
 * and returns the place, and the caller then draws there on page(). The strips since the last one
 * set Apart form a block, which moves to the next page as a whole if it can. Each new page begins
 * with drawHead and the headings still open; finish() closes the last page, so it comes after all
 * strips.
 */
#include "pageflow.h"

#include <utility>

namespace {
constexpr float footHeight = 22;
}

PageFlow::PageFlow(const QString &title, QSizeF size, std::function<float(Page &)> drawHead, PageNews news)
    : m_pages(title, size), m_drawHead(std::move(drawHead)), m_news(std::move(news)) {}

Box PageFlow::strip(float height, Bond bond, float gap) {
    if (m_page.size() == 0) beginPage({});
    // The strip after a heading belongs to it, whatever the caller asks for, so that the two move
    // together.
    if (std::exchange(m_afterHeading, false)) bond = Joined;
    if (m_y > m_top) m_y += gap;
    // Keeps the headings open at the block's start. One opened inside the block moves along with
    // its marks and must not be repeated as continued.
    if (bond == Apart) m_block = {m_page.size(), m_y, m_headings};

    const float bottom = float(m_pages.size().height()) - margin - footHeight;
    // On a page 792 high the bottom is 734, so a strip of 40 at 700 doesn't fit, and a block begun
    // at 680 moves along with its 20 points. A block already at the top would gain nothing by
    // moving; then, or if the moved block still leaves too little room, the page is broken inside
    // it.
    if (m_y + height > bottom && m_block.top > m_top) moveBlockToNewPage();
    if (m_y + height > bottom) {
        endPage();
        beginPage(m_headings);
    }
    return {margin, std::exchange(m_y, m_y + height), width(), height};
}

void PageFlow::openHeading(const QByteArray &text) {
    Page heading;
    // Drawn at height 0 on a page of its own, as strip() needs the height before it can give the
    // place.
    const float height = drawHeading(heading, text, m_headings.size());
    const Box place = strip(height, Apart, m_afterHeading ? 0 : m_headings.isEmpty() ? 9 : 3);
    m_page.paste(heading, place.y);
    m_headings << text;
    m_afterHeading = true;
}

float PageFlow::drawHeading(Page &page, const QByteArray &text, qsizetype level) const {
    const Ruler &ruler = level == 0 ? m_outer : m_inner;
    const QByteArrayList lines = ruler.wrap(text, width() - 2 * cellPadding);
    const float height = float(lines.size()) * ruler.lineHeight() + 2 * cellPadding;
    if (level == 0) page.fill({margin, 0, width(), height}, Style::HeadingFill);
    Box box{margin + cellPadding, cellPadding, width() - 2 * cellPadding, ruler.lineHeight()};
    for (const QByteArray &line : lines) {
        page.write(box, ruler.style(), line);
        box.y += box.height;
    }
    return height;
}

void PageFlow::moveBlockToNewPage() {
    // A copy, since beginPage() sets m_block anew.
    const Block block = m_block;
    const Page marks = m_page.cutFrom(block.firstMark);
    const float height = m_y - block.top;
    endPage();
    beginPage(block.headings);
    // Shifts all marks alike: a block from 680 that lands at 100 moves by -580. beginPage() has
    // already made the block start here, at the top.
    m_page.paste(marks, m_y - block.top);
    m_y += height;
}

void PageFlow::beginPage(const QByteArrayList &headings) {
    m_y = m_drawHead(m_page);
    for (qsizetype level = 0; level < headings.size(); ++level) {
        Page heading;
        const float height = drawHeading(heading, headings[level] + "  (continued)", level);
        m_page.paste(heading, std::exchange(m_y, m_y + height));
    }
    m_top = m_y;
    m_block = {m_page.size(), m_y, headings};
}

void PageFlow::endPage() {
    const Box foot{margin, float(m_pages.size().height()) - margin - 12, width(), 12};
    m_page.fill({foot.x, foot.y - 3, foot.width, 0.5f}, Style::Hairline);
    m_page.write({foot.x, foot.y, foot.width - 100, foot.height}, Style::Note, m_pages.title().toUtf8());
    m_page.write({foot.x + foot.width - 100, foot.y, 100, foot.height}, Style::PageNumber,
                 "Page " + QByteArray::number(m_pages.count() + 1), Align::Right);
    // Leaves m_page empty for the next page, while the stored page takes only the memory it needs.
    m_pages.add(std::make_shared<Page>(m_page.cutFrom(0)));
    if (m_news) m_news(m_pages);
}

Pages PageFlow::finish() {
    endPage();
    // The total is set only after the last page is added; the news sent by endPage() still has
    // none.
    m_pages.finish();
    return m_pages;
}
