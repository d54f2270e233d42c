#pragma once

/// The keys of the settings, and the names of the values that more than one program reads.
namespace SettingsKey {
inline constexpr char Database[] = "Software\\Tarnwell\\Halcyon\\Database";
inline constexpr char Console[] = "Software\\Tarnwell\\Halcyon\\HFW";
inline constexpr char RecentWindows[] = "Software\\Tarnwell\\Halcyon\\HFW\\HFW Recent";
inline constexpr char Reporter[] = "Software\\Tarnwell\\Halcyon\\Tallix";
inline constexpr char SchedulerStartUp[] = "Software\\Tarnwell\\Halcyon\\KELT\\StartUp";
inline constexpr char Server[] = "Software\\Tarnwell\\Settings\\COM Server";
inline constexpr char ServerPorts[] = "Software\\Tarnwell\\Settings\\COM Server\\Ports";
inline constexpr char Terminal[] = "Software\\Tarnwell\\Settings\\COM Server\\Terminal";
}  // namespace SettingsKey

namespace SettingName {
inline constexpr char DatabaseFolder[] = "Db Path";  // of SettingsKey::Database
inline constexpr char DatabaseName[] = "Db Name";
inline constexpr char BackupFolder[] = "Db Backup";
inline constexpr char ModemInit[] = "Modem Init";  // of SettingsKey::Server
}  // namespace SettingName

inline constexpr char DefaultModemInit[] = "AT&FE0V1X4S7=120&C1";
