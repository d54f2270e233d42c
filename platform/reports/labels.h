#pragma once

#include "makepages.h"
#include "page.h"
#include "phrase.h"

/// A report of mailing labels, one for each row, on the usual sheets of three across: 30 on Letter
/// paper, 21 on A4.
class Labels {
public:
    Labels(const ReportLayout &layout, const ReportInput &input, const Row &first, const PageNews &news);

    void add(const Row &row);
    Pages finish();

    struct Sheet {
        float left, top, width, height, gap;
        int count;
    };

private:
    void endSheet();

    Sheet m_sheet;
    Pages m_pages;
    PageNews m_news;
    std::vector<Phrase> m_lines;
    Page m_page;
    int m_filled = 0;
};
