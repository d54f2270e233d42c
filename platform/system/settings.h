#pragma once

#include <optional>
#include <QString>

/// One key of the settings that the programs share, such as "Software\Tarnwell\Halcyon\Database".
/// Keys and names are matched without regard to case. A value is text, or a number kept as text;
/// one that is missing differs from an empty one. Several programs may read and write at once.
class Settings {
public:
    explicit Settings(const QString &key);

    /// The file that holds all keys: the one that HALCYON_SETTINGS names, else the user's own.
    static QString file();
    /// Where that file stands, ending in the separator; made where it is missing. Programs write their
    /// logs and other files of their own there, so that each set-up has its own.
    static QString folder();

    bool exists() const;  // the key, or one below it, holds a value
    std::optional<QString> find(const QString &name) const;
    QString text(const QString &name, const QString &fallback = {}) const;
    int number(const QString &name, int fallback = 0) const;

    // These fail with Error PermissionDenied where the file can't be written.
    void set(const QString &name, const QString &text);
    void set(const QString &name, int number);
    void remove(const QString &name);

private:
    void change(const QString &name, const std::optional<QString> &text);

    QString m_key;  // with "/" between its levels and at its end
};
