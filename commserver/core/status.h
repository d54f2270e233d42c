#pragma once

#include <QObject>

namespace commserver {

/// What the server tells its operator; the status window and the tray icon listen. Dialogues tell
/// their progress from their own thread.
class Status : public QObject {
    Q_OBJECT
signals:
    void batchMode(bool on);  // the status window doesn't show itself
    void showable(bool on);   // false hides it at once
    void calling(const QString &site, bool direct, int attempt);
    void opened(const QString &site);  // the port is open: the tray icon shows
    void dialing(const QString &phone);
    void online(const QString &site, const QString &settings, const QString &modemPort = {});
    void progress(const QString &text);
    void done();  // an operation has ended: back to the connected state
    void closed();
};

}  // namespace commserver
