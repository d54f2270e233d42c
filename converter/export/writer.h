#pragma once

#include "platform/database/database.h"
#include "platform/system/stagedfile.h"

#include <QtEndian>

namespace converter {

/// Turns transactions into the bytes of one kind of file.
class ExportWriter {
public:
    virtual ~ExportWriter() = default;

    /// What it needs of the transactions, which are called `T` here.
    struct Needs {
        QString columns;
        QString condition = {};  // of those that it can write
        QString order = {};
    };
    virtual Needs needs() const = 0;
    virtual qint64 mostRows() const { return std::numeric_limits<qint64>::max(); }

    virtual void begin(StagedFile &) {}
    virtual void write(const Row &row, StagedFile &file) = 0;
    virtual void end(StagedFile &) {}
};

/// Numbers as binary files hold them, the lowest byte first.
template <class... Numbers>
QByteArray littleEndian(Numbers... numbers) {
    QByteArray bytes((sizeof(Numbers) + ...), Qt::Uninitialized);
    char *next = bytes.data();
    ((qToLittleEndian(numbers, next), next += sizeof(Numbers)), ...);
    return bytes;
}

}  // namespace converter
