/*
 * Hands a text file to the desktop's viewer, or shows its end in a read-only window when there is
 * none or it can't be asked. The association is queried first, because the result of opening a
 * file says nothing about whether a viewer exists. Only the fallback reads the file here.
 */
#include "textviewer.h"

#include "form.h"
#include "platform/system/files.h"

#include <QApplication>
#include <QDesktopServices>
#include <QFile>
#include <QFileInfo>
#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QProcess>
#include <QStringDecoder>
#include <QUrl>

namespace {
/// Opening a file reports success as soon as the desktop has been asked.
bool desktopHasViewer() {
    QProcess query;
    query.start("xdg-mime", {"query", "default", "text/plain"});
    // A missing xdg-mime, or one that takes longer than two seconds, counts as no viewer.
    return query.waitForFinished(2000) && !query.readAllStandardOutput().trimmed().isEmpty();
}

/// Of a long log the newest lines.
QString textOf(QFile &file) {
    constexpr qint64 most = 2 << 20;
    QString notice;
    if (file.size() > most) {
        file.seek(file.size() - most);
        // The seek usually lands inside a line, so the rest of that line is dropped.
        file.readLine();
        notice = "(Earlier lines are in " + file.fileName() + ".)\n";
    }
    // The limit holds here too, as a log may grow while it is read.
    const QByteArray bytes = file.read(most);
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(bytes);
    // The decoder knows of errors only after the conversion to QString above. One invalid sequence
    // makes the whole text Latin-1, where every byte has a character.
    return notice + (utf8.hasError() ? QString::fromLatin1(bytes) : text);
}

class TextViewer : public Form {
public:
    // The active modal window goes in as the parent, since a modal dialog blocks windows that are
    // not its children.
    TextViewer(const QString &title, const QString &text)
        : Form("frmTextViewer", title, QApplication::activeModalWidget()) {
        auto *view = new QPlainTextEdit(text);
        view->setReadOnly(true);
        view->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
        view->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
        view->moveCursor(QTextCursor::End);
        setContent(column({view, buttons({cancelButton("cmdClose", "&Close")})}));
        // Closing deletes the viewer, which is why openTextFile() keeps no pointer to it.
        setAttribute(Qt::WA_DeleteOnClose);
        resize(780, 520);
    }
};
}  // namespace

void openTextFile(const QString &path) {
    if (!fileExists(path)) return showMessage(nullptr, "There is no file " + path + " yet.");
    QFile file(actualPath(path));
    if (desktopHasViewer() && QDesktopServices::openUrl(QUrl::fromLocalFile(file.fileName()))) return;
    if (!file.open(QIODevice::ReadOnly))
        return showMessage(nullptr, file.fileName() + ": " + file.errorString(), QMessageBox::Warning);
    (new TextViewer(QFileInfo(file).fileName(), textOf(file)))->show();
}
