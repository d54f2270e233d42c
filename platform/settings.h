#pragma once

#include <QString>
#include <optional>

/// One key of the settings that the programs share, such as "Software\Tarnwell\Halcyon\Database".
/// Keys and names are matched without regard to case. HALCYON_SETTINGS names another settings file.
class Settings {
public:
    explicit Settings(const QString &key) : m_key(key) {}

    bool exists() const;  // the key holds a value
    std::optional<QString> find(const QString &name) const;
    QString text(const QString &name, const QString &fallback = {}) const;
    int number(const QString &name, int fallback = 0) const;
    void set(const QString &name, const QString &text);
    void set(const QString &name, int number);
    void remove(const QString &name);

private:
    QString m_key;
};
