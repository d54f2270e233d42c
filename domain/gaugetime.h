#pragma once

/// How many seconds a command to a tank gauge may take. On a slow line its answer needs minutes, in which
/// the communication server has nothing to tell its client.
inline constexpr int LongestGaugeCommand = 20 * 60;
