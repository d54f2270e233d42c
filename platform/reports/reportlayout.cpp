/*
 * Reads a layout file into a ReportLayout. linesOf() fills in the arguments and joins continued
 * lines, take() stores one line's content by its keyword, and read() runs through the lines of a
 * file. A `use` line leads from take() back into read() with the same layout, so a part adds to
 * what is there. load() checks the result only when the parts are all in.
 */
#include "reportlayout.h"

#include "platform/system/error.h"
#include "platform/system/files.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>

namespace {
struct Line {
    int number;
    QString keyword, rest;
};

[[noreturn]] void fail(const QString &why) {
    throw Error(ErrorNumber::TypeMismatch, why);
}

std::vector<Line> linesOf(const QString &path, const QStringList &arguments) {
    QFile file(actualPath(path));
    if (!file.open(QIODevice::ReadOnly))
        throw Error(ErrorNumber::FileNotFound, QString("Can't read %1: %2").arg(path, file.errorString()));
    QString text = QString::fromUtf8(file.readAll());
    // Done on the raw text, so an argument can stand anywhere in it; one that isn't given leaves
    // nothing. $10 is $1 followed by a 0.
    for (int n = 1; n <= 9; ++n) text.replace('$' + QString::number(n), arguments.value(n - 1));

    std::vector<Line> lines;
    int number = 0;
    for (const QString &line : text.split('\n')) {
        ++number;
        if (line.trimmed().isEmpty() || line.startsWith('#')) continue;
        // Blank lines and comments in between don't end a continuation. An indented line with
        // nothing before it is taken as a keyword line.
        if (line[0].isSpace() && !lines.empty()) {
            lines.back().rest += ' ' + line.trimmed();
            continue;
        }
        const QString keyword = line.simplified().section(' ', 0, 0);
        lines.push_back({number, keyword, line.trimmed().mid(keyword.size()).trimmed()});
    }
    return lines;
}

ReportLayout::Column columnOf(const QStringList &cells) {
    ReportLayout::Column column{cells[0], cells.value(1), cells.value(2).toFloat(),
                                Format::named(cells.value(3))};
    // Text that is no number gives a width of 0; the negated test also turns away a NaN.
    if (!(column.width > 0)) fail("A column needs a field, a caption and a width.");
    const QString total = cells.value(4);
    column.summed = total == "sum";
    // "Amount / Qty" gives Amount and Qty. A word without a slash gives no divisor, so hasTotal()
    // is false and the check below fails.
    if (!column.summed) {
        column.dividend = total.section('/', 0, 0).trimmed();
        column.divisor = total.section('/', 1).trimmed();
    }
    if (!total.isEmpty() && !(column.hasTotal() && column.format.kind == Format::Number))
        fail("This column can't have the total \"" + total + "\".");
    return column;
}

void read(ReportLayout &layout, const QString &path, const QStringList &arguments, int depth);

void take(ReportLayout &layout, const Line &line, const QDir &folder, int depth) {
    static const QHash<QString, QString ReportLayout::*> texts = {
        {"title", &ReportLayout::title}, {"range", &ReportLayout::range}, {"query", &ReportLayout::query},
        {"total", &ReportLayout::total}, {"note", &ReportLayout::note},
    };
    static const QRegularExpression bar(R"((?<!\|)\|(?!\|))");  // two of them are SQL's
    QStringList cells = line.rest.split(bar);
    for (QString &cell : cells) cell = cell.trimmed();

    // These take the whole line rather than its cells, so a single bar may stand in them. Other
    // keywords give a null member pointer.
    if (const auto text = texts.value(line.keyword))
        layout.*text = line.rest;
    else if (line.keyword == "paper" && line.rest == "landscape")
        layout.landscape = true;
    else if (line.keyword == "column")
        layout.columns.push_back(columnOf(cells));
    else if (line.keyword == "group")
        layout.groups.push_back({cells[0], cells.value(1), cells.value(2)});
    else if (line.keyword == "recap")
        layout.recap = {cells[0], cells.value(1), cells.value(2)};
    else if (line.keyword == "label")
        layout.label << line.rest;
    else if (line.keyword == "use")
        read(layout, folder.filePath(cells[0] + ".vsi"), cells.mid(1), depth + 1);
    else
        fail(QString("\"%1 %2\" is not understood.").arg(line.keyword, line.rest));
}

void read(ReportLayout &layout, const QString &path, const QStringList &arguments, int depth) {
    if (depth > 4) fail("The parts use each other in a circle.");
    const QFileInfo file(path);
    for (const Line &line : linesOf(path, arguments)) {
        try {
            take(layout, line, file.dir(), depth);
        } catch (const Error &error) {
            // An error in a part passes through here once for each file on the way to it, so its
            // text names them all, and its number becomes TypeMismatch. A first file that can't be
            // opened keeps FileNotFound, as linesOf() runs outside the try.
            fail(QString("%1, line %2: %3").arg(file.fileName(), QString::number(line.number), error.text()));
        }
    }
}
}  // namespace

ReportLayout ReportLayout::load(const QString &path) {
    ReportLayout layout;
    read(layout, path, {}, 0);
    // The two being equal means that there are both columns and labels, or neither.
    if (layout.title.isEmpty() || layout.query.isEmpty() || layout.columns.empty() == layout.label.isEmpty())
        fail(QFileInfo(path).fileName() + ": A layout needs a title, a query, and columns or labels.");
    return layout;
}
