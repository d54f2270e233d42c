/*
 * Supplies the scripted server, the test database and the client wired to record what it reports.
 * StandIn notes each message it hears and sends back the answers its script holds for that code.
 * ConduitTest copies a database made once per program run, and the client's handlers fill results
 * and events while run() and outcome() keep the event loop turning. The lists grow until a test or
 * outcome() empties them.
 */
#include "fixture.h"

#include "tests/console/editor/currentdatabase.h"

#include <QCoreApplication>

StandIn::StandIn(const QString &name, const std::map<int, QString> &script) : script(script) {
    EXPECT_TRUE(open(name));
    connect(this, &MessageSocket::received, this, &StandIn::answer);
    // A notification carries no message, so it has to be fetched with next().
    connect(this, &MessageSocket::notified, this, [this] { answer(*next()); });
}

void StandIn::answer(const Message &message) {
    // say() sends to whoever spoke last, so this must be set before the answer goes out.
    m_client = message.sender;
    heard += message.text;
    // A code without a script gets an entry with no messages, so the request is noted and stays
    // unanswered.
    say(script[protocolCode(message.text)]);
}

void StandIn::say(const QString &messages) {
    for (const QString &message : messages.split(' ', Qt::SkipEmptyParts))
        message == "die" ? close() : void(send(m_client, message, SendQueued));
}

QString StandIn::codes() const {
    QStringList codes;
    for (const QString &message : heard) codes += message.left(3);
    return codes.join(' ');
}

QString StandIn::heardWith(int code) const {
    // The oldest match wins. A test that wants a later message has to clear heard first.
    for (const QString &message : heard)
        if (protocolCode(message) == code) return message.mid(4);
    return {};
}

static QString fleet() {
    // Both statics live until the program ends, so the tests pay once for making the database, and
    // the folder is removed at exit.
    static const QTemporaryDir folder;
    static const QString path = [] {
        makeCurrentDatabase(folder.path(), "made.mdb");
        Database db = Workspace().open(folder.filePath("made.mdb"));
        db.execute(
            "INSERT INTO Site (SiteId, Name, System, UpdateCrdAftrPoll, ClearTransAftrPoll) VALUES"
            " ('001', 'North Yard', '1', 1, 1), ('002', 'Harbor', '5', 0, 0), ('003', 'Planned', '1', 0, 0)");
        db.execute(
            "INSERT INTO SiteConnectInfo (SiteID, Port, Baud, Parity, Length, StopBits, PreDialStr, "
            "SitePhone,"
            " PostDialStr, LogInName, Password1, Password2, InActiveTimeout) VALUES ('001', '2', '2400', 'E',"
            " '7', '1.5', 'before', '555-0100', 'after', 'sesame', 'open', 'wide', '9')");
        // The columns left out stay null, so this site also tests the client on missing settings.
        db.execute("INSERT INTO SiteConnectInfo (SiteID, Port, LogInName) VALUES ('002', '3', 'ABCDEF')");
        db.execute(
            "INSERT INTO SiteGauge (SiteID, GaugeType, ConnectMethod, GaugePhone, Baud, Parity, Length,"
            " StopBits, Port, SwitchStr, SecCode, SupportsRec) VALUES ('001', 7, 3, '555-0101', '1200', 'O',"
            " '8', '2', '3', 'switch', '123456', 1)");
        // The database is closed before it is compacted into the file that the tests copy.
        db.close();
        compactDatabase(folder.filePath("made.mdb"), folder.filePath("HFW.mdb"));
        return folder.filePath("HFW.mdb");
    }();
    return path;
}

ConduitTest::ConduitTest()
    : server(SocketName::Server, {{200, "522"},
                                  {212, "501"},
                                  {213, "501"},
                                  {204, "501"},
                                  {102, "503 504 505"},
                                  {103, "516"},
                                  {114, "501"},
                                  {115, "501"},
                                  {207, "501"},
                                  {149, "523"},
                                  {112, "501 502;927"}}),
      m_boxes([this](const ShownMessage &message) {
          // answer is read when a box appears, so a test can change it between two commands.
          told += message.text;
          return answer;
      }) {
    // The commands that do work share one course: started, two steps of progress, completed.
    for (const int code : {104, 105, 106, 107, 117, 118, 201}) server.script[code] = "509;WORK 521 521 511";
    // Each test changes its own copy, so an UPDATE does not reach the next test.
    QFile::copy(fleet(), path("HFW.mdb"));
    makeClient();
}

void ConduitTest::makeClient(int second) {
    // The old client has to go first. Assigning the new one directly would build it while the old
    // one still exists.
    client.reset();
    client = std::make_unique<commclient::Conduit>(second);
    client->CommandProcesserOwnerShip = "KELT";
    client->myDataBasePath = folder.path();
    client->myDataBaseName = "HFW.mdb";
    client->myErrDataBase = path("log.mdb");
    const auto note = [this](const char *event) { return [this, event] { events += event; }; };
    client->ComSvrExecutionStatus = [this](const TWComDLL::Result &result) { results += result; };
    client->ComServerBusy = [this](const QString &, bool busy) { events += busy ? "busy" : "free"; };
    client->ComSrvHasBeenLoaded = note("loaded");
    client->ComSrvHasBeenClosed = note("closed");
    client->ComSvrSiteConnected = note("connected");
    client->ComSvrSiteDisconnected = note("disconnected");
    client->ComTerminalOpened = note("terminal");
    client->ComTerminalClosed = note("no-terminal");
    // Both kinds of link note the same words for loaded and closed, and differ in the other
    // events.
    client->HCLoaded = note("loaded");
    client->HCClosed = note("closed");
    client->HCBusyWithCmdFile = [this](const QString &file) { events += file; };
    client->HCFileProcessStatus = [this](bool success) { events += success ? "passed" : "failed"; };
}

TWComDLL::Result ConduitTest::run(const QString &code, const QString &site) {
    client->StartComLink(code, "Skt_Test", site);
    EXPECT_TRUE(results.isEmpty()) << "from inside the call";
    return outcome();
}

TWComDLL::Result ConduitTest::outcome() {
    EXPECT_TRUE(happens([this] { return !results.isEmpty(); }));
    // A command must end once. These turns of the event loop give a wrong second result the time
    // to arrive and be counted.
    for (int turn = 0; turn < 20; ++turn) QCoreApplication::processEvents();
    EXPECT_EQ(results.size(), 1);
    // If nothing came, Status -1 makes the caller's comparison fail instead of reading from an
    // empty list.
    return std::exchange(results, {}).value(0, {.Status = -1});
}

bool ConduitTest::happens(const std::function<bool()> &condition) {
    return waitUntil(condition, 60000);
}

void ConduitTest::write(const QString &name, const QByteArray &content) const {
    QFile file(path(name));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
}

QByteArray ConduitTest::read(const QString &name) const {
    QFile file(path(name));
    // "missing" keeps a file that cannot be opened apart from an empty one.
    return file.open(QFile::ReadOnly) ? file.readAll() : "missing";
}
