/*
 * Shows a frameless message during an update: tell() changes the text and returns, while finish()
 * shows a last text that goes away by itself.
 */
#include "pleasewait.h"

#include "platform/forms/waits.h"

#include <QLabel>
#include <QTimer>
#include <QVBoxLayout>

namespace schema {

PleaseWait::PleaseWait()
    : QDialog(nullptr, Qt::Tool | Qt::FramelessWindowHint),
      m_text(new QLabel),
      m_wait(new QLabel("Please Wait ...")) {
    setObjectName("frmPleaseWait");
    m_text->setObjectName("lblLabel0");
    m_wait->setObjectName("lblLabel1");
    auto *border = new QFrame;
    border->setFrameStyle(QFrame::Box | QFrame::Plain);
    auto *around = new QVBoxLayout(this);
    around->setContentsMargins(0, 0, 0, 0);
    around->addWidget(border);

    auto *layout = new QVBoxLayout(border);
    layout->setContentsMargins(40, 28, 40, 28);
    layout->setSpacing(16);
    QFont large = font();
    large.setPointSize(12);
    large.setBold(true);
    for (QLabel *label : {m_text, m_wait}) {
        label->setFont(large);
        label->setAlignment(Qt::AlignCenter);
        label->setMinimumWidth(380);
        layout->addWidget(label);
    }
}

void PleaseWait::tell(const QString &text) {
    m_text->setText(text);
    showNow(this);
}

void PleaseWait::finish(const QString &text) {
    m_text->setText(text);
    m_wait->hide();
    // Hidden first because tell() may have left the window open; exec() then shows it again as a
    // modal dialog and blocks. The timer's hide() ends that loop, so finish() returns after about
    // two seconds.
    hide();
    QTimer::singleShot(2000, this, &QWidget::hide);
    exec();
}

}  // namespace schema
