#pragma once

#include "fieldvalues.h"

#include <QStringList>

namespace converter {

/// A line of a card and account text file, such as an R7300's card backup. The letters of its block's header
/// name its pieces. What converts a piece throws an Error where it can't.
class TextRecord {
public:
    enum Kind { Unrecognized, Card, Account };

    static QString templateOf(const QString &header);
    TextRecord(const QString &fieldTemplate, const QString &line);

    Kind kind() const;
    Value number() const;    // of the card, or of the account on the controllers; Null where there is none
    QString forLog() const;  // without the PIN and what follows it

    QString cardType() const;
    FieldValues card() const;
    bool namesAccount() const;
    QString accountOfCard() const;  // its number on the controllers; empty: none

    FieldValues account() const;
    FieldValues accountCard() const;

private:
    bool has(char letter) const { return m_template.contains(QLatin1Char(letter)); }
    QString piece(char letter, int further = 0) const;
    bool flag(int position) const;  // from 1
    void addLetters(FieldValues &values, Kind kind) const;

    QString m_template;
    QStringList m_pieces;
    QString m_flags;
};

}  // namespace converter
