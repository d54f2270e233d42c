/*
 * Turns a text into a Query: a bare table name is taken as it stands, a plain SELECT on one table
 * is split into its parts, and other SELECTs are refused.
 */
#include "query.h"

#include "platform/system/error.h"

#include <QRegularExpression>

Query Query::of(const QString &text) {
    constexpr auto options =
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption;
    // White space must follow the word, so that a table called Selection still counts as a name.
    static const QRegularExpression isSelect(R"(^\s*(SELECT|WITH)\s)", options);
    static const QRegularExpression plain(
        R"(^\s*SELECT\s+(?<fields>\*|(?<name>\w+|"[^"]+"|\[[^\]]+\])(\s*,\s*(?&name))*))"
        R"(\s+FROM\s+(?<table>(?&name))(\s+WHERE\s+(?<where>.+?))?(\s+ORDER\s+BY\s+(?<order>[^\d\s].*?))?\s*$)",
        options);

    if (!text.contains(isSelect)) return {text};
    const QRegularExpressionMatch parts = plain.match(text);
    if (!parts.hasMatch())
        throw Error(ErrorNumber::StatementFailed, "These are not the records of one table: " + text);
    QString table = parts.captured("table");
    // Only the table loses its quotes: [Card] becomes Card.
    if (table.startsWith('"') || table.startsWith('[')) table = table.sliced(1).chopped(1);
    return {table, parts.captured("where"), parts.captured("order"), {}, parts.captured("fields")};
}
