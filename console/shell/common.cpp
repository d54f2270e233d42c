#include "common.h"

#include "globals.h"
#include "mainwindow.h"
#include "platform/files.h"
#include "platform/forms/messages.h"
#include "platform/schema.h"
#include "platform/settings.h"
#include "recordeditor.h"

#include <QApplication>
#include <QDesktopServices>
#include <QScreen>
#include <QUrl>

const Texts &texts() {
    static const Texts texts("hfw");
    return texts;
}

void ShowStatusText(const QString &status, bool wait) {
    if (status.isEmpty()) QApplication::restoreOverrideCursor();
    RecordEditor *editor = gMainForm ? gMainForm->recordEditor() : nullptr;
    if (!editor) return;
    if (status.isEmpty())
        editor->setStatusText(text(898));
    else
        editor->setStatusText(wait ? status + text(899) : status);
}

static QString errorMessage(const QString &number, const QString &description, bool mentionLog) {
    QString message = text(894) + "\n\n" + text(895) + number + "\n" + text(896) + description;
    if (mentionLog) message += "\n\n" + text(897);
    return message;
}

static void endWaiting() {
    while (QApplication::overrideCursor()) QApplication::restoreOverrideCursor();
    QApplication::beep();
}

void ShowErrorAndLog(const Error &error, bool mentionLog) {
    endWaiting();
    showMessage(QApplication::activeWindow(),
                errorMessage(QString::number(error.number()), error.text(), mentionLog),
                QMessageBox::Warning);
}

void ShowErrorAndLog(const QString &number, const QString &description, bool mentionLog) {
    endWaiting();
    const QString message = errorMessage(number, description, mentionLog);
    if (!mentionLog || description.isEmpty())
        showMessage(QApplication::activeWindow(), message, QMessageBox::Warning);
    else if (ask(QApplication::activeWindow(), message) == QMessageBox::Yes)
        openTextFile(gDBFolder + "TextLog.Txt");
}

void reportError(const Error &error, const QString &source) {
    ShowErrorAndLog(error);
    logError(error, source);
}

void openTextFile(const QString &path) {
    const QString file = actualPath(path);
    if (fileExists(file) && QDesktopServices::openUrl(QUrl::fromLocalFile(file))) return;
    showMessage(QApplication::activeWindow(), "Cannot open " + file + ".", QMessageBox::Warning);
}

bool CanOpenDatabase(const QString &path, const QString &table) {
    try {
        Workspace workspace("Test");
        return Schema(workspace.open(path, Workspace::ReadOnly)).hasTable(table);
    } catch (const Error &) {
        return false;
    }
}

constexpr int TwipsPerPixel = 15;
static const QString ConsoleKey = "Software\\Tarnwell\\Halcyon\\HFW";

void restorePlace(QWidget *window, const QString &name, QPoint preset) {
    const Settings settings(ConsoleKey);
    const QPoint place = QPoint(qRound(settings.text(name + "Left", QString::number(preset.x())).toDouble()),
                                qRound(settings.text(name + "Top", QString::number(preset.y())).toDouble())) /
                         TwipsPerPixel;
    if (QApplication::screenAt(place)) window->move(place);  // else the screen it stood on is gone
}

void savePlace(const QWidget *window, const QString &name) {
    if (window->isMinimized()) return;
    Settings settings(ConsoleKey);
    settings.set(name + "Left", window->x() * TwipsPerPixel);
    settings.set(name + "Top", window->y() * TwipsPerPixel);
}
