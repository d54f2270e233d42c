// Built into every program and component, so that fileVersion() can tell its version.
#include "version.h"

[[gnu::used]] static const char versionMark[] = "Halcyon version " HALCYON_VERSION;
