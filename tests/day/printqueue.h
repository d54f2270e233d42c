#pragma once

#include <QProcess>
#include <QTemporaryDir>

/// A print server of the test's own, with a default printer that keeps its jobs. The programs that are
/// started afterwards print there.
class PrintQueue {
public:
    PrintQueue();
    ~PrintQueue();

    QString nextPrintout();  // its text; waits for it

private:
    void write(const QString &name, const QString &content) const;

    QTemporaryDir m_folder;
    QProcess m_server;
    int m_taken = 0;
};
