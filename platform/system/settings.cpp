/*
 * Reads and writes single values in an INI file. Each call makes a QSettings of its own, so a
 * Settings holds nothing but the prefix of its keys. text() and number() read through find();
 * set() and remove() go through change(), which holds a lock file while it looks up the key,
 * writes, and adjusts the file's time. Both ways pass names through spelled(), as QSettings itself
 * may tell upper and lower case apart.
 */
#include "settings.h"

#include "error.h"
#include "files.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QLockFile>
#include <QSettings>

namespace {
/// The path as the file spells it; as it is where the file doesn't have it.
QString spelled(const QSettings &settings, const QString &path) {
    for (const QString &known : settings.allKeys())
        if (known.compare(path, Qt::CaseInsensitive) == 0) return known;
    return path;
}

/// QSettings tells the versions of a file apart by size and time, which two quick changes can share.
void distinguishFrom(const QDateTime &previous, const QString &path) {
    // The previous time was read before the write; where the new one is no later, it is put a
    // millisecond after it.
    if (QFileInfo(path).lastModified() > previous) return;
    QFile file(path);
    if (file.open(QFile::ReadWrite)) file.setFileTime(previous.addMSecs(1), QFile::FileModificationTime);
}
}  // namespace

// "A\B" becomes "A/B/"; without the slash at the end, exists() would also take "A/Bc" for a key
// below it.
Settings::Settings(const QString &key) : m_key(QString(key).replace('\\', '/') + '/') {}

QString Settings::file() {
    const QString named = qEnvironmentVariable("HALCYON_SETTINGS");
    if (!named.isEmpty()) return QFileInfo(named).absoluteFilePath();
    return QSettings(QSettings::IniFormat, QSettings::UserScope, "Tarnwell", "Halcyon").fileName();
}

QString Settings::folder() {
    const QString folder = QFileInfo(file()).path();
    QDir().mkpath(folder);
    return withSeparator(folder);
}

bool Settings::exists() const {
    const QStringList keys = QSettings(file(), QSettings::IniFormat).allKeys();
    return std::any_of(keys.begin(), keys.end(),
                       [this](const QString &key) { return key.startsWith(m_key, Qt::CaseInsensitive); });
}

std::optional<QString> Settings::find(const QString &name) const {
    const QSettings settings(file(), QSettings::IniFormat);
    const QVariant value = settings.value(spelled(settings, m_key + name));
    if (!value.isValid()) return {};
    return value.toStringList().join(", ");  // a text with commas that somebody wrote without quotes
}

QString Settings::text(const QString &name, const QString &fallback) const {
    return find(name).value_or(fallback);
}

int Settings::number(const QString &name, int fallback) const {
    bool isNumber = false;
    // A missing value gives an empty text, which is no number and so leads to the fallback, just
    // as "12 km" does.
    const int number = text(name).toInt(&isNumber);
    return isNumber ? number : fallback;
}

void Settings::set(const QString &name, const QString &text) {
    change(name, text);
}
void Settings::set(const QString &name, int number) {
    change(name, QString::number(number));
}
void Settings::remove(const QString &name) {
    // No text at all makes change() remove the value; an empty text would be stored.
    change(name, {});
}

void Settings::change(const QString &name, const std::optional<QString> &text) {
    const QString path = file();
    QDir().mkpath(QFileInfo(path).path());
    // Held until the function ends. Otherwise two programs could both miss a name and add it in
    // different spellings.
    QLockFile changing(path + ".changing");
    bool changed = changing.lock();
    if (changed) {
        const QDateTime previous = QFileInfo(path).lastModified();
        QSettings settings(path, QSettings::IniFormat);
        const QString key = spelled(settings, m_key + name);
        if (text)
            settings.setValue(key, *text);
        else if (settings.contains(key))  // remove() takes the keys below along
            settings.remove(key);
        // Writes now rather than in the destructor, so that status() knows of a failure and the
        // file already has its new time.
        settings.sync();
        changed = settings.status() == QSettings::NoError;
        distinguishFrom(previous, path);
    }
    if (!changed)
        throw Error(ErrorNumber::PermissionDenied,
                    QStringLiteral("Cannot write the settings file %1").arg(path));
}
