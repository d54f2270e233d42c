/*
 * Splits a simple SELECT into the texts of its clauses and the tables it reads, and numbers the
 * parameters of a statement. tokensOf() cuts the SQL into tokens without blanks and comments, and
 * SelectParts::of() looks for clause words among those outside brackets. Groupings, compound
 * selects, aggregates and sources that are no plain tables give no result. Tokens are views into
 * the SQL, so that string must outlive them.
 */
#include "selectparts.h"

#include <initializer_list>
#include <span>

namespace {
struct Token {
    enum Kind { Word, Name, Literal, Symbol };
    Kind kind;
    qsizetype start;
    QStringView text;

    bool is(std::initializer_list<const char *> words) const {
        // Quoted names and literals don't count, so a field called "from" is not taken for a
        // clause.
        if (kind != Word && kind != Symbol) return false;
        for (const char *word : words)
            if (text.compare(QLatin1String(word), Qt::CaseInsensitive) == 0) return true;
        return false;
    }
    /// Of a word or a quoted name.
    QString name() const {
        if (kind != Name) return text.toString();
        const QChar quote = text.back();
        QString name = text.sliced(1, text.size() - 2).toString();
        // Within brackets nothing is doubled; with the other signs two stand for one.
        return quote == ']' ? name : name.replace(QString(2, quote), quote);
    }
};

bool isWordCharacter(QChar character) {
    return character.isLetterOrNumber() || character == '_' || character == '$';
}

/// The length of the token, blank or comment at the start of the text.
qsizetype lengthAt(QStringView text) {
    const auto upTo = [&](qsizetype found, qsizetype extra) {
        return found < 0 ? text.size() : found + extra;
    };
    const QChar first = text.front();
    if (text.startsWith(u"--")) return upTo(text.indexOf('\n'), 1);
    if (text.startsWith(u"/*")) return upTo(text.indexOf(u"*/", 2), 2);
    if (first == '[') return upTo(text.indexOf(']'), 1);
    if (first == '\'' || first == '"' || first == '`') {
        qsizetype end = 1;
        // A doubled quote is stepped over as a pair. In 'it''s' the place goes from 3 to 5 and
        // stops at the last quote, 6, which gives a length of 7.
        while (end < text.size() && (text[end] != first || (end + 1 < text.size() && text[end + 1] == first)))
            end += text[end] == first ? 2 : 1;
        return std::min(end + 1, text.size());
    }
    qsizetype length = 1;
    if (isWordCharacter(first))
        while (length < text.size() && isWordCharacter(text[length])) ++length;
    return length;
}

std::vector<Token> tokensOf(QStringView sql) {
    std::vector<Token> tokens;
    for (qsizetype at = 0; at < sql.size();) {
        const QStringView rest = sql.sliced(at);
        const qsizetype length = lengthAt(rest);
        const QChar first = rest.front();
        const bool blank = first.isSpace() || rest.startsWith(u"--") || rest.startsWith(u"/*");
        // Digits are tested before words, because isWordCharacter() accepts them as well.
        const Token::Kind kind = first == '\'' || first.isDigit()               ? Token::Literal
                                 : first == '"' || first == '[' || first == '`' ? Token::Name
                                 : isWordCharacter(first)                       ? Token::Word
                                                                                : Token::Symbol;
        if (!blank) tokens.push_back({kind, at, rest.first(length)});
        at += length;
    }
    return tokens;
}

/// The place after the bracket that closes the one at `at`.
size_t afterBracket(std::span<const Token> tokens, size_t at) {
    int depth = 0;
    for (; at < tokens.size(); ++at) {
        if (tokens[at].is({"("})) ++depth;
        if (tokens[at].is({")"}) && --depth == 0) return at + 1;
    }
    return at;
}

/// Whether the columns sum rows up, other than in a subselect.
bool hasAggregate(std::span<const Token> tokens) {
    for (size_t i = 0; i + 1 < tokens.size(); ++i) {
        // Moves to the closing bracket of the subselect, and the loop then steps past it.
        if (tokens[i].is({"("}) && tokens[i + 1].is({"SELECT"})) i = afterBracket(tokens, i) - 1;
        if (i + 1 < tokens.size() && tokens[i + 1].is({"("}) &&
            tokens[i].is({"count", "sum", "total", "avg", "min", "max", "group_concat"}))
            return true;
    }
    return false;
}

/// The tables of a FROM clause; none where one of them is no plain table.
std::vector<SelectParts::Source> sourcesOf(std::span<const Token> tokens) {
    std::vector<SelectParts::Source> sources;
    // True while a table must come next: at the start and after a comma or JOIN. Other tokens,
    // such as those of an ON condition, are passed over.
    bool expected = true;
    for (size_t i = 0; i < tokens.size(); ++i) {
        if (tokens[i].is({"("})) {
            // A bracket in place of a table holds a subselect or a nested join.
            if (expected) return {};
            i = afterBracket(tokens, i) - 1;
            continue;
        }
        if (!expected) {
            expected = tokens[i].is({",", "JOIN"});
            continue;
        }
        expected = false;
        if (i + 2 < tokens.size() && tokens[i + 1].is({"."})) i += 2;  // the database's name
        SelectParts::Source source{tokens[i].name(), tokens[i].name()};
        if (i + 1 < tokens.size() && tokens[i + 1].is({"("})) return {};
        if (i + 1 < tokens.size() && tokens[i + 1].is({"AS"})) ++i;
        // Whatever follows the table and can't continue the join is its alias. In "Account a LEFT
        // JOIN Card" the first source is named a, and the second keeps the name Card.
        if (i + 1 < tokens.size() && tokens[i + 1].kind != Token::Symbol &&
            !tokens[i + 1].is({"JOIN", "INNER", "LEFT", "RIGHT", "FULL", "CROSS", "NATURAL", "ON", "USING",
                               "INDEXED", "NOT"}))
            source.name = tokens[++i].name();
        sources.push_back(source);
    }
    return sources;
}
}  // namespace

