#include "form.h"

#include <QGuiApplication>
#include <QKeyEvent>

Closing whoCloses(const QCloseEvent &event) {
    if (qApp->isSavingSession()) return Closing::BySessionEnd;
    return event.spontaneous() ? Closing::ByOperator : Closing::ByProgram;
}

Form::Form(const QString &name, const QString &title, QWidget *parent) : QDialog(parent) {
    setObjectName(name);
    setWindowTitle(title);
}

void Form::setContent(const LayoutItem &content) {
    m_fields = layOut(this, content);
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
