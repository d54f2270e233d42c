// Built into every program and component, so that fileVersion() can tell its version.
[[gnu::used]] static const char versionMark[] = "Halcyon version " HALCYON_VERSION;
