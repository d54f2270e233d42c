#pragma once

#include "logs.h"

namespace commserver {

/// The characters that a command-file string stands for: 'AT' or "AT" for the characters between the
/// quotes, (13) for the character with that code; anything else separates. ERR_PARSE when it is wrong.
QByteArray ParseText(const QString &text, Logs &logs);

}  // namespace commserver
