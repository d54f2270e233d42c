/*
 * Builds a dialog whose pages all lie in one column above a row of buttons, and shows one page at
 * a time by hiding the others. setPages() creates the buttons and fills the page list, so a
 * derived class calls it before anything can turn a page. After that the buttons drive showPage(),
 * and Next first asks mayGoOn().
 */
#include "wizard.h"

#include "texts/converter/imports.h"

#include <QLabel>
#include <QLayout>
#include <QPushButton>

namespace converter {

void Wizard::setPages(const LayoutItems &pages, const QString &finishText, std::function<void()> finish) {
    LayoutItems content = pages;
    content.push_back(buttons({
        button("cmdBack", text(Text::WizardBack), [this] { showPage(m_page - 1); }).to(m_back),
        button("cmdNext", text(Text::WizardNext),
               [this] {
                   // The index passed is that of the page being left; a false result keeps it on
                   // display.
                   if (mayGoOn(int(m_page))) showPage(m_page + 1);
               })
            .to(m_next),
        button("cmdFinish", finishText, std::move(finish)).to(m_finish),
        cancelButton("cmdCancel", text(Text::Cancel)),
    }));
    setContent(column(content));
    fields().letEnterPressOK();
    layout()->setSizeConstraint(QLayout::SetFixedSize);

    // All pages are as large as the largest, so that the buttons stay under the pointer.
    QSize size(fontMetrics().averageCharWidth() * 68, 0);
    for (const LayoutItem &item : pages) {
        QWidget *page = m_pages.emplace_back(item.control.widget);
        if (!page->inherits("QGroupBox")) page->layout()->setContentsMargins({});
        size = size.expandedTo(page->minimumSizeHint());
    }
    // The height of wrapped text depends on the width, so this waits until the widest page is
    // known.
    for (const QWidget *page : m_pages)
        size.setHeight(std::max(size.height(), page->heightForWidth(size.width())));
    for (QWidget *page : m_pages) page->setFixedSize(size);
    showPage(0);
}

LayoutItem Wizard::page(const LayoutItems &items) {
    return LayoutItem(LayoutItem::Control, items, new QWidget);
}

LayoutItem Wizard::paragraph(const QString &name, const QString &words) {
    QLabel *label;
    LayoutItem item = plainText(name, words).to(label);
    label->setWordWrap(true);
    return item;
}

void Wizard::showPage(size_t page) {
    m_page = page;
    for (QWidget *other : m_pages) other->hide();
    m_pages[page]->show();
    // Of two pages, page 1 is the last, as 1 + 1 == 2, and Finish takes over focus and Enter from
    // Next.
    const bool isLast = page + 1 == m_pages.size();
    QPushButton *forward = isLast ? m_finish : m_next;
    QPushButton *unused = isLast ? m_next : m_finish;
    unused->hide();
    forward->show();
    forward->setDefault(true);
    forward->setFocus();
    m_back->setEnabled(page > 0);
}

}  // namespace converter
