/*
 * Builds the pages of a columnar report while its rows come in. The constructor reads the first
 * row only for field positions and texts, so that row must go through add() as well to be printed;
 * finish() comes last. A row's figures pass through m_rowSums into the totals of the whole, of
 * each open group and, if there is one, of the recap.
 */
#pragma once

#include "makepages.h"
#include "pageflow.h"
#include "phrase.h"

/// A report in columns: the page's head, and below it the bands of the groups, rows and totals.
class Table {
public:
    Table(const ReportLayout &layout, const ReportInput &input, const Row &first, const PageNews &news);
    // The callback in m_flow holds `this`, which in a copy would still point to the old Table.
    Table(const Table &) = delete;

    void add(const Row &row);
    Pages finish();

private:
    struct Column {
        ReportLayout::Column layout;
        // Positions in the row; dividend and divisor are -1 where the column has none.
        int field, dividend, divisor;
        float x, width;  // of its text
        Align align;
        QByteArray buffer = {};
    };
    struct Sum {
        qint64 units = 0;
        double dividend = 0, divisor = 0;
    };
    struct Totals {
        QByteArray label;
        qint64 rows = 0;
        std::vector<Sum> sums = {};  // by column

        void add(const std::vector<Sum> &row);
    };
    struct Group {
        int field;
        Phrase heading, label;
        QByteArray key = {};
        Totals totals = {};
    };

    Group groupOf(const ReportLayout::Group &group, const ReportInput &input, const Row &first) const;
    void placeColumns(const Row &first);
    void drawTitle(const ReportInput &input);
    void drawCaptions(const ReportInput &input, const Row &first);

    void changeGroups(const Row &row);
    void closeGroups(size_t from);
    void writeRow(const Row &row);
    void count(const Row &row);
    void writeTotals(const QByteArray &label, const Totals &totals, const Ruler &ruler, PageFlow::Bond bond);
    void rule(Style style, float thickness, float gap = 0);
    void writeRecap();
    void writeNote(const QString &note, Style style);

    // Not a copy: the layout must outlive the Table.
    const ReportLayout &m_layout;
    const QStringList m_remarks;
    Ruler m_body{Style::Body}, m_strong{Style::Strong};
    PageFlow m_flow;
    Page m_head;
    float m_headEnd = PageFlow::margin;
    std::vector<Column> m_columns;
    std::vector<Group> m_groups;
    Group m_whole;
    std::optional<Group> m_recap;
    std::map<QByteArray, Totals> m_recapTotals;
    std::vector<Sum> m_rowSums;
};
