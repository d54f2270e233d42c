#pragma once

#include "platform/database/database.h"

#include <span>

namespace console {

/// Up to sixteen rows of a table of codes to which cards and transactions refer.
struct CodeTable {
    static constexpr int Lines = 16;

    const char *title;
    const char *name;
    const char *codeField;
    const char *code61Field = nullptr;  // the code by which TW6100 controllers know a row
    bool isOfProducts = false;          // with a short name and `AffectsMPG`
    int firstRow = 0;
    int firstFixedLine = Lines;  // from here on the descriptions are the system's own
};
std::span<const CodeTable> codeTables();  // in the order of Configuration::CodeTable

/// Fields that a table doesn't have are empty.
struct CodeRow {
    QString code, code61, description, shortName;
    bool affectsMpg = false;

    bool operator==(const CodeRow &) const = default;
};
using CodeRows = std::vector<CodeRow>;

CodeRows readCodes(const Database &db, const CodeTable &table);
/// Stores what differs from the rows as they were read: all of it, or nothing.
void storeCodes(Database db, const CodeTable &table, const CodeRows &read, const CodeRows &edited);

struct Prompt {
    QString id, words, type, length;
};
/// `idField` is the one by which a kind of controller knows its prompts: "PromptId" or "PId61".
void storePrompt(Database db, const QString &idField, const Prompt &prompt);

}  // namespace console
