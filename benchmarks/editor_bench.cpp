/*
 * Times opening the record editor and stepping through its sites, with 10 sites and with 10,000.
 * Each measurement first builds a Fleet, which fills a temporary database and points the global
 * database names and workspace at it, and then calls one of the two timing methods, which open
 * console windows of their own. As the globals are shared, only one Fleet can live at a time.
 */
#include "benchmark.h"

#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/recordeditor.h"
#include "platform/forms/datasource.h"
#include "tests/console/editor/currentdatabase.h"

#include <QApplication>
#include <QTemporaryDir>

using namespace console;

/// The record editor with many sites must feel as it does with a few.
class Fleet {
public:
    explicit Fleet(int sites) {
        gDBFolder = withSeparator(m_folder.path());
        gDBName = "HFW.mdb";
        gDBPath = gDBFolder + gDBName;
        makeCurrentDatabase(gDBFolder, gDBName);
        gWorkspace = std::make_unique<Workspace>("MainWS");
        // An id is n written as three digits of base 36: 10 becomes '00A' and 10,000 becomes '7PS'
        // (7 * 1296 + 25 * 36 + 28). The + 1 is there because substr counts from 1. Ids stay
        // distinct up to 46,655 sites.
        gWorkspace->open(gDBPath).execute(
            "WITH RECURSIVE number (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < ?),"
            " sign (s) AS (SELECT '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ')"
            " INSERT INTO Site (SiteId, Name, Address1, City, System)"
            " SELECT substr(s, n / 1296 + 1, 1) || substr(s, n / 36 % 36 + 1, 1) || substr(s, n % 36 + 1, 1),"
            " 'Site ' || n, n || ' Depot Road', 'Springfield', '5' FROM number, sign",
            sites);
    }
    // The workspace has to go first: m_folder removes the files right after this body.
    ~Fleet() { gWorkspace.reset(); }

    double open() {
        double best = 1e9;
        for (int i = 0; i < 5; ++i) {
            // Declared outside the timed work, so that closing the window is not in the figure.
            std::unique_ptr<frmMain> console;
            best = std::min(best, seconds([&] {
                                console = std::make_unique<frmMain>(consoleModules(), RegistryInfo());
                                console->commands().run(Command::mnuViewSite);
                                QApplication::processEvents();
                            }));
        }
        return best;
    }

    double step() {
        frmMain console(consoleModules(), RegistryInfo());
        console.commands().run(Command::mnuViewSite);
        QApplication::processEvents();
        DataSource &sites = console.recordEditor()->source(RecordEditor::Sites);
        constexpr int steps = 200;
        return seconds([&] {
                   for (int i = 0; i < steps; ++i) {
                       // Every tenth step jumps. Step 10 goes to 79,190 % 10,000 = 9,190; with a
                       // count of ten each jump lands on 0 and the nine steps after it reach 9.
                       i % 10 ? sites.moveNext() : sites.moveTo((i * 7919) % sites.count());
                       QApplication::processEvents();
                   }
               }) /
               steps;
    }

private:
    QTemporaryDir m_folder;
};

int main(int argc, char **argv) {
    QTemporaryDir settings;
    qputenv("HALCYON_SETTINGS", settings.filePath("settings.ini").toLocal8Bit());
    QApplication application(argc, argv);
    const auto with = [](int sites, double (Fleet::*work)()) {
        return [=] {
            Fleet fleet(sites);
            return (fleet.*work)();
        };
    };
    return runBenchmarks(
        {{"open_record_editor", 3, ourOwn(with(10, &Fleet::open)), with(10000, &Fleet::open)},
         {"step_through_sites", 3, ourOwn(with(10, &Fleet::step)), with(10000, &Fleet::step)}},
        argc, argv);
}
