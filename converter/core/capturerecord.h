#pragma once

#include "platform/database/value.h"
#include "platform/system/texts.h"

#include <array>
#include <QStringList>

namespace converter {

/// Which field of a record holds what: the letters that a site block's header names, in their order.
class CaptureLayout {
public:
    explicit CaptureLayout(const QString &header);  // UnrecognizedLine where it names no readable order

    bool has(char letter) const { return field(letter) >= 0; }
    /// Where the fields of a letter from 'a' to 'z' begin; -1 without the letter.
    int field(char letter) const { return m_fields.at(letter - 'a'); }
    int leastFields() const { return m_leastFields; }
    bool isHeader(const QStringList &line) const { return line.last() == m_letters && !m_letters.isEmpty(); }
    bool endsInMessage(const QStringList &line) const { return has('p') && line.size() == field('p') + 4; }
    TextEntry missing() const;  // tells the first letter that a complete record lacks, if any

private:
    QString m_letters;
    std::array<int, 26> m_fields;
    int m_leastFields;
};

/// A fuelling as the site controller recorded it.
struct CaptureRecord {
    QString seqNum, termCode;
    QString acctName, drvrName, vehcName;
    Moment moment;  // empty where the layout has none
    QString transNum, card1, card2, account, pump, prodId, odometer, miscKB;
    QString qty, ppg, transTotal;
    std::array<QString, 9> userEntries;
    QString drvrMsg, vehcMsg, cardMsg;
    bool receipt = false;
    bool r410 = false;
};

/// Reads a record; nothing for one that is to be discarded. An Error tells which field can't be read.
std::optional<CaptureRecord> ParseRecordLine(const CaptureLayout &layout, const QStringList &line);

/// A line of an R410, taken apart into the fields of the layout "bcodekmgfhij".
struct R410Record {
    static const CaptureLayout &layout();
    enum Field { Card1 = 6, Card2 = 7 };

    QString siteId;
    QStringList fields;
};
std::optional<R410Record> SplitR410CaptureLine(const QString &line);  // nothing for any other line

}  // namespace converter
