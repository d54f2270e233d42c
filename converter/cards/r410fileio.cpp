/*
 * Reads a whole file into slots when it is opened and then steps through them in memory, or passes
 * lines on to a writer. The three Open methods share one template, which closes what was open and,
 * for reading, moves to the first wanted record. Which of the two is active shows in m_writer, and
 * an m_length of -1 means that no file is being read.
 */
#include "r410fileio.h"

#include "platform/system/error.h"
#include "platform/system/files.h"
#include "platform/system/wholefile.h"

#include <QFileInfo>

namespace converter {

QString clsR410FileIO::path() const {
    return actualPath(FileName.trimmed());
}

template <class Record>
bool clsR410FileIO::open(Walk<Record> &walk, std::vector<Slot<Record>> (R410Slots::*read)() const,
                         bool definedOnly) {
    if (FileName.trimmed().isEmpty()) return false;
    CloseFile();
    m_lineNumber = 0;
    try {
        if (!ReadMode) {
            m_writer.emplace(path());
            return true;
        }
        const R410Slots file{path(), readWholeFile(path()), TrimLinesRead, SkipEmptyLines};
        // Parses everything before move() hands out a record, so damage near the end is found at
        // once.
        walk.all = (file.*read)();
        walk.next = 0;
        m_length = file.content.size();
        m_position = 0;
        return move(walk, definedOnly);
    } catch (const Error &error) {
        m_errNumber = error.number();
        m_errText = error.text();
        return false;
    }
}

bool clsR410FileIO::OpenAccountsFile(bool DefinedAccountsOnly) {
    return open(m_accounts, &R410Slots::accounts, DefinedAccountsOnly);
}

bool clsR410FileIO::OpenCardsFile(bool DefinedCardsOnly) {
    return open(m_cards, &R410Slots::cards, DefinedCardsOnly);
}

bool clsR410FileIO::OpenSitesFile(bool DefinedSitesOnly) {
    return open(m_sites, &R410Slots::sites, DefinedSitesOnly);
}

bool clsR410FileIO::CloseFile() {
    // Asked before the reset, as length() depends on m_writer and m_length. A file without any
    // wanted record still counts as open.
    const bool wasOpen = length() >= 0;
    m_writer.reset();
    m_accounts.all.clear();
    m_cards.all.clear();
    m_sites.all.clear();
    m_length = m_position = -1;
    return wasOpen;
}

bool clsR410FileIO::AddNewLine() {
    if (m_writer) m_writer->write(LineToWrite);
    return m_writer.has_value();
}

qint64 clsR410FileIO::length() const {
    return m_writer ? m_writer->size() : m_length;
}

qint64 clsR410FileIO::CurPos() const {
    return m_writer ? m_writer->size() : m_position;
}

QDateTime clsR410FileIO::DateTime() const {
    const QFileInfo file(path());
    if (!file.exists()) throw Error(ErrorNumber::FileNotFound, "File not found: " + file.filePath());
    return file.lastModified();
}

}  // namespace converter
