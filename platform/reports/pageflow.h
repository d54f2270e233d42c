#pragma once

#include "page.h"
#include "reportjob.h"

/// Lays strips one below the other and breaks the pages between them. Strips that are joined move to the
/// next page together, unless they are more than a page can take.
class PageFlow {
public:
    static constexpr float margin = 36;
    enum Bond { Apart, Joined };  // to the strip before

    /// `drawHead` draws what every page begins with and tells where that ends.
    PageFlow(const QString &title, QSizeF size, std::function<float(Page &)> drawHead, PageNews news);

    float width() const { return float(m_pages.size().width()) - 2 * margin; }

    /// The place for the next strip on page(). The gap above it is left out at the top of a page.
    Box strip(float height, Bond bond, float gap = 0);
    Page &page() { return m_page; }

    /// A heading comes again on each page until it is closed. It is joined to the strip after it.
    void openHeading(const QByteArray &text);
    void closeHeading() { m_headings.removeLast(); }

    Pages finish();

private:
    void beginPage(const QByteArrayList &headings);
    void endPage();
    void moveBlockToNewPage();
    float drawHeading(Page &page, const QByteArray &text, qsizetype level) const;

    /// The strips that are joined so far.
    struct Block {
        size_t firstMark;
        float top;
        QByteArrayList headings;
    };

    Pages m_pages;
    std::function<float(Page &)> m_drawHead;
    PageNews m_news;
    Ruler m_outer{Style::Heading}, m_inner{Style::Strong};
    Page m_page;
    float m_top = 0, m_y = 0;
    Block m_block{};
    QByteArrayList m_headings;
    bool m_afterHeading = false;
};

constexpr float cellPadding = 3;
