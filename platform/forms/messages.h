#pragma once

#include <functional>
#include <QMessageBox>

/// Message boxes and questions, titled with the application's name unless a title is given.
/// Every window of the system asks through these, so that a test can answer.

void showMessage(QWidget *parent, const QString &text, QMessageBox::Icon icon = QMessageBox::Information,
                 const QString &title = {});

QMessageBox::StandardButton ask(QWidget *parent, const QString &text,
                                QMessageBox::StandardButtons buttons = QMessageBox::Yes | QMessageBox::No,
                                QMessageBox::Icon icon = QMessageBox::Question, const QString &title = {},
                                QMessageBox::StandardButton preset = QMessageBox::NoButton);

/// A question with Yes and No that an Enter too many answers with No. True: Yes.
bool confirm(QWidget *parent, const QString &question, QMessageBox::Icon icon = QMessageBox::Question,
             const QString &title = {});

/// Asks whether edits should be saved: Yes, No, or Cancel where the operator pressed Esc or the close box.
/// Only No may discard them.
QMessageBox::StandardButton askToSave(QWidget *parent, const QString &question);

/// In a test: receives each box instead of the operator, for as long as the object lives.
struct ShownMessage {
    QString text;
    QString title;
    QMessageBox::Icon icon;
    QMessageBox::StandardButtons buttons;
};
class MessageAnswers {
public:
    using Answer = std::function<QMessageBox::StandardButton(const ShownMessage &)>;
    explicit MessageAnswers(Answer answer);
    ~MessageAnswers();
    MessageAnswers(const MessageAnswers &) = delete;

private:
    Answer m_previous;
};
