#pragma once

#include "commserver/core/logs.h"
#include "domain/cardupdatefile.h"

#include <deque>
#include <QByteArrayList>
#include <QHash>
#include <vector>

namespace commserver {

/// A line of a card update file: all fields of one card or account.
class CardRecord {
public:
    explicit CardRecord(const QByteArray &line) : m_line(line), m_pieces(line.mid(1).split('/')) {}

    const QByteArray &line() const { return m_line; }
    char letter() const { return m_line.front(); }       // A, C or D: add, change, delete
    QByteArray forController(QByteArray letters) const;  // with the fields that it asks for
    QString forLog() const;                              // without the PIN

private:
    QByteArray m_line;
    QByteArrayList m_pieces;
};

/// A site's card update file on its way to the controller. The file stays as it is until writeBack(), and
/// others may add to it meanwhile.
class clsCardQueue {
public:
    /// ERR_FILE_EMPTY for an empty file, ERR_FILE_INVALID for one with an unknown record.
    clsCardQueue(const QString &path, Logs &logs, int retries);

    /// Deletions, additions, changes, and then again those that weren't confirmed; none at the end. A record
    /// is passed over once a later one of its card is confirmed, which it would undo.
    const CardRecord *next();
    void confirm();  // the one that next() gave

    /// Takes what is confirmed out of the file, and tells how many records are not.
    int writeBack();

private:
    bool isDone(int index) const {
        return m_confirmed.value(subjectOf(m_records[index].line()), -1) >= index;
    }

    const QString m_path;
    Logs &m_logs;
    QByteArray m_content;
    std::vector<CardRecord> m_records;  // in the order of the file
    std::deque<int> m_waiting;
    int m_current = -1;
    QHash<QByteArray, int> m_confirmed;  // the latest record of each subject
};

}  // namespace commserver
