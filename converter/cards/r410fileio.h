#pragma once

#include "converter/core/textfile.h"
#include "r410slots.h"

#include <optional>
#include <QDateTime>

namespace converter {

/// Walks through a bank file or a station parameter file record by record, or appends lines to a file.
class clsR410FileIO {
public:
    QString FileName;
    bool ReadMode = true;
    void WriteMode(bool on) { ReadMode = !on; }
    bool TrimLinesRead = true, SkipEmptyLines = true;

    /// They move to the first record, or in write mode open the file for appending. False: there is no
    /// record, or ErrNumber() tells of a failure. A damaged file fails here, before any record is used.
    bool OpenAccountsFile(bool DefinedAccountsOnly);
    bool OpenCardsFile(bool DefinedCardsOnly);
    bool OpenSitesFile(bool DefinedSitesOnly);
    bool CloseFile();  // False: none was open

    bool MoveToTheNextAccountInFile() { return move(m_accounts, false); }
    bool MoveToTheNextDefinedAccountInFile() { return move(m_accounts, true); }
    bool MoveToTheNextCardInFile() { return move(m_cards, false); }
    bool MoveToTheNextDefinedCardInFile() { return move(m_cards, true); }
    bool MoveToTheNextSiteInFile() { return move(m_sites, false); }
    bool MoveToTheNextDefinedSiteInFile() { return move(m_sites, true); }

    R410AccountRecord CurrentAccountRecord() const { return m_accounts.current; }
    R410CardRecord CurrentCardRecord() const { return m_cards.current; }
    R410SiteRecord CurrentSiteRecord() const { return m_sites.current; }

    QString LineToWrite;
    bool AddNewLine();  // False: no file is open for appending

    int CurrentLineNumber() const { return m_lineNumber; }
    qint64 length() const;                         // -1 without an open file
    qint64 CurPos() const;                         // -1 without an open file
    QDateTime DateTime() const;                    // of the file; an Error where there is none
    int ErrNumber() const { return m_errNumber; }  // of the last failure, which is never cleared
    QString ErrText() const { return m_errText; }

private:
    template <class Record>
    struct Walk {
        std::vector<Slot<Record>> all;
        size_t next = 0;
        Record current{};
    };

    QString path() const;
    template <class Record>
    bool open(Walk<Record> &walk, std::vector<Slot<Record>> (R410Slots::*read)() const, bool definedOnly);
    template <class Record>
    bool move(Walk<Record> &walk, bool definedOnly);

    Walk<R410AccountRecord> m_accounts;
    Walk<R410CardRecord> m_cards;
    Walk<R410SiteRecord> m_sites;
    std::optional<LineWriter> m_writer;
    qint64 m_length = -1, m_position = -1;  // of a file that is read
    int m_lineNumber = 0;
    int m_errNumber = 0;
    QString m_errText;
};

template <class Record>
bool clsR410FileIO::move(Walk<Record> &walk, bool definedOnly) {
    while (walk.next < walk.all.size()) {
        const Slot<Record> &slot = walk.all[walk.next++];
        walk.current = slot.record;
        m_lineNumber = slot.lineNumber;
        m_position = slot.position;
        if (!definedOnly || slot.record.isDefined()) return true;
    }
    return false;
}

}  // namespace converter
