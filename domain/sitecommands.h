#pragma once

#include "platform/system/texts.h"

/// What an operator or an event can have done at a site.
struct SiteCommand {
    int code = 0;
    TextEntry title{};
    const char *pollLogColumn = nullptr;  // for its result; the terminal has none
    bool restores = false;                // sends a file that the operator chooses

    explicit operator bool() const { return code != 0; }
};

SiteCommand siteCommand(int code);  // false for all other codes
