#include "messages.h"

#include <QApplication>

namespace {
MessageAnswers::Answer answers;  // set in tests only
}

void showMessage(QWidget *parent, const QString &text, QMessageBox::Icon icon, const QString &title) {
    ask(parent, text, QMessageBox::Ok, icon, title);
}

QMessageBox::StandardButton ask(QWidget *parent, const QString &text, QMessageBox::StandardButtons buttons,
                                QMessageBox::Icon icon, const QString &title,
                                QMessageBox::StandardButton preset) {
    const QString caption = title.isEmpty() ? QGuiApplication::applicationDisplayName() : title;
    if (answers) return answers({text, caption, icon, buttons});

    QMessageBox box(icon, caption, text, buttons, parent ? parent : QApplication::activeWindow());
    box.setTextFormat(Qt::PlainText);
    box.setDefaultButton(preset);
    QApplication::setOverrideCursor(Qt::ArrowCursor);  // also while the program is busy
    const int answer = box.exec();
    QApplication::restoreOverrideCursor();
    return QMessageBox::StandardButton(answer);
}

MessageAnswers::MessageAnswers(Answer answer) : m_previous(std::exchange(answers, std::move(answer))) {}

MessageAnswers::~MessageAnswers() {
    answers = std::move(m_previous);
}
