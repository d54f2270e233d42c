#pragma once

#include <QProcess>
#include <QTemporaryDir>

/// A print server of the test's own, with the default printer "paper" and another, "office". It keeps its
/// jobs. The programs that are started afterwards print there.
class PrintQueue {
public:
    PrintQueue();
    ~PrintQueue();

    QString nextPrintout();         // its text; waits for it
    QByteArray lastTicket() const;  // of that printout: its printer and options, among binary codes

private:
    void write(const QString &name, const QString &content) const;

    QTemporaryDir m_folder;
    QProcess m_server;
    int m_taken = 0;
};
