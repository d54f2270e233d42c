/*
 * Starts the console on a fresh copy of a database that is prepared once per program run. The
 * globals name the copy before openConsole() uses them, and m_other opens the same file a second
 * time, so that a test can change rows behind the console's back. openConsole() may run again
 * after main has been reset, which shows what the settings preserve.
 */
#include "editorfixture.h"

#include "console/shell/common.h"
#include "console/shell/globals.h"
#include "console/shell/systemsettings.h"
#include "currentdatabase.h"

using namespace console;

namespace {
constexpr const char *sites =
    "INSERT INTO Site (SiteId, Name, City, Phone1, System, FuelProvId) VALUES"
    " ('001', 'North', 'Salem', '555-0101', '5', 2), ('002', 'South', 'Albany', '555-0102', '5', NULL)";

/// Made once for all tests of the program.
QString currentDatabase() {
    static QTemporaryDir folder;
    const QString path = folder.filePath("HFW.mdb");
    if (QFile::exists(path)) return path;

    makeCurrentDatabase(folder.path(), "HFW.mdb");
    Database db = Workspace().open(path);
    db.execute(sites);
    db.execute("INSERT INTO SiteConnectInfo (SiteID, SitePhone) VALUES ('001', '9W5550100'), ('002', NULL)");
    db.execute("INSERT INTO FuelProviders (FuelProvId, Name) VALUES (2, 'Cascade Oil'), (1, 'Valley Fuel')");
    return path;
}
}  // namespace

EditorTest::EditorTest()
    : m_answers([this](const ShownMessage &message) {
          messages << message.text;
          // A box that offers No is a question and gets the test's answer; others are simply
          // confirmed.
          return message.buttons & QMessageBox::No ? answer : QMessageBox::Ok;
      }) {
    gDBFolder = withSeparator(folder.path());
    gDBName = "HFW.mdb";
    gDBPath = gDBFolder + gDBName;
    gErrDBPath = gDBFolder + "HFWErr.mdb";
    copyDatabase(currentDatabase(), gDBPath);
    m_other = std::make_unique<Workspace>();
    setErrorHandlers([](const Error &error, const QString &) { ShowErrorAndLog(error); }, writeToErrorLog);
    openConsole();
}

EditorTest::~EditorTest() {
    // The windows work on gWorkspace, so they have to go first.
    main.reset();
    gWorkspace.reset();
}

void EditorTest::openConsole() {
    gWorkspace = std::make_unique<Workspace>("MainWS");
    // Flags from an earlier console in the same program would otherwise carry over.
    SystemSettingsFlags = {};
    InitSystemSettings();
    main = std::make_unique<frmMain>(consoleModules(), RegistryInfo());
    main->show();
    main->commands().run(Command::mnuViewSite);
    editor = dynamic_cast<frmtabs *>(main->recordEditor());
    EXPECT_TRUE(QTest::qWaitForWindowActive(editor));
}

Database EditorTest::database() const {
    return m_other->open(gDBPath);
}

void EditorTest::enter(QWidget *field, const QString &text) {
    field->setFocus();
    // Key presses select and clear the text, so this works for one-line and longer fields alike.
    QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(field, Qt::Key_Delete);
    QTest::keyClicks(field, text);
}

void EditorTest::clickRow(int row) const {
    Grid &grid = editor->grid(editor->currentTab());
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {},
                      grid.visualRect(grid.model()->index(row, 1)).center());
}
