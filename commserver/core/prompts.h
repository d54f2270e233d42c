#pragma once

#include "devicelink.h"

namespace commserver {

/// How dialogues read the prompts of a site controller or tank gauge. Times are milliseconds.

/// Collects what the device sends until it is quiet for a while. ERR_UNKNOWN_ANSWER when it isn't
/// within the total time.
QByteArray Gobble(DeviceLink &link, int quietTime, int totalTime);

/// The last 10 characters of the answer's last line, without blanks around them and in capitals;
/// "l>" and "r>" stay as they are, and an answer with eight bells in a row is one bell.
QByteArray ReadPrompt(DeviceLink &link, int quietTime, int totalTime);
QByteArray SendAndReadPrompt(DeviceLink &link, const QByteArray &text, int quietTime, int totalTime);

/// Sends a CR until a prompt comes, at least once. Empty when none did.
QByteArray GetPromptWithCR(DeviceLink &link, int retries, int quietTime);

bool IsPrintable(char character);
QByteArray TrimNonPrintable(const QByteArray &text);  // from the first printable character to the last
QByteArray LastLine(const QByteArray &text);
QByteArray StripTrailingCR(const QByteArray &text);  // one CR, or one CR LF

}  // namespace commserver
