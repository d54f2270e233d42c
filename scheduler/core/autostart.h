#pragma once

#include <QString>

namespace scheduler {

/// The desktop's autostart entry that starts the scheduler hidden. Each set-up has its own.
class Autostart {
public:
    Autostart(const QString &program, const QString &settingsFile);

    bool isOn() const;
    void turn(bool on);    // Error PermissionDenied where the entry can't be written
    void followProgram();  // an entry that is on comes to name the program where it is now

private:
    QByteArray stored() const;

    QString m_path;
    QByteArray m_execLine;
};

}  // namespace scheduler
