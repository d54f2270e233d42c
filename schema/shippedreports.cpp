/*
 * Goes through the CannedControl rows of the shipped database, opened read-only, and brings report
 * names and card filters into the given one, writing only where they differ.
 */
#include "shippedreports.h"

#include "platform/system/files.h"

namespace schema {

void addShippedReports(Database db) {
    const Database shipped = Workspace().open(programFolder() + "hfwtmplt.dat", Workspace::ReadOnly);
    for (const Row &report : shipped.read("SELECT * FROM CannedControl ORDER BY key")) {
        const Value name = report["RptName"], filter = report["CardFilter"];
        // Asked first, so that a usual start writes nothing and waits for no other writer.
        if (db.value("SELECT 1 FROM CannedControl WHERE RptName = ? AND CardFilter IS ?", name, filter) == 1)
            continue;
        Transaction change(db);
        // The update comes first: where a row has this name, only its CardFilter changes. The
        // insert runs only if no row was updated.
        if (!db.execute("UPDATE CannedControl SET CardFilter = ? WHERE RptName = ?", filter, name))
            db.execute(
                "INSERT INTO CannedControl (RptName, MenuItem, GuiLink, CardFilter, Act, ReportRemoved)"
                " VALUES (?1, ?2, ?3, ?4, ?1 LIKE 'Activity%', FALSE)",
                name, report["MenuItem"], report["GuiLink"], filter);
        change.commit();
    }
}

}  // namespace schema
