#include "r410.h"

#include "datafiles.h"
#include "domain/r410line.h"
#include "platform/system/error.h"
#include "platform/system/files.h"

#include <algorithm>
#include <QFileInfo>

namespace commserver {

namespace {
const Vocabulary words = {
    .model = "R410",
    .passwords = {{"PASSWORD?", &ConnectRequest::LoginName, ERR_MAIN_PASSWORD}},
    .ready = "OPTION>",
    .logOff = "0",
    .transactions = "1",
    .confirm = "9",
    .clear = "2",
    .systemBackup = "3",
    .systemRestore = "4",
    .cardBackup = "5",
    .cardRestore = "6",
    .put = "7",
    .finish = "8",
};

/// In the order of the "Y" and "N" by which a request chooses banks.
const QByteArrayList banks = {"C0", "C1", "C2", "C3", "C4", "C5", "C6",
                              "C7", "C8", "C9", "A0", "A1", "A2", "A3"};

/// A card bank has four cards in a line, an account bank four lines for an account.
bool isBank(const QByteArray &bank, const QByteArrayList &lines) {
    const auto isBankLine = [](const QByteArray &line) {
        return line.size() == 64 &&
               std::all_of(line.begin(), line.end(), [](char c) { return c >= '0' && c <= '?'; });
    };
    const bool fits =
        bank.startsWith('C') ? lines.size() <= 250 : lines.size() <= 256 && lines.size() % 4 == 0;
    return fits && !lines.isEmpty() && std::all_of(lines.begin(), lines.end(), isBankLine);
}
}  // namespace

clsR410::clsR410(DeviceHost &host) : SiteController(host, words) {}

/// The lines name their site themselves. Where only some name the one that was called, the controller got its
/// number in between. A malformed line goes into the file too: there the import names it and the operator can
/// correct it, which nobody can in the controller.
QByteArrayList clsR410::captureLines(const QByteArrayList &list, const ConnectRequest &request) const {
    const QByteArray called = toAnsi(request.SiteID.trimmed()).right(R410Line::SiteDigits);
    QByteArrayList lines = list, named;
    for (QByteArray &line : lines) {
        if (!R410Line::isWhole(line)) continue;
        named += line.right(R410Line::SiteDigits);
        line = line.chopped(R410Line::SiteDigits) + called;
    }
    if (named.isEmpty() || named.contains(called)) return lines;
    const QString other = '0' + fromAnsi(named.last());
    throw DetailedError(ERR_SITE_NUMBER, "The controller calls itself " + other, other);
}

void clsR410::backUpCards(Operation &operation) {
    const QString mask = operation.field(2);
    if (mask.size() != banks.size() || mask.count('Y') + mask.count('N') != mask.size())
        throw Error(ERR_BANK_MASK, "Bad bank selection: " + mask);
    for (qsizetype i = 0; i < banks.size(); ++i) {
        if (mask[i] != 'Y') continue;
        const QString path =
            joinPath(operation.path(), 'R' + banks[i] + operation.request().SiteID.trimmed() + ".DAT");
        checkWritable(path);
        const QByteArrayList lines = receiveBackup(operation, m_words.cardBackup + ' ' + banks[i]);
        if (!isBank(banks[i], lines)) throw Error(ERR_PARSE, "What came is not the bank " + banks[i]);
        writeBackup(path, lines);
    }
}

void clsR410::restoreCards(Operation &operation) {
    const QByteArrayList lines = readBackup(operation.path());
    const QString name = QFileInfo(operation.path()).fileName().toUpper();
    const QByteArray bank = name.mid(1, 2).toLatin1();
    if (!name.startsWith('R') || !banks.contains(bank) || !isBank(bank, lines))
        throw Error(ERR_FILE_INVALID, operation.path() + " is no bank file of an R410");
    sendBackup(operation, m_words.cardRestore + ' ' + bank, lines);
}

}  // namespace commserver
