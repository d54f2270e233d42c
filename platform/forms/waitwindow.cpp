/*
 * Builds a modal notice of two centred labels, which tell() fills and then shows through
 * showNow(). As that waits for the painting, for a second at most, the caller may block the event
 * loop afterwards.
 */
#include "waitwindow.h"

#include "waits.h"

#include <QLabel>
#include <QVBoxLayout>

static QLabel *line(const char *name, bool stressed) {
    auto *label = new QLabel;
    label->setObjectName(name);
    label->setAlignment(Qt::AlignCenter);
    label->setMinimumWidth(260);
    QFont font = label->font();
    if (stressed) {
        font.setPointSize(12);
        font.setBold(true);
    }
    label->setFont(font);
    return label;
}

// Each line is stressed unless the other alone is meant, so BothLines makes both bold. The window
// flags leave a title bar without a close button.
WaitWindow::WaitWindow(const QString &name, Stress stress)
    : QDialog(nullptr, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint),
      m_work(line("lblLabel0", stress != LowerLine)),
      m_lowerLine(line("lblLabel1", stress != UpperLine)) {
    setObjectName(name);
    setModal(true);
    auto *lines = new QVBoxLayout(this);
    // The window follows the size of its texts, and shrinks when the lower line is hidden.
    lines->setSizeConstraint(QLayout::SetFixedSize);
    lines->setContentsMargins(36, 20, 36, 20);
    lines->setSpacing(10);
    lines->addWidget(m_work);
    lines->addWidget(m_lowerLine);
}

void WaitWindow::tell(const QString &work, const QString &lowerLine) {
    m_work->setText(work);
    m_lowerLine->setText(lowerLine);
    m_lowerLine->setHidden(lowerLine.isEmpty());
    showNow(this);
}
