/*
 * Lays out a report row by row. The constructor resolves field names against the first row and
 * draws the page head once; m_flow pastes that head on its pages through a callback. add() then
 * closes and opens groups, writes the row and counts it into the totals, in this order. finish()
 * closes the groups left open and writes the recap, the grand total and the notes. It needs at
 * least one row added before, because the sums get their size from the first row counted.
 */
#include "table.h"

#include <algorithm>
#include <QDateTime>

namespace {
constexpr float margin = PageFlow::margin;
constexpr float leading = 1.7f;  // above and below a row's text
constexpr float mostCondensed = 0.72f;

QSizeF sizeOf(const ReportLayout &layout, const QPageSize &paper) {
    const QSizeF size = paper.size(QPageSize::Point);
    return layout.landscape ? size.transposed() : size;
}

QByteArrayView keyOf(const Row &row, int field) {
    // The view owns nothing; a key that must outlast the row is copied with toByteArray().
    const QUtf8StringView text = row.text(field);
    return {text.data(), text.size()};
}
}  // namespace

Table::Table(const ReportLayout &layout, const ReportInput &input, const Row &first, const PageNews &news)
    : m_layout(layout),
      m_remarks(input.remarks),
      m_flow(
          layout.title, sizeOf(layout, input.paper),
          [this](Page &page) {
              // Reads the head at the time of the call; the constructor completes it before any
              // row asks for room.
              page.paste(m_head, 0);
              return m_headEnd;
          },
          news),
      m_whole(groupOf({first.name(0), {}, layout.total}, input, first)),
      m_rowSums(layout.columns.size()) {
    // m_whole is a Group only for its label and totals: its field, the first of the row, is never
    // compared.
    m_whole.totals.label = m_whole.label.of(first);
    for (const ReportLayout::Group &group : layout.groups) m_groups.push_back(groupOf(group, input, first));
    if (layout.recap) m_recap = groupOf(*layout.recap, input, first);
    // The order matters: drawCaptions() runs over the columns placed here, and starts at the
    // m_headEnd that drawTitle() leaves.
    placeColumns(first);
    drawTitle(input);
    drawCaptions(input, first);
}

Table::Group Table::groupOf(const ReportLayout::Group &group, const ReportInput &input,
                            const Row &first) const {
    return {fieldIndex(first, group.field), Phrase(group.heading, input.words, first),
            Phrase(group.label, input.words, first)};
}

// ---- The head of each page ----

void Table::placeColumns(const Row &first) {
    const auto index = [&](const QString &field) { return field.isEmpty() ? -1 : fieldIndex(first, field); };
    float shares = 0, x = margin;
    for (const ReportLayout::Column &column : m_layout.columns) shares += column.width;
    for (const ReportLayout::Column &column : m_layout.columns) {
        // Shares of 50, 60 and 40 on a width of 600 give 200, 240 and 160.
        const float width = m_flow.width() * column.width / shares;
        const bool right = column.format.kind == Format::Number || column.format.kind == Format::Right;
        // Text keeps its distance from the figures on its left.
        const bool indented = !right && !m_columns.empty() && m_columns.back().align == Align::Right;
        const float left = indented ? 3 * cellPadding : cellPadding;
        m_columns.push_back({column, fieldIndex(first, column.field), index(column.dividend),
                             index(column.divisor), x + left, width - left - cellPadding,
                             right ? Align::Right : Align::Left});
        x += width;
    }
}

void Table::drawTitle(const ReportInput &input) {
    constexpr float dateWidth = 140;
    const float width = m_flow.width();
    const auto write = [&](const QString &text, Style style, float room) {
        const Ruler ruler(style);
        for (const QByteArray &line : ruler.wrap(text.toUtf8(), room)) {
            m_head.write({margin, m_headEnd, room, ruler.lineHeight()}, style, line);
            m_headEnd += ruler.lineHeight() + 2;
        }
    };
    // Written before m_headEnd moves, so the date stands level with the first line of the company,
    // whose room ends where the date's begins.
    m_head.write({margin + width - dateWidth, m_headEnd, dateWidth, 12}, Style::Note,
                 QDateTime::currentDateTime().toString("'Printed 'MM/dd/yyyy  HH:mm").toUtf8(), Align::Right);
    write(input.words.contains("Company") ? input.words.at("Company") : QString(), Style::Company,
          width - dateWidth);
    write(m_layout.title, Style::Title, width);
    if (!input.criteria.isEmpty()) write(input.criteria, Style::Note, width);
    m_headEnd += 6;
}

