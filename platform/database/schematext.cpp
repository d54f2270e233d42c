/*
 * Builds tables, rows, queries, relations and properties from a text definition, and converts
 * relations to and from their line of text. build() feeds the lines to a Builder inside one
 * transaction; a line without indentation ends the part before it and begins another, and indented
 * lines add to the current part. Words splits a line for the read functions, while rows go through
 * cells(), since their values may contain spaces. Errors thrown on the way get the number of the
 * line that the Builder holds at that moment.
 */
#include "schematext.h"

#include "schemaedit.h"
#include "schemasql.h"

#include <array>
#include <QRegularExpression>

namespace {
// The position of a name here is cast to FieldType, so the order must be that of the enumeration.
constexpr std::array typeNames = {"YesNo",  "Byte",     "Integer", "Long", "Counter",
                                  "Double", "DateTime", "Text",    "Memo", "Binary"};

template <class... Names>
[[noreturn]] void refuse(const char *text, const Names &...names) {
    fail(ErrorNumber::StatementFailed, text, names...);
}

// Anything but letters, digits and underscores is quoted, and so is an empty word, which would
// otherwise vanish from the line.
QString quotedWord(const QString &word) {
    static const QRegularExpression plain("^\\w+$", QRegularExpression::UseUnicodePropertiesOption);
    return plain.match(word).hasMatch() ? word : quotedName(word);
}

QString unquoted(const QString &text) {
    if (text.size() < 2 || !text.startsWith('"') || !text.endsWith('"')) return text;
    return text.mid(1, text.size() - 2).replace(QLatin1String("\"\""), QLatin1String("\""));
}

/// The words of a line, one after the other.
class Words {
public:
    explicit Words(const QString &line) {
        // A quoted text with its doubled quotes is one word, as is a comma or a bar. The last
        // choice matches a lone quotation mark, which is reached where the closing one is missing.
        static const QRegularExpression word(R"re("(?:[^"]|"")*"|[,|]|[^\s,|"]+|")re");
        for (auto matches = word.globalMatch(line); matches.hasNext();) m_words << matches.next().captured();
        if (m_words.contains("\"")) refuse("A quotation mark is missing.");
    }

    bool atEnd() const { return m_words.isEmpty(); }
    // Words keep their quotation marks until next() removes them, so a quoted "required" or "," is
    // not taken for a keyword or separator.
    bool take(const char *word) {
        if (atEnd() || m_words.first() != QLatin1String(word)) return false;
        m_words.removeFirst();
        return true;
    }
    QString next(const char *what) {
        if (atEnd()) refuse("%1 is missing.", QLatin1String(what));
        return unquoted(m_words.takeFirst());
    }
    // Reads at least one name and goes on while a separator follows: "Name, AcctNum" gives two
    // names and leaves the words behind them.
    QStringList names(const char *what, const char *separator = ",") {
        QStringList names{next(what)};
        while (take(separator)) names << next(what);
        return names;
    }
    int number(const char *what) {
        bool ok;
        const QString word = next(what);
        const int number = word.toInt(&ok);
        if (!ok) refuse("\"%1\" is no number.", word);
        return number;
    }
    void end() const {
        if (!atEnd()) refuse("\"%1\" is not expected here.", m_words.first());
    }

private:
    QStringList m_words;
};

FieldType readType(Words &words) {
    const QString name = words.next("The type");
    const auto type = std::find(typeNames.begin(), typeNames.end(), name);
    if (type == typeNames.end()) refuse("There is no field type \"%1\".", name);
    return FieldType(type - typeNames.begin());
}

FieldDef readField(Words &words) {
    // Items in braces are evaluated from left to right, so the name is read before the type.
    // Arguments of a function call would not guarantee that order.
    FieldDef field{words.next("The name"), readType(words)};
    if (field.type == FieldType::Text) field.size = words.number("The size");
    while (!words.atEnd()) {
        if (words.take("required"))
            field.required = true;
        else if (words.take("nonempty"))
            field.allowEmpty = false;
        else if (words.take("default"))
            field.defaultValue = words.next("The default");
        else if (words.take("rule"))
            field.rule = words.next("The rule");
        else if (words.take("description"))
            field.description = words.next("The description");
        else
            words.end();
    }
    return field;
}

IndexDef readIndex(Words &words, bool unique, bool primary) {
    return {words.next("The name"), words.names("The field"), unique, primary};
}

RelationDef readRelation(Words &words) {
    RelationDef relation;
    relation.name = words.next("The name");
    relation.table = words.next("The table");
    relation.fields = words.names("The field");
    if (!words.take("->")) refuse("\"->\" is missing.");
    relation.foreignTable = words.next("The table");
    relation.foreignFields = words.names("The field");
    if (words.take("cascade")) {
        // With neither word behind "cascade" both are false, which turns both kinds on. With
        // "update" the deletion stays off, and the other way round.
        const bool onlyUpdate = words.take("update"), onlyDelete = !onlyUpdate && words.take("delete");
        relation.updateCascade = !onlyDelete;
        relation.deleteCascade = !onlyUpdate;
    }
    words.end();
    return relation;
}

// Splits a row at the bars outside quotes and trims the blanks around the cells. The quotation
// marks stay, so that addRow() can tell "" from an empty cell.
QStringList cells(const QString &line) {
    static const QRegularExpression cell(R"re(\s*("(?:[^"]|"")*"|[^|]*?)\s*(\||$))re");
    QStringList cells;
    for (qsizetype at = 0;;) {
        const auto match = cell.match(line, at, QRegularExpression::NormalMatch,
                                      QRegularExpression::AnchorAtOffsetMatchOption);
        cells << match.captured(1);
        // The second group is the bar, or empty at the end of the line. A bar at the very end is
        // thus followed by one more, empty cell.
        if (match.captured(2).isEmpty()) return cells;
        at = match.capturedEnd();
    }
}

/// Reads a definition line by line and makes each part as soon as it is complete.
class Builder {
public:
    explicit Builder(const Database &db) : m_db(db), m_schema(db) {}

    // The line must not be empty, as its first character is looked at; build() leaves out blank
    // lines.
    void read(int number, const QString &line) {
        if (!line.front().isSpace()) {
            // The part before is made first, so that the new one can refer to it, as "rows" does
            // to the table just above. The new number is set afterwards, so that an error in
            // finish() is not put down to this line.
            finish();
            m_line = m_partLine = number;
            return begin(line);
        }
        m_line = number;
        switch (m_part) {
            case Part::Table:
                return readTableLine(line);
            case Part::Rows:
                return addRow(line);
            case Part::Query:
                m_select += line + '\n';
                return;
            case Part::None:
                refuse("This line belongs to nothing.");
        }
    }

    void finish() {
        // A table or query is made as a whole, so its errors belong to the line where it began.
        m_line = m_partLine;
        // The part is cleared before it is made, so it can't be made twice. Rows need nothing
        // here, as addRow() has stored them already.
        const Part part = std::exchange(m_part, Part::None);
        if (part == Part::Table) m_schema.createTable(m_table);
        if (part == Part::Query) m_schema.saveQuery(m_name, m_select.trimmed());
    }

    int line() const { return m_line; }  // that an error belongs to

private:
    enum class Part { None, Table, Rows, Query };

    void begin(const QString &line) {
        Words words(line);
        if (words.take("table")) {
            m_table = {words.next("The name"), {}};
            m_part = Part::Table;
        } else if (words.take("rows")) {
            // The stored definition is loaded because beginRows() needs the types of the fields.
            m_table = m_schema.table(words.next("The table"));
            beginRows(words.names("The field", "|"));
        } else if (words.take("query")) {
            m_name = words.next("The name");
            m_select.clear();
            m_part = Part::Query;
        } else if (words.take("relation")) {
            m_schema.createRelation(readRelation(words));
        } else if (words.take("property")) {
            m_name = words.next("The name");
            const FieldType type = readType(words);
            m_schema.setProperty(m_name, converted(words.next("The value"), type));
        }
        // Refuses words left over, and also a line whose first word is none of the above, since
        // nothing of it has been taken.
        words.end();
    }

    void readTableLine(const QString &line) {
        Words words(line);
        // Keywords are tried before fields, so a field called index must be written in quotes.
        // "like" takes over fields but no indexes.
        if (words.take("primary"))
            m_table.indexes.push_back(readIndex(words, true, true));
        else if (words.take("unique"))
            m_table.indexes.push_back(readIndex(words, true, false));
        else if (words.take("index"))
            m_table.indexes.push_back(readIndex(words, false, false));
        else if (words.take("like"))
            for (const FieldDef &field : m_schema.table(words.next("The table")).fields)
                m_table.fields.push_back(field);
        else
            m_table.fields.push_back(readField(words));
        words.end();
    }

    // Prepares one statement for the rows that follow, such as INSERT INTO "Account" ("AcctNum",
    // "Name") VALUES (?, ?), and keeps the types in the same order for addRow().
    void beginRows(const QStringList &fields) {
        QStringList names, marks;
        m_types.clear();
        for (const QString &name : fields) {
            m_types.push_back(fieldOf(m_table, name).type);
            names << quotedName(name);
            marks << "?";
        }
        m_insert = "INSERT INTO " + quotedName(m_table.name) + " (" + names.join(", ") + ") VALUES (" +
                   marks.join(", ") + ')';
        m_part = Part::Rows;
    }

    void addRow(const QString &line) {
        const QStringList texts = cells(line);
        if (texts.size() != qsizetype(m_types.size()))
            refuse("The row has %1 values for %2 fields.", QString::number(texts.size()),
                   QString::number(m_types.size()));
        std::vector<Value> values;
        for (qsizetype i = 0; i < texts.size(); ++i)
            values.push_back(texts[i].isEmpty() ? Value() : converted(unquoted(texts[i]), m_types[i]));
        m_db.executeWith(m_insert, values);
    }

    Database m_db;
    Schema m_schema;
    Part m_part = Part::None;
    int m_partLine = 0;
    int m_line = 0;
    TableDef m_table;
    QString m_name;  // of the query
    QString m_select;
    QString m_insert;  // of the rows
    std::vector<FieldType> m_types;
};
}  // namespace

void build(const Database &db, const QString &definition) {
    Transaction change(db);
    Builder builder(db);
    try {
        int number = 0;
        for (const QString &line : definition.split('\n')) {
            // Blank lines and comments are counted too, so the numbers agree with the text. A line
            // that starts with # is also left out inside a query.
            ++number;
            if (!line.trimmed().isEmpty() && !line.trimmed().startsWith('#')) builder.read(number, line);
        }
        builder.finish();
        change.commit();
    } catch (const Error &error) {
        // The error's text is filled in last, so a %1 within it is not replaced.
        throw Error(error.number(), QStringLiteral("line %1: %2").arg(builder.line()).arg(error.text()));
    }
}

// For relationFromText() to read the text back, foreignFields must be filled, even where the names
// are the same.
QString toText(const RelationDef &relation) {
    const auto words = [](const QStringList &names) {
        QStringList words;
        for (const QString &name : names) words << quotedWord(name);
        return words.join(", ");
    };
    QString text = quotedWord(relation.name) + ' ' + quotedWord(relation.table) + ' ' +
                   words(relation.fields) + " -> " + quotedWord(relation.foreignTable) + ' ' +
                   words(relation.foreignFields);
    if (relation.updateCascade || relation.deleteCascade) text += " cascade";
    if (!relation.deleteCascade && relation.updateCascade) text += " update";
    if (!relation.updateCascade && relation.deleteCascade) text += " delete";
    return text;
}

RelationDef relationFromText(const QString &text) {
    Words words(text);
    return readRelation(words);
}
