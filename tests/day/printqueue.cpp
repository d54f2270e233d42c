/*
 * Runs a private cupsd in a temporary folder and reads back what was printed there. The
 * constructor writes the configuration, starts the server, waits until its socket answers and then
 * sets the environment that leads programs to it. The jobs are found by their number in the spool
 * folder, so nextPrintout takes them strictly in turn. Call lastTicket after nextPrintout, because
 * it reads the ticket of the job counted last.
 */
#include "printqueue.h"

#include "platform/forms/waits.h"

#include <QDir>
#include <QFile>
#include <QLocalSocket>

static void await(const char *what, const std::function<bool()> &condition) {
    if (!waitUntil(condition, 400'000)) throw std::runtime_error(std::string("Waited in vain for ") + what);
}

PrintQueue::PrintQueue() {
    const QStringList folders = {"ServerRoot", "DataDir", "CacheDir", "StateDir", "RequestRoot", "TempDir"};
    // The folders come first, because write() puts its files into ServerRoot.
    for (const QString &folder : folders) QDir(m_folder.path()).mkdir(folder);
    QString places = "FileDevice Yes\n";
    for (const QString &place : folders + QStringList{"Printcap", "AccessLog", "ErrorLog", "PageLog"})
        places += place + ' ' + m_folder.filePath(place) + '\n';
    const QString socket = m_folder.filePath("socket");
    write("cups-files.conf", places);
    // PreserveJobFiles keeps the spooled document after the job is done. Without it nextPrintout
    // could find nothing to read.
    write("cupsd.conf", "Listen " + socket +
                            "\nBrowsing No\nPreserveJobFiles Yes\nDirtyCleanInterval 0\n"
                            "<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n");
    // Both printers discard their output in /dev/null, which FileDevice Yes permits. What is read
    // later is the spooled file.
    write("printers.conf",
          "<DefaultPrinter paper>\nDeviceURI file:///dev/null\nState Idle\nAccepting Yes\n</DefaultPrinter>\n"
          "<Printer office>\nDeviceURI file:///dev/null\nState Idle\nAccepting Yes\n</Printer>\n");
    write("own.types",
          "application/pdf string(0,%PDF)\napplication/octet-stream\napplication/vnd.cups-raw\n");

    m_server.setProcessChannelMode(QProcess::ForwardedChannels);
    m_server.start("/usr/sbin/cupsd", {"-f", "-c", m_folder.filePath("ServerRoot/cupsd.conf"), "-s",
                                       m_folder.filePath("ServerRoot/cups-files.conf")});
    await("the print server", [&] {
        // Reports a server that has ended at once instead of waiting out the time.
        if (m_server.state() == QProcess::NotRunning) throw std::runtime_error("cupsd doesn't run.");
        QLocalSocket probe;
        probe.connectToServer(socket);
        return probe.waitForConnected();
    });
    // Child processes inherit these, so only programs started after this point print here.
    qputenv("CUPS_SERVER", QFile::encodeName(socket));
    qputenv("LPDEST", "paper");
}

PrintQueue::~PrintQueue() {
    m_server.kill();
    m_server.waitForFinished();
}

void PrintQueue::write(const QString &name, const QString &content) const {
    QFile file(m_folder.filePath("ServerRoot/" + name));
    if (file.open(QFile::WriteOnly)) file.write(content.toUtf8());
}

QString PrintQueue::nextPrintout() {
    // Job numbers start at 1 and are padded to five digits: the third call waits for d00003-001.
    const QString job = m_folder.filePath(QString::asprintf("RequestRoot/d%05d-001", ++m_taken));
    await("a printout", [&] { return QFile::exists(job); });  // it gets this name when it is whole
    QProcess reader;
    reader.start("pdftotext", {"-layout", job, "-"});
    // No time limit, in place of QProcess's default of 30 seconds.
    reader.waitForFinished(-1);
    return QString::fromUtf8(reader.readAllStandardOutput());
}

QByteArray PrintQueue::lastTicket() const {
    QFile ticket(m_folder.filePath(QString::asprintf("RequestRoot/c%05d", m_taken)));
    await("a job's ticket", [&] { return ticket.size() > 0; });
    return ticket.open(QFile::ReadOnly) ? ticket.readAll() : QByteArray();
}
