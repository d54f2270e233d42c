#pragma once

#include <QString>

/// The system codes that get a treatment of their own. A site has its code in `Site.System`.
namespace SystemCode {
inline constexpr int R410 = 5;
inline constexpr int R7300UserIds = 6;
inline constexpr int R7300ChipKeys = 7;
inline constexpr int R7300VisaNet = 8;
}  // namespace SystemCode

/// What a system code says about a site's controller.
struct ControllerType {
    enum Family { Unknown, R410, R7300, TW6100 };

    int code = 0;
    Family family = Unknown;
    bool networks = false;  // it takes the cards of banks and fuel networks
    bool multiTrucking = false;

    bool takesCardUpdates() const { return family == R7300; }
    const char *captureFile() const;  // where its polled transactions go
};

ControllerType controllerType(int code);
inline ControllerType controllerType(const QString &code) {
    return controllerType(code.toInt());
}