void Table::drawCaptions(const ReportInput &input, const Row &first) {
    const Ruler ruler(Style::Caption);
    std::vector<QByteArrayList> captions;
    qsizetype most = 1;
    for (const Column &column : m_columns) {
        const QByteArray caption = Phrase(column.layout.caption, input.words, first).of(first);
        // One word is left whole even where it is wider than its column.
        const bool oneWord = !caption.contains(' ');
        captions.push_back(oneWord ? QByteArrayList{caption} : ruler.wrap(caption, column.width));
        most = std::max(most, captions.back().size());
    }

    const float height = float(most) * ruler.lineHeight() + 8;
    m_head.fill({margin, m_headEnd, m_flow.width(), height}, Style::CaptionFill);
    m_head.fill({margin, m_headEnd, m_flow.width(), 1}, Style::Rule);
    for (size_t i = 0; i < m_columns.size(); ++i) {
        // Captions stand on a common lower edge: with 3 lines at most, one of 1 line starts 2 line
        // heights further down.
        Box box{m_columns[i].x, m_headEnd + 4.5f + float(most - captions[i].size()) * ruler.lineHeight(),
                m_columns[i].width, ruler.lineHeight()};
        for (const QByteArray &line : captions[i]) {
            m_head.write(box, Style::Caption, line, m_columns[i].align);
            box.y += box.height;
        }
    }
    m_headEnd += height + 2;
}

// ---- Rows ----

void Table::add(const Row &row) {
    // Groups come first: the totals written here must not include the new row, and a new heading
    // must stand above it.
    changeGroups(row);
    writeRow(row);
    count(row);
}

void Table::changeGroups(const Row &row) {
    // The number of outer groups that go on. The first that differs ends the search, so a new
    // outer value also closes and reopens the inner groups, even if their own value is the same.
    size_t same = 0;
    if (m_whole.totals.rows > 0) {
        const auto goesOn = [&](const Group &group) {
            return group.key.compare(keyOf(row, group.field), Qt::CaseInsensitive) == 0;
        };
        while (same < m_groups.size() && goesOn(m_groups[same])) ++same;
        closeGroups(same);
    }
    for (size_t level = same; level < m_groups.size(); ++level) {
        Group &group = m_groups[level];
        group.key = keyOf(row, group.field).toByteArray();
        // Sets rows and sums back to zero; the label takes its fields from the group's first row.
        group.totals = {group.label.of(row)};
        m_flow.openHeading(group.heading.of(row));
    }
}

void Table::closeGroups(size_t from) {
    // Innermost first: with 3 groups and `from` 1 this closes level 2, then level 1.
    for (size_t level = m_groups.size(); level-- > from;) {
        const Group &group = m_groups[level];
        if (!group.totals.label.isEmpty()) {
            rule(Style::Rule, 0.4f);
            writeTotals(group.label.counted(group.totals.label, group.totals.rows), group.totals, m_strong,
                        PageFlow::Joined);
        }
        m_flow.closeHeading();
    }
}

void Table::writeRow(const Row &row) {
    const float lineHeight = m_body.lineHeight();
    float y = m_flow.strip(lineHeight + 2 * leading, PageFlow::Apart).y + leading;
    std::vector<std::pair<const Column *, QByteArrayList>> wrapped;
    for (Column &column : m_columns) {
        QByteArrayView text = column.layout.format.show(row, column.field, column.buffer);
        const Format::Kind kind = column.layout.format.kind;
        // Code may be wider than its column before it is wrapped: a width of 36 gives room for 50.
        const float room = kind == Format::Code ? column.width / mostCondensed : column.width;
        if ((kind == Format::Text || kind == Format::Code) && !m_body.surelyFits(text, room))
            text = wrapped.emplace_back(&column, m_body.wrap(text, room)).second.constFirst();
        if (!text.isEmpty())
            m_flow.page().write({column.x, y, column.width, lineHeight}, Style::Body, text, column.align);
    }

    for (qsizetype line = 1;; ++line) {
        std::erase_if(wrapped, [&](const auto &cell) { return cell.second.size() <= line; });
        if (wrapped.empty()) break;
        // Moves up into the lower padding of the strip before. With a lineHeight of 12 and a first
        // strip at 100, the text stands at 101.7, the strip ends at 115.4, and the second line
        // comes at 113.7, just 12 lower.
        y = m_flow.strip(lineHeight, PageFlow::Joined).y - leading;
        for (const auto &[column, lines] : wrapped)
            m_flow.page().write({column->x, y, column->width, lineHeight}, Style::Body, lines[line]);
    }
    rule(Style::Hairline, 0.4f);
}

/// A line takes no room of its own: it lies at the lower edge of the strip before.
void Table::rule(Style style, float thickness, float gap) {
    // With gap 0 the line is drawn over the end of the strip before; with gap 8 and thickness 1 it
    // fills the last 1 of 8 new points.
    const Box place = m_flow.strip(gap, PageFlow::Joined);
    m_flow.page().fill({place.x, place.y + gap - thickness, place.width, thickness}, style);
}

