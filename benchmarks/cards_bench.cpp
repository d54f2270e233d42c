/*
 * Measures the import of a card backup and the making of card update files for a hundred thousand
 * cards, each against bare work with SQLite and files. Each measure makes a LargeFleet of its own,
 * so none meets the rows that another has left. Importing and flagging, where a measure needs them
 * as preparation, are done before the clock starts.
 */
#include "baredatabase.h"
#include "benchmark.h"
#include "converter/cards/cardupdate.h"
#include "converter/cards/textimport.h"
#include "platform/system/wholefile.h"
#include "tests/converter/fleetdatabase.h"

#include <unistd.h>
#include <array>
#include <QApplication>
#include <QFile>

namespace {
constexpr int cards = 100'000, sites = 10;

// Turns an error number other than 0 into an exception, so that a failed import or build yields no
// figure.
void check(const ImportResult &result) {
    if (result.errNumber) throw Error(result.errNumber, result.errText);
}

/// Ten sites of all layouts, and a card backup with a thousand accounts.
class LargeFleet : public FleetDatabase {
public:
    LargeFleet() {
        for (const char *statement :
             {"DELETE FROM Card", "DELETE FROM Site", "UPDATE SystemSettings SET UseAcctsOnSys = TRUE"})
            open().execute(statement);
        // Sites 100 to 109 take the three layouts in turn: 103 gets 1 again, 104 gets 3.
        for (int site = 0; site < sites; ++site)
            open().execute("INSERT INTO Site (SiteId, System) VALUES (?, ?)", 100 + site,
                           std::array{1, 3, 7}[site % 3]);
        QByteArray backup = "SITE/abcdghijklmnqrstu-vwxyz/\r\n";
        // The third part of a record changes with every hundredth card: card 250 has the number
        // 70000250 and 1002 there, and the last card has 1999.
        for (int i = 0; i < cards; ++i)
            backup += QString::asprintf(
                          "%d/00010011/%04d/12312040/000500/000050/%04d/%06d/01/02/03/UNIT%d/000000/"
                          "000000/0/00/00/0/10111111/O123///AB/\r\n",
                          70'000'000 + i, 1000 + i / 100, i % 10'000, i, i)
                          .toLatin1();
        write("bc100", backup + "//\r\n");
        sync();
    }

    void import() { check(ImportCardsAndAccounts(job("bc100"), m_progress)); }
    // The constructor has emptied the Card table, so the import must come before the flags, or
    // there would be nothing to flag.
    void flagAll() {
        import();
        open().execute("UPDATE Card SET \"Update\" = TRUE");
        sync();
    }
    void build() { check(CreateCardUpdate(job(), {}, m_progress)); }

private:
    Progress m_progress;
};

double buildTime() {
    LargeFleet fleet;
    fleet.flagAll();
    return seconds([&] { fleet.build(); });
}

/// Reads the cards once, and writes as many bytes as their files have.
double readAndWriteTime() {
    LargeFleet fleet;
    fleet.flagAll();
    fleet.build();
    // The file that a real build made for site 100 lends its bytes to all ten bare files.
    const QByteArray content = readWholeFile(fleet.folder() + "/CU100");
    return seconds([&] {
        require(BareDatabase(fleet.job().database()).read("SELECT * FROM Card") == cards,
                "Cards are missing.");
        for (int site = 0; site < sites; ++site) {
            QFile file(fleet.folder() + "/bare" + QString::number(site));
            // flush only hands the bytes to the system; fsync waits until they are on the disk, so
            // the time includes that.
            require(file.open(QIODevice::WriteOnly) && file.write(content) > 0 && file.flush() &&
                        fsync(file.handle()) == 0,
                    "A file was not written.");
        }
    });
}

double importTime() {
    LargeFleet fleet;
    return seconds([&] { fleet.import(); });
}

double insertionTime() {
    // Only the source is imported. The target's Card table stays empty, as the constructor leaves
    // it.
    LargeFleet source, target;
    source.import();
    return bareInsertionTime(source.job().database(), target.job().database(), "Card", "TRUE");
}
}  // namespace

int main(int argc, char *argv[]) {
    QApplication application(argc, argv);
    return runBenchmarks({{"card_update_files", 3, bare(readAndWriteTime), buildTime},
                          {"import_cards", 3, bare(insertionTime), importTime}},
                         argc, argv);
}
