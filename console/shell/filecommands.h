#pragma once

#include <QString>

namespace console {

class Commands;
class frmMain;

/// The File and Help menus.
class FileCommands {
public:
    explicit FileCommands(frmMain &main);

private:
    void open();
    void archive();
    void compact();

    frmMain &m_main;
    Commands &m_commands;
};

/// Makes the windows use another main database, which must bear its usual name, and offers to keep its
/// folder as the default one. False: it was refused.
bool useDatabase(const QString &path, frmMain &main);

}  // namespace console