std::optional<SelectParts> SelectParts::of(const QString &select) {
    // With numbers, the parameters keep their values even if the parts are put together in another
    // order.
    const QString sql = withNumberedParameters(select);
    const std::vector<Token> tokens = tokensOf(sql);
    if (tokens.size() < 2 || !tokens[0].is({"SELECT"}) || tokens[1].is({"DISTINCT", "ALL"})) return {};

    constexpr const char *clauses[] = {"SELECT", "FROM", "WHERE", "ORDER", "LIMIT"};
    constexpr size_t count = std::size(clauses), none = size_t(-1);
    // The place of each clause word, and last the end of the statement, which a semicolon brings
    // forward.
    size_t starts[count + 1] = {none, none, none, none, none, tokens.size()};
    int depth = 0;
    for (size_t i = 0; i < starts[count]; ++i) {
        const Token &token = tokens[i];
        if (token.is({"("})) ++depth;
        if (token.is({")"})) --depth;
        if (depth) continue;
        if (token.is({"GROUP", "HAVING", "WINDOW", "UNION", "INTERSECT", "EXCEPT"})) return {};
        if (token.is({";"})) starts[count] = i;
        for (size_t clause = 0; clause < count; ++clause)
            if (token.is({clauses[clause]})) starts[clause] = i;
    }
    // A missing clause starts where the next one does and is therefore empty. The tokens of SELECT
    // a FROM T ORDER BY a give 0, 2, none, 4, none, 7, which become 0, 2, 4, 4, 7, 7.
    for (size_t clause = count; clause-- > 0;)
        if (starts[clause] == none) starts[clause] = starts[clause + 1];

    const auto tokensIn = [&](size_t clause) {
        const auto all = std::span(tokens).subspan(starts[clause], starts[clause + 1] - starts[clause]);
        // Drops the clause word alone, so the text of the ORDER clause still begins with BY.
        return all.empty() ? all : all.subspan(1);
    };
    const auto textOf = [&](size_t clause) {
        const auto inside = tokensIn(clause);
        if (inside.empty()) return QString();
        const Token &last = inside.back();
        // Cut from the SQL itself, so blanks and comments between the tokens are kept.
        return sql.mid(inside.front().start, last.start + last.text.size() - inside.front().start);
    };
    const SelectParts parts{textOf(0), textOf(1), sourcesOf(tokensIn(1)), textOf(2), textOf(3), textOf(4)};
    if (parts.sources.empty() || hasAggregate(tokensIn(0))) return {};
    return parts;
}

QString withNumberedParameters(const QString &sql, int first) {
    QString numbered;
    qsizetype done = 0;
    for (const Token &token : tokensOf(sql)) {
        const qsizetype end = token.start + 1;
        // A question mark in a literal or comment is no token of its own and stays as it is, and
        // so does one that has a number. From 1 on, "a = ? AND b = ?" becomes "a = ?1 AND b = ?2".
        if (token.text != u"?" || (end < sql.size() && sql[end].isDigit())) continue;
        numbered += sql.mid(done, end - done) + QString::number(first++);
        done = end;
    }
    return numbered + sql.mid(done);
}
