/*
 * Reads and stores the code tables for an editor that shows them a page at a time. codeTables
 * describes each page, readCodes turns its rows into plain lines, and storeCodes compares the
 * edited lines with those read and writes just the differences. storePrompt does the same service
 * for a single prompt.
 */
#include "codetables.h"

#include "texts/console/config.h"

namespace console {

std::span<const CodeTable> codeTables() {
    // Products take two pages of one table: the second skips CodeTable::Lines rows, exactly what
    // the first one reads.
    static constexpr CodeTable tables[] = {
        {.title = "Card Status", .name = "CardStatus", .codeField = "StatCode", .firstFixedLine = 14},
        {"Products 01-16", "Products", "ProdId", "ProdId61", true},
        {"Products 17-32", "Products", "ProdId", "ProdId61", true, CodeTable::Lines},
        {"Product Restriction", "ProdRestriction", "ProdRestrictCode", "ProdRestrictCode61"},
        {"Quantity Restriction", "QtyRestriction", "QtyRestrictCode", "QtyRestrictCode61"},
    };
    return tables;
}

CodeRows readCodes(const Database &db, const CodeTable &table) {
    CodeRows rows;
    const QString select =
        QString("SELECT * FROM %1 ORDER BY %2 LIMIT ? OFFSET ?").arg(table.name, table.codeField);
    // Fields that a table lacks are left empty or false, so that all pages share one row type.
    for (const Row &row : db.read(select, CodeTable::Lines, table.firstRow))
        rows.push_back({row[table.codeField].toString(),
                        table.code61Field ? row[table.code61Field].toString() : QString(),
                        row["Description"].toString(),
                        table.isOfProducts ? row["Short"].toString() : QString(),
                        table.isOfProducts && row["AffectsMPG"].toBool()});
    return rows;
}

// Lines are paired by position, so edited must have as many lines as read, in the same order. All
// changes are committed together.
void storeCodes(Database db, const CodeTable &table, const CodeRows &read, const CodeRows &edited) {
    Transaction saving(db);
    for (size_t line = 0; line < read.size(); ++line) {
        const CodeRow &before = read[line], &now = edited[line];
        const auto store = [&](const char *field, const Value &was, const Value &value) {
            // This also protects fields that the table doesn't have: they are equal in both lines,
            // so no statement names them.
            if (value == was) return;
            const QString update =
                QString("UPDATE %1 SET %2 = ? WHERE %3 = ?").arg(table.name, field, table.codeField);
            // An emptied value is stored as NULL. If no row has the code any more, the error
            // leaves before the commit.
            if (!db.execute(update, value.isEmpty() ? Value() : value, before.code))
                throw Error(ErrorNumber::RecordDeleted, text(Text::CodeIsGone).arg(before.code));
        };
        store(table.code61Field, before.code61, now.code61);
        store("Description", before.description, now.description);
        store("Short", before.shortName, now.shortName);
        store("AffectsMPG", before.affectsMpg, now.affectsMpg);
    }
    saving.commit();
}

void storePrompt(Database db, const QString &idField, const Prompt &prompt) {
    // If several prompts share an id, just the one with the lowest rowid is changed.
    const QString update =
        "UPDATE Prompts SET Prompt = ?, Type = ?, Length = ?"
        " WHERE rowid = (SELECT min(rowid) FROM Prompts WHERE %1 = ?)";
    if (!db.execute(update.arg(idField), prompt.words, prompt.type, prompt.length, prompt.id))
        throw Error(ErrorNumber::RecordDeleted, text(Text::CodeIsGone).arg(prompt.id));
}

}  // namespace console
