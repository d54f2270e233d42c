#include "reportwindow.h"

#include "notices.h"
#include "platform/reports/pageview.h"
#include "platform/system/files.h"
#include "shared/windows/help.h"
#include "texts/runner/windows.h"

#include <QLabel>
#include <QRegularExpression>
#include <QScreen>

namespace runner {

namespace {
QString zoomText(int zoom) {
    return zoom == PageView::wholePage ? text(Text::PageFit) : QString::number(zoom) + '%';
}

int leadingNumber(const QString &typed) {
    static const QRegularExpression digits("^\\s*\\d*");
    return digits.match(typed).captured().toInt();
}

bool isZoom(int percent) {
    return percent >= PageView::leastZoom && percent <= PageView::mostZoom;
}
}  // namespace

ReportWindow::ReportWindow(const QString &name, const QString &title, const LayoutItems &moreButtons)
    : Form(name, title), m_view(new PageView) {
    setWindowFlags(Qt::Window);
    LayoutItems commands = moreButtons;
    commands.push_back(button("cmdHelp", text(Text::Help), [this] { obey(Qt::Key_F1); }));
    commands.push_back(cancelButton("cmdExit", text(Text::Cancel)));
    setContent(column(
        {m_view,
         row({pagingButton("cmdFirst", "|<", Qt::Key_Home), pagingButton("cmdPrevious", "<", Qt::Key_PageUp),
              plainText("lblPage", text(Text::Page)), plainText("lblPageNo", {}).width(8).to(m_pageNumber),
              pagingButton("cmdNext", ">", Qt::Key_PageDown), pagingButton("cmdLast", ">|", Qt::Key_End),
              zoomBox(), buttons(commands)})}));
    connect(m_view, &PageView::currentPageChanged, this, &ReportWindow::showPageNumber);
    connect(m_view, &PageView::zoomChanged, this, &ReportWindow::showZoom);
    m_view->viewport()->installEventFilter(this);
    showZoom();
    m_view->setFocus();
    setMinimumHeight(450);
    const QRect desktop = screen()->availableGeometry();
    resize(QSize(1140, 1000).boundedTo(desktop.size() - QSize(12, 70)));  // a page on its side, at 100%
    move(desktop.center().x() - width() / 2, desktop.top() + 30);
}

LayoutItem ReportWindow::pagingButton(const QString &name, const QString &caption, int key) {
    return button(name, caption, [this, key] { obey(key); }).width(2);
}

LayoutItem ReportWindow::zoomBox() {
    std::vector<ListEntry> zooms;
    for (int zoom = PageView::wholePage; zoom <= PageView::mostZoom; zoom += PageView::zoomStep)
        zooms.push_back({zoomText(zoom), zoom});
    const LayoutItem box =
        comboBox("cmbZoom", {}, 0, zooms).keys(Keys::Digits).width(10).to(m_zoom).check([this] {
            return checkZoom();
        });
    connect(m_zoom, &QComboBox::activated, this, [this](int index) {
        m_view->setZoom(m_zoom->itemData(index).toInt());
        m_view->setFocus();
    });
    connect(m_zoom->lineEdit(), &QLineEdit::textEdited, this, &ReportWindow::typeZoom);
    return box;
}

void ReportWindow::setPages(const Pages &pages) {
    m_view->setPages(pages);
    showPageNumber();
}

void ReportWindow::keyPressEvent(QKeyEvent *event) {
    if (!obey(event->key())) Form::keyPressEvent(event);
}

/// A zoom by the mouse lasts from the double click until its button is released.
bool ReportWindow::eventFilter(QObject *watched, QEvent *event) {
    const bool begins = event->type() == QEvent::MouseButtonDblClick;
    const bool ends = m_isResizing && event->type() == QEvent::MouseButtonRelease;
    if (watched == m_view->viewport() && (begins || ends)) {
        m_isResizing = begins;
        showZoom();
    }
    return Form::eventFilter(watched, event);
}

bool ReportWindow::obey(int key) {
    const int page = m_view->currentPage(), zoom = m_view->zoom();
    const int stepped = zoom + (key == Qt::Key_Plus ? PageView::zoomStep : -PageView::zoomStep);
    switch (key) {
        case Qt::Key_Home:
        case Qt::Key_End:
            m_view->setCurrentPage(key == Qt::Key_Home ? 1 : m_view->pages().count());
            return true;
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
            m_view->setCurrentPage(key == Qt::Key_PageUp ? page - 1 : page + 1);
            return true;
        case Qt::Key_Plus:
        case Qt::Key_Minus:
            if (zoom != PageView::wholePage && isZoom(stepped)) m_view->setZoom(stepped);
            return true;
        case Qt::Key_F1:
            showHelp("preview", this);
            return true;
        default:
            return false;
    }
}

void ReportWindow::showPageNumber() {
    const int count = m_view->pages().count();
    m_pageNumber->setText(count == 0 ? QString("…") : QString("%1/%2").arg(m_view->currentPage()).arg(count));
}

void ReportWindow::showZoom() {
    m_zoom->setCurrentIndex(m_zoom->findData(m_view->zoom()));
    m_zoom->setEditText(m_isResizing ? text(Text::Resizing) : zoomText(m_view->zoom()));
}

void ReportWindow::typeZoom(const QString &typed) {
    const int zoom = leadingNumber(typed.left(3));
    if (!isZoom(zoom)) return;
    m_view->setZoom(zoom);
    if (typed != QString::number(zoom)) return;
    m_zoom->setEditText(zoomText(zoom));
    m_zoom->lineEdit()->setCursorPosition(int(typed.size()));
}

bool ReportWindow::checkZoom() {
    const QString typed = m_zoom->currentText().trimmed();
    if (typed == text(Text::PageFit) || isZoom(leadingNumber(typed))) return true;
    showMessage(this, text(typed.isEmpty() ? Text::EnterZoom : Text::ZoomOutOfRange),
                QMessageBox::Information, text(Text::ZoomError));
    return false;
}

static Pages lastPages(const QString &path) {
    if (!fileExists(path)) throw Error(ErrorNumber::FileNotFound, text(Text::NoLastReport));
    try {
        if (const Pages pages = Pages::load(path); pages.count() > 0) return pages;
    } catch (const Error &error) {
        throw Error(error.number(), text(Text::ErrorNumberLabel).arg(error.number()) + "\n\n" + error.text());
    }
    throw Error(0, text(Text::NoPagesSaved));
}

std::unique_ptr<ReportWindow> openLastReport(const QString &path, QWidget *asking) {
    try {
        const Pages pages = lastPages(path);
        auto window = std::make_unique<ReportWindow>("frmLastReport", text(Text::LastReportTitle));
        window->setPages(pages);
        window->show();
        return window;
    } catch (const Error &error) {
        tell(asking, error.text(), QMessageBox::Information);
        return nullptr;
    }
}

}  // namespace runner
