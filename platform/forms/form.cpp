#include "form.h"

#include "desktop.h"

#include <QKeyEvent>
#include <QScreen>

Closing whoCloses(const QCloseEvent &event) {
    if (isEnding()) return Closing::BySessionEnd;
    return event.spontaneous() ? Closing::ByOperator : Closing::ByProgram;
}

Form::Form(const QString &name, const QString &title, QWidget *parent) : QDialog(parent) {
    setObjectName(name);
    setWindowTitle(title);
}

void Form::setContent(const LayoutItem &content) {
    m_fields = layOut(this, content);
}

void Form::setVisible(bool visible) {
    // Qt would limit a window without a size of its own to two thirds of the screen, and place it too high by
    // the height of its title bar.
    if (visible && !testAttribute(Qt::WA_Resized)) resize(sizeHint().boundedTo(screen()->availableSize()));
    QDialog::setVisible(visible);
}

void Form::done(int result) {
    if (!isVisible() || mayClose(m_closing)) QDialog::done(result);
}

void Form::closeEvent(QCloseEvent *event) {
    m_closing = whoCloses(*event);
    QDialog::closeEvent(event);  // calls done()
    m_closing = Closing::ByProgram;
}

void Form::keyPressEvent(QKeyEvent *event) {
    if (event->key() != Qt::Key_Escape) QDialog::keyPressEvent(event);  // Esc is the cancel button's
}
