#include "generations.h"

#include "error.h"
#include "files.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <vector>

namespace {
constexpr int MostGenerations = 20;

void rename(const QString &from, const QString &to) {
    QFile file(from);
    if (!file.rename(to)) throw Error(ErrorNumber::PermissionDenied, from + ": " + file.errorString());
}
}  // namespace

void RotateLogFile(const QString &path, const QDateTime &cutoff, int keep) {
    const QFileInfo log(actualPath(path));
    if (!log.exists()) return;
    const auto generation = [&](int number) {
        return log.dir().filePath(
            QStringLiteral("%1.%2").arg(log.completeBaseName()).arg(number, 3, 10, QChar('0')));
    };

    std::vector<int> numbers;
    for (int number = 1; number <= MostGenerations + 1; ++number) {
        const QFileInfo file(generation(number));
        if (!file.exists()) continue;
        const bool kept =
            number <= MostGenerations && file.lastModified() > cutoff && int(numbers.size()) < keep - 1;
        if (kept)
            numbers.push_back(number);
        else
            QFile::remove(file.filePath());
    }

    // Up from the last, so that each finds its place free; then down, which closes the gaps.
    for (auto number = numbers.rbegin(); number != numbers.rend(); ++number)
        rename(generation(*number), generation(*number + 1));
    for (int i = 0; i < int(numbers.size()); ++i)
        if (numbers[i] != i + 1) rename(generation(numbers[i] + 1), generation(i + 2));
    rename(log.filePath(), generation(1));
}
