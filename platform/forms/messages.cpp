/*
 * Puts up modal message boxes and returns the button that was chosen. The public functions only
 * settle buttons, icon and preset, and all lead to showBox(), which asks a test's answers first,
 * then refuses by itself while the program ends, and only otherwise runs a box. Each
 * MessageAnswers keeps the answers set before it and puts them back when it goes, so nested ones
 * must go in reverse order.
 */
#include "messages.h"

#include "desktop.h"
#include "operation.h"

#include <QAbstractButton>
#include <QApplication>
#include <QIcon>

namespace {
MessageAnswers::Answer answers;  // set in tests only

const char *iconName(QMessageBox::Icon icon) {
    // Indexed by QMessageBox::Icon, from NoIcon = 0 to Question = 4, so the order must stay.
    // NoIcon gives null, and showBox() then sets no picture.
    constexpr const char *names[] = {nullptr, "information", "warning", "critical", "question"};
    return names[icon];
}

/// What a box answers for an operator who can't, because the program ends: whatever changes least.
QMessageBox::StandardButton refusal(QMessageBox::StandardButtons buttons) {
    // The order decides: Yes, No and Cancel give Cancel, Yes and No give No. Without any of the
    // three it is Ok, whether or not the box has that button.
    for (const auto button : {QMessageBox::Cancel, QMessageBox::Abort, QMessageBox::No})
        if (buttons & button) return button;
    return QMessageBox::Ok;
}

/// The answer of the key Esc and the close box may be one that has no button in sight.
QMessageBox::StandardButton showBox(QWidget *parent, ShownMessage message, QMessageBox::StandardButton preset,
                                    QMessageBox::StandardButton escape = QMessageBox::NoButton) {
    if (message.title.isEmpty()) message.title = QGuiApplication::applicationDisplayName();
    if (answers) return answers(message);
    if (isEnding()) return refusal(message.buttons | escape);

    const Operation operation;  // keeps the parent alive
    QMessageBox box(message.icon, message.title, message.text, message.buttons | escape,
                    parent ? parent : QApplication::activeWindow());
    if (const char *icon = iconName(message.icon))
        box.setIconPixmap(
            QIcon(QString(":/icons/messages/%1.svg").arg(icon)).pixmap({40, 40}, box.devicePixelRatio()));
    for (QAbstractButton *button : box.buttons()) button->setIcon({});
    box.setTextFormat(Qt::PlainText);
    box.setDefaultButton(preset);
    // Where Ok and Help are the only buttons, Qt finds none for Esc by itself.
    if (message.buttons & QMessageBox::Help) box.setEscapeButton(QMessageBox::Ok);
    // Esc can only give a button that the box has, so this one was added with the others and is
    // just hidden.
    if (escape) {
        box.setEscapeButton(escape);
        box.button(escape)->hide();
    }
    QApplication::setOverrideCursor(Qt::ArrowCursor);  // also while the program is busy
    const int answer = box.exec();
    QApplication::restoreOverrideCursor();
    if (answer == QMessageBox::NoButton) return refusal(message.buttons | escape);  // ended by exit()
    return QMessageBox::StandardButton(answer);
}
}  // namespace

void showMessage(QWidget *parent, const QString &text, QMessageBox::Icon icon, const QString &title) {
    ask(parent, text, QMessageBox::Ok, icon, title);
}

QMessageBox::StandardButton ask(QWidget *parent, const QString &text, QMessageBox::StandardButtons buttons,
                                QMessageBox::Icon icon, const QString &title,
                                QMessageBox::StandardButton preset) {
    return showBox(parent, {text, title, icon, buttons}, preset);
}

bool confirm(QWidget *parent, const QString &question, QMessageBox::Icon icon, const QString &title) {
    return ask(parent, question, QMessageBox::Yes | QMessageBox::No, icon, title, QMessageBox::No) ==
           QMessageBox::Yes;
}

QMessageBox::StandardButton askToSave(QWidget *parent, const QString &question) {
    // With Cancel as the hidden button, Esc differs from No, and so does the refusal while the
    // program ends.
    return showBox(parent, {question, {}, QMessageBox::Question, QMessageBox::Yes | QMessageBox::No},
                   QMessageBox::Yes, QMessageBox::Cancel);
}

MessageAnswers::MessageAnswers(Answer answer) : m_previous(std::exchange(answers, std::move(answer))) {}

MessageAnswers::~MessageAnswers() {
    answers = std::move(m_previous);
}
