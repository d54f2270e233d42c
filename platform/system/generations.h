#pragma once

#include <QDateTime>
#include <QString>

/// The earlier states of a file, kept beside it as "STEM.001" (the newest), "STEM.002" and so on.
/// What can't be renamed or removed is an Error; no generation is ever overwritten.
class Generations {
public:
    explicit Generations(const QString &stem) : m_stem(stem) {}
    static Generations inPlaceOfEnding(const QString &file);  // "r410.001" for "r410.trn"

    QString path(int number) const;
    void add(const QString &file) const;  // it becomes 001, and the others move up as far as they must
    void remove(int number) const;        // if there is one
    void closeGaps(int highest) const;    // among those up to that number

private:
    QString m_stem;
};

/// Turns a log into its newest generation: "debug.log" becomes "debug.001", and the others follow without
/// gaps. Those last written at or before `cutoff` go, and so do the oldest beyond `keep`. Does nothing
/// where there is no such file.
void RotateLogFile(const QString &path, const QDateTime &cutoff, int keep);
