#pragma once

#include <QByteArrayList>
#include <QString>
#include <vector>

namespace converter {

struct R410SiteRecord {
    int SiteNumber;  // from 1
    QString Phone;   // or a word with "direct"
    QString Login;

    bool isDefined() const { return !Phone.startsWith('u'); }  // "undefined"
};

struct R410AccountRecord {
    int AcctIndex;  // in its bank, from 0
    int Status;     // 0: valid, -1: the slot is free
    int Nibble2, QtyCode, ProdCode;
    QString AcctName, AddressLine1, AddressLine2;

    bool isDefined() const { return Status != -1; }
};

struct R410CardRecord {
    int CardIndex;  // in its bank, from 0
    QString TypeLetter, StatusCode;
    bool OdomFlag;
    int MiscCode, QtyCode, ProdCode, AccessTime, IssueNum, NumPerDay, Nibble8, NumInvalPins, Nibble10;
    QString PinDigits;  // "0000": none
    int AcctIndex;      // 0: none

    bool isDefined() const { return !TypeLetter.isEmpty(); }
};

/// A record with the place in its file at which it ends.
template <class Record>
struct Slot {
    Record record;
    int lineNumber;  // blank lines count; 0 in a file without lines
    qint64 position;
};

/// The content of a bank file that an R410's memory is saved to, or of the station parameter file of Halcyon
/// for DOS. It gives all slots, the free ones too; a file that is cut or garbled is an Error that names it.
struct R410Slots {
    static constexpr int CardsInBank = 1000, AccountsInBank = 64;

    QString fileName;
    QByteArray content;
    bool trimsLines = true, skipsEmptyLines = true;

    std::vector<Slot<R410CardRecord>> cards() const;
    std::vector<Slot<R410AccountRecord>> accounts() const;
    std::vector<Slot<R410SiteRecord>> sites() const;

private:
    std::vector<Slot<QByteArray>> lines(int lastNumber) const;
    [[noreturn]] void refuse(const QString &why) const;
};

}  // namespace converter
