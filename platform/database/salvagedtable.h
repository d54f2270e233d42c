#pragma once

#include "pagereader.h"
#include "schema.h"

/// A table of a new database, which gets the rows of its namesake in a damaged one.
class SalvagedTable {
public:
    SalvagedTable(const Database &db, const QString &name);

    void add(const std::vector<PageReader::Row> &rows);
    qint64 count() const;

    /// Takes in which rows the table had, as an index knows them that is whole.
    void learn(const PageReader &pages, const QString &index, quint32 firstPage);
    /// How much speaks for the rows of a page being this table's. 0: nothing; 1: they could stand there,
    /// where rows are lost or behind the last one; 2: an index knows them; more: and so many of them are
    /// missing.
    int claim(const std::vector<PageReader::Row> &rows) const;

    const QString name;
    bool isHarmed = false;  // not all of its rows were read in their place

private:
    void prepare(int count);  // for rows that have the first fields only
    bool hasRow(qint64 id) const;
    enum class Evidence { Against, None, Proof };
    Evidence evidenceFor(const PageReader::Row &row) const;  // in the index

    Database m_db;
    TableDef m_definition;
    QString m_quotedName;
    int m_counter = -1;  // the field that is the row id
    int m_count = -1;
    bool m_hasCounter = false;
    QString m_insert;
    std::vector<int> m_indexed;     // the fields of the index
    std::vector<size_t> m_entries;  // hashes of its entries, sorted
};
