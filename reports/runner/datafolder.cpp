/*
 * Finds the databases, layouts and logs that belong to one main database. A DataFolder is only a
 * folder and a name, and its methods look at the disk anew on each call, so files may come and go
 * meanwhile. Names are tested by holdsFile() before layout() or holds() accepts them; path() joins
 * without any test.
 */
#include "datafolder.h"

#include "domain/datafolder.h"
#include "domain/settingskeys.h"
#include "platform/system/files.h"
#include "platform/system/settings.h"
#include "shared/logging.h"

#include <QDir>
#include <QFileInfo>

namespace runner {

namespace {
QStringList filesIn(const QString &folder, const QString &pattern) {
    // QDir would take an empty path for the current directory.
    if (folder.isEmpty()) return {};
    return QDir(actualPath(folder)).entryList({pattern}, QDir::Files, QDir::Name | QDir::IgnoreCase);
}

bool holdsFile(const QString &folder, const QString &file) {
    const bool isBare = !file.isEmpty() && !file.contains('/') && !file.contains('\\');
    return isBare && !folder.isEmpty() && fileExists(joinPath(folder, file));
}
}  // namespace

QString layoutFile(Family family, const QString &report) {
    return char(family) + report + ".vsr";
}

QString reportName(const QString &layoutFile) {
    // Takes off the family's letter and the four characters of ".vsr": "cCard List.vsr" has 14,
    // and the 9 from the second on are "Card List". The form isn't checked here.
    return layoutFile.mid(1, layoutFile.size() - 5);
}

DataFolder DataFolder::ofSettings() {
    return {databaseFolder(), Settings(SettingsKey::Database).text(SettingName::DatabaseName)};
}

DataFolder DataFolder::of(const QString &database) {
    const QFileInfo file(database);
    return {withSeparator(file.absolutePath()), file.fileName()};
}

void DataFolder::makeDefault() const {
    setDatabaseFolder(folder);
    Settings(SettingsKey::Database).set(SettingName::DatabaseName, name);
}

bool DataFolder::holds(const QString &file) const {
    return holdsFile(folder, file);
}

QString DataFolder::path(const QString &file) const {
    return actualPath(joinPath(folder, file));
}

QStringList DataFolder::errorLogs() const {
    return filesIn(folder, "*err.mdb");
}

QString DataFolder::layoutFolder() const {
    // The first folder with any layout serves for all of them; a layout that is missing there
    // isn't looked for in the other.
    for (const QString &place : {programFolder(), folder})
        if (!filesIn(place, "*.vsr").isEmpty()) return place;
    return {};
}

QString DataFolder::layout(const QString &file) const {
    const QString place = layoutFolder();
    const bool isLayout = file.endsWith(".vsr", Qt::CaseInsensitive) && holdsFile(place, file);
    return isLayout ? actualPath(joinPath(place, file)) : QString();
}

QStringList DataFolder::reports(Family family) const {
    QStringList names;
    // The family's letter must match in case, though the pattern doesn't ask for that.
    for (const QString &file : filesIn(layoutFolder(), "*.vsr"))
        if (file.front() == char(family)) names << reportName(file);
    names.sort(Qt::CaseInsensitive);
    return names;
}

void DataFolder::log(int number, const QString &text, const char *type) const {
    // Without the main database nothing is logged, so no log appears in a wrong folder.
    if (exists()) LogError(number, text, type, ownLog());
}

QString ShortenPath(const QString &folder, const QString &name) {
    const QString start = withSeparator(folder);
    if (start.size() + name.size() < 50) return start + name;
    // With a name of 12 characters this keeps 3 + 5 + 28 + 12 = 48. A name of more than 40 is
    // still shown whole, and the path grows longer.
    return start.left(3) + " ... " + start.right(std::max<qsizetype>(0, 40 - name.size())) + name;
}

}  // namespace runner
