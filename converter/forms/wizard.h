#pragma once

#include "platform/forms/form.h"

class QPushButton;

namespace converter {

/// A dialog of pages with Back, Next and Cancel. On the last page, the button that finishes takes the place
/// of Next.
class Wizard : public Form {
public:
    using Form::Form;

protected:
    /// Each page is a group() or a page().
    void setPages(const LayoutItems &pages, const QString &finishText, std::function<void()> finish);
    static LayoutItem page(const LayoutItems &items);
    static LayoutItem paragraph(const QString &name, const QString &words);

    virtual bool mayGoOn(int /*fromPage*/) { return true; }

private:
    void showPage(size_t page);

    QPushButton *m_back = nullptr, *m_next = nullptr, *m_finish = nullptr;
    std::vector<QWidget *> m_pages;
    size_t m_page = 0;
};

}  // namespace converter
