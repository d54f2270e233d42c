#pragma once

#include "forecourt.h"

namespace simsite {

/// Answers one call as a TLS-350 does; behind a passthrough port, until a CR comes.
void answerAsGauge(Forecourt &forecourt, Line &line, bool passthrough = false);

}  // namespace simsite
