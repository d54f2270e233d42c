#pragma once

#include <QByteArrayList>
#include <QString>
#include <vector>

namespace converter {

struct R410SiteRecord {
    int SiteNumber;  // from 1
    QString Phone;   // or a word with "direct"
    QString Login;
};

struct R410AccountRecord {
    int AcctIndex;  // in its bank, from 0
    int Status;     // 0: valid
    int QtyCode, ProdCode;
    QString AcctName, AddressLine1, AddressLine2;
};

struct R410CardRecord {
    int CardIndex;  // in its bank, from 0
    QString TypeLetter, StatusCode;
    bool OdomFlag;
    int MiscCode, QtyCode, ProdCode, AccessTime, IssueNum, NumPerDay, NumInvalPins;
    QString PinDigits;  // "0000": none
    int AcctIndex;      // 0: none
};

/// Reads the bank files that an R410's memory is saved to, and the station parameter file of Halcyon for DOS.
/// It gives the slots that are in use; a file that is cut or garbled is an Error that names it.
class clsR410FileIO {
public:
    static constexpr int CardsInBank = 1000, AccountsInBank = 64;

    clsR410FileIO(const QString &fileName, const QByteArray &content);

    std::vector<R410CardRecord> cards() const;
    std::vector<R410AccountRecord> accounts() const;
    std::vector<R410SiteRecord> sites() const;

private:
    struct Line {
        int number;  // blank lines count
        QByteArray nibbles;
    };
    std::vector<Line> lines(int lastNumber) const;
    [[noreturn]] void refuse(const QString &why) const;

    QString m_fileName;
    QByteArray m_content;
};

}  // namespace converter
