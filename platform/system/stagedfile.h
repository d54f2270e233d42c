#pragma once

#include <QSaveFile>

/// A file that takes the place of another only when it is complete. Until commit() it is written beside
/// its target, which a failure or a kill therefore leaves as it was. Every failure is an Error.
class StagedFile {
public:
    explicit StagedFile(const QString &target);

    void keepToOwner();  // for a file with secrets, before they are written
    void write(QByteArrayView bytes);
    void writeAt(qint64 position, QByteArrayView bytes);  // over what is written already
    void flush();   // to the disk: nothing but the renaming can fail afterwards
    void commit();  // flushes it and renames it

private:
    void check(bool good) const;

    QSaveFile m_file;
};
