/*
 * Shows the current page as a white sheet and turns mouse, wheel and resize events into scrolling,
 * zooming and page changes. sheet() works out the place of the page from the viewport, the scale
 * and the scroll bars, and both painting and zoomAt() build on it. Whatever changes the zoom, the
 * pages or the viewport must call fitScrollBars(), which also repaints. m_current is 0 just while
 * there are no pages.
 */
#include "pageview.h"

#include <algorithm>
#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

namespace {
constexpr int border = 12;  // around the sheet
constexpr int notch = 120;  // one step of the mouse wheel
}  // namespace

PageView::PageView(QWidget *parent) : QAbstractScrollArea(parent) {
    viewport()->setCursor(Qt::OpenHandCursor);
    horizontalScrollBar()->setSingleStep(24);
    verticalScrollBar()->setSingleStep(24);
}

void PageView::setPages(const Pages &pages) {
    m_pages = pages;
    fitScrollBars();
    // Goes to page 1 if there was none before, and to the last page if the new report is shorter.
    setCurrentPage(m_current);
}

void PageView::setCurrentPage(int number) {
    // The upper limit is applied last, so that no pages give 0 and not 1.
    number = std::min(std::max(number, 1), m_pages.count());
    if (number == m_current) return;
    m_current = number;
    verticalScrollBar()->setValue(0);
    viewport()->update();
    emit currentPageChanged();
}

void PageView::setZoom(int zoom) {
    // wholePage is 0, below the least zoom, so it has to bypass the limits.
    if (zoom != wholePage) zoom = std::clamp(zoom, leastZoom, mostZoom);
    if (zoom == m_zoom) return;
    m_zoom = zoom;
    fitScrollBars();
    emit zoomChanged();
}

double PageView::scale() const {
    // At 150 percent and 96 dots per inch, a point takes 1.5 * 96 / 72 = 2 pixels. Without pages
    // there is no size to fit, so this branch serves then too.
    if (m_zoom != wholePage || !m_pages.count()) return m_zoom / 100.0 * logicalDpiX() / 72;
    // The size without scroll bars, so that a bar coming or going doesn't change the scale.
    const QSizeF room = maximumViewportSize().shrunkBy({border, border, border, border});
    return std::min(room.width() / m_pages.size().width(), room.height() / m_pages.size().height());
}

QRectF PageView::sheet() const {
    const QSize size = (m_pages.size() * scale()).toSize();
    // Half the free room on each side centres the sheet. It is negative where the sheet is larger
    // than the viewport; then the border is used and the scroll bars shift it.
    const QSize spare = (viewport()->size() - size) / 2;
    return QRect({std::max(spare.width(), border) - horizontalScrollBar()->value(),
                  std::max(spare.height(), border) - verticalScrollBar()->value()},
                 size);
}

void PageView::fitScrollBars() {
    const QSize whole = sheet().size().toSize().grownBy({border, border, border, border});
    const QSize beyond = m_zoom == wholePage ? QSize(0, 0) : whole - viewport()->size();
    // Of a page that is too wide, the margins are the first to go out of sight.
    QScrollBar &across = *horizontalScrollBar();
    // Kept as a distance from the middle: 30 in a range of 100 is 20 left of it, and becomes 80
    // when the range grows to 200.
    const int offCentre = across.value() - across.maximum() / 2;
    across.setRange(0, std::max(beyond.width(), 0));
    across.setValue(across.maximum() / 2 + offCentre);
    verticalScrollBar()->setRange(0, std::max(beyond.height(), 0));
    across.setPageStep(viewport()->width());
    verticalScrollBar()->setPageStep(viewport()->height());
    viewport()->update();
}

/// What is under the mouse stays there.
void PageView::zoomAt(QPointF place, int steps) {
    if (!m_current) return;
    // In points on the page, and taken first, as setZoom() changes both the scale and the scroll
    // bars.
    const QPointF onPage = (place - sheet().topLeft()) / scale();
    // Worked out from the scale, since m_zoom is 0 for a whole page. One shown at 60 percent
    // counts as 50, so a step in gives 75.
    const int shown = qRound(scale() * 72 / logicalDpiX() * 100 / zoomStep) * zoomStep;
    // From 25 a step out would give 0, which setZoom() takes for wholePage.
    setZoom(std::max(shown + steps * zoomStep, leastZoom));
    const QPoint moved = (sheet().topLeft() + onPage * scale() - place).toPoint();
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() + moved.x());
    verticalScrollBar()->setValue(verticalScrollBar()->value() + moved.y());
}

void PageView::paintEvent(QPaintEvent *) {
    QPainter painter(viewport());
    painter.fillRect(viewport()->rect(), QColor(0x8a8f98));
    if (!m_current) {
        QFont large = font();
        large.setPointSize(14);
        painter.setFont(large);
        painter.setPen(Qt::white);
        return painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, m_placeholder);
    }
    painter.fillRect(sheet().translated(2, 2), QColor(0x5f646c));
    painter.fillRect(sheet(), Qt::white);
    // From here the painter counts in points from the corner of the sheet, as the page's marks do.
    painter.translate(sheet().topLeft());
    painter.scale(scale(), scale());
    m_pages.paint(painter, m_current);
}

void PageView::resizeEvent(QResizeEvent *) {
    fitScrollBars();
}

void PageView::keyPressEvent(QKeyEvent *event) {
    // The scroll area would use these keys to scroll; ignored, they go on to the parent widget.
    if (event->key() == Qt::Key_PageUp || event->key() == Qt::Key_PageDown)
        event->ignore();
    else
        QAbstractScrollArea::keyPressEvent(event);
}

void PageView::wheelEvent(QWheelEvent *event) {
    const int turn = event->angleDelta().y();
    QScrollBar &bar = *verticalScrollBar();
    const bool zooms = event->modifiers() & Qt::ControlModifier;
    // A negative turn goes down. A page without a scroll range is at both ends at once, so the
    // wheel turns pages right away.
    const bool atEnd = turn && bar.value() == (turn < 0 ? bar.maximum() : 0);
    if (!zooms && !atEnd) {
        // Scrolling drops a notch that was only begun, so that it doesn't count toward a later
        // page turn.
        m_turned = 0;
        return QAbstractScrollArea::wheelEvent(event);
    }

    // Fine wheels send parts of a notch: three turns of 40 make one, and what is left over waits
    // for the next event.
    m_turned += turn;
    const int notches = m_turned / notch, before = m_current;
    m_turned %= notch;
    if (!notches) return;
    if (zooms) return zoomAt(event->position(), notches);
    setCurrentPage(m_current - notches);
    // Going back shows the foot of the page before, so scrolling up reads on from there.
    // setCurrentPage() has just moved the bar to the top.
    if (m_current < before) bar.setValue(bar.maximum());
}

void PageView::mousePressEvent(QMouseEvent *event) {
    m_dragged = event->pos();
}

void PageView::mouseMoveEvent(QMouseEvent *event) {
    // Counted from the last event, not from the press. The bars move against the mouse, so the
    // sheet follows it.
    const QPoint moved = event->pos() - m_dragged;
    m_dragged = event->pos();
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() - moved.x());
    verticalScrollBar()->setValue(verticalScrollBar()->value() - moved.y());
}

void PageView::mouseDoubleClickEvent(QMouseEvent *event) {
    // The second press arrives as this event and not as a press, so a drag that follows needs its
    // start set here.
    m_dragged = event->pos();
    zoomAt(event->position(), event->button() == Qt::RightButton ? -1 : 1);
}
