#pragma once

#include "platform/forms/form.h"

class PageView;
class Pages;

namespace runner {

/// The pages of a report above a row for paging and zooming: what the preview and the last report share.
class ReportWindow : public Form {
public:
    ReportWindow(const QString &name, const QString &title, const LayoutItems &moreButtons = {});

    void setPages(const Pages &pages);

protected:
    PageView &view() const { return *m_view; }
    void keyPressEvent(QKeyEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    LayoutItem pagingButton(const QString &name, const QString &caption, int key);
    LayoutItem zoomBox();
    bool obey(int key);
    void showPageNumber();
    void showZoom();
    void typeZoom(const QString &typed);
    bool checkZoom();

    PageView *m_view;
    QLabel *m_pageNumber = nullptr;
    DropDown *m_zoom = nullptr;
    bool m_isResizing = false;
};

/// Shows the pages that were kept of the last report; tells the operator where there are none.
std::unique_ptr<ReportWindow> openLastReport(const QString &path, QWidget *asking);

}  // namespace runner