// ---- Totals ----

void Table::Totals::add(const std::vector<Sum> &row) {
    ++rows;
    sums.resize(row.size());
    for (size_t i = 0; i < row.size(); ++i) {
        sums[i].units += row[i].units;
        sums[i].dividend += row[i].dividend;
        sums[i].divisor += row[i].divisor;
    }
}

void Table::count(const Row &row) {
    for (size_t i = 0; i < m_columns.size(); ++i) {
        const Column &column = m_columns[i];
        // Whole units add up without the rounding drift of floating point. Columns without a total
        // keep their zeros.
        if (column.layout.summed) m_rowSums[i] = {column.layout.format.units(row.number(column.field))};
        if (column.divisor >= 0) m_rowSums[i] = {0, row.number(column.dividend), row.number(column.divisor)};
    }
    m_whole.totals.add(m_rowSums);
    for (Group &group : m_groups) group.totals.add(m_rowSums);
    if (!m_recap) return;

    // Must precede the lookup below, which adds an entry and so ends the test for the first row.
    if (m_recapTotals.empty()) m_recap->totals.label = m_recap->heading.of(row);
    Totals &totals = m_recapTotals[keyOf(row, m_recap->field).toByteArray()];
    if (totals.rows == 0) totals.label = m_recap->label.of(row);
    totals.add(m_rowSums);
}

/// The label takes the room of the columns before the first total.
void Table::writeTotals(const QByteArray &label, const Totals &totals, const Ruler &ruler,
                        PageFlow::Bond bond) {
    float room = m_flow.width() - 2 * cellPadding;
    // The label's box starts at margin + cellPadding, so this room ends it one cellPadding before
    // the text of the first column with a total.
    for (const Column &column : m_columns)
        if (column.layout.hasTotal()) room = std::min(room, column.x - margin - 2 * cellPadding);
    const QByteArrayList lines = ruler.wrap(label, room);

    const Box place = m_flow.strip(float(lines.size()) * ruler.lineHeight() + 2 * leading + 1, bond);
    // Starts one line too high because the loop moves down before it writes; afterwards the box
    // lies on the last line of the label, where the figures go.
    Box box{margin + cellPadding, place.y + leading + 0.5f - ruler.lineHeight(), room, ruler.lineHeight()};
    for (const QByteArray &line : lines) {
        box.y += box.height;
        m_flow.page().write(box, ruler.style(), line);
    }
    for (size_t i = 0; i < m_columns.size(); ++i) {
        Column &column = m_columns[i];
        const Sum &sum = totals.sums[i];
        const Format &format = column.layout.format;
        // Skips columns without a total, and a quotient whose divisors add up to 0, which can't be
        // divided by.
        if (!column.layout.summed && sum.divisor == 0) continue;
        // The quotient is that of the sums, not the mean of the rows: 30 / 10 and 10 / 5 give 40 /
        // 15 = 2.667, not 2.5.
        const qint64 units = column.layout.summed ? sum.units : format.units(sum.dividend / sum.divisor);
        m_flow.page().write({column.x, box.y, column.width, box.height}, ruler.style(),
                            format.showUnits(units, column.buffer), column.align);
    }
}

void Table::writeRecap() {
    m_flow.openHeading(m_recap->totals.label);
    // The map yields its entries in the byte order of their keys, not in the order of the rows.
    for (const auto &[key, totals] : m_recapTotals) {
        writeTotals(m_recap->label.counted(totals.label, totals.rows), totals, m_body, PageFlow::Joined);
        rule(Style::Hairline, 0.4f);
    }
    m_flow.closeHeading();
}

void Table::writeNote(const QString &note, Style style) {
    const Ruler ruler(style);
    float gap = 8;
    for (const QByteArray &line : ruler.wrap(note.toUtf8(), m_flow.width())) {
        const Box place = m_flow.strip(ruler.lineHeight(), PageFlow::Joined, gap);
        m_flow.page().write(place, style, line);
        gap = 0;
    }
}

Pages Table::finish() {
    // The last groups have no following row that would close them.
    closeGroups(0);
    if (m_recap) writeRecap();
    if (!m_whole.totals.label.isEmpty()) {
        // The gap of 8 comes only where there are groups and no recap.
        rule(Style::Rule, 1, m_groups.empty() || m_recap ? 0 : 8);
        writeTotals(m_whole.label.counted(m_whole.totals.label, m_whole.totals.rows), m_whole.totals,
                    m_strong, PageFlow::Joined);
        rule(Style::Rule, 1);
    }
    for (const QString &remark : m_remarks) writeNote(remark, Style::Strong);
    if (!m_layout.note.isEmpty()) writeNote(m_layout.note, Style::Note);
    return m_flow.finish();
}
