#pragma once

#include "pages.h"

#include <QAbstractScrollArea>

/// Shows one page of a report at a time. Dragging and the arrow keys scroll; the wheel goes on to the next
/// page at the end of one. A double click zooms in and one with the right button out, as does the wheel
/// with Ctrl. Page Up, Page Down, Home, End, plus and minus are left to the window around it.
class PageView : public QAbstractScrollArea {
    Q_OBJECT
public:
    static constexpr int wholePage = 0, leastZoom = 25, mostZoom = 225, zoomStep = 25;

    explicit PageView(QWidget *parent = nullptr);

    const Pages &pages() const { return m_pages; }
    void setPages(const Pages &pages);  // the current page stays, so a growing report can be set again
    void setPlaceholder(const QString &text) { m_placeholder = text; }  // shown while there is no page

    int currentPage() const { return m_current; }  // 0 without pages
    void setCurrentPage(int number);               // kept between the first and the last

    int zoom() const { return m_zoom; }  // in percent, or wholePage
    void setZoom(int zoom);

signals:
    void currentPageChanged();
    void zoomChanged();

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    double scale() const;  // pixels to a point
    QRectF sheet() const;  // where the page lies in the viewport
    void fitScrollBars();
    void zoomAt(QPointF place, int steps);

    Pages m_pages;
    QString m_placeholder;
    int m_current = 0;
    int m_zoom = 100;
    QPoint m_dragged;
    int m_turned = 0;  // of the wheel, toward the next page or zoom step
};
