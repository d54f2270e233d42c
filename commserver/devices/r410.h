#pragma once

#include "sitecontroller.h"

namespace commserver {

/// The older site controller: a menu, transactions of fixed width, and cards and accounts in banks.
class clsR410 : public SiteController {
public:
    explicit clsR410(DeviceHost &host);

private:
    int headerLength() const override { return 0; }
    QByteArrayList captureLines(const QByteArrayList &list, const ConnectRequest &request) const override;
    void backUpCards(Operation &operation) override;
    void restoreCards(Operation &operation) override;  // of the one bank that the file's name tells
};

}  // namespace commserver
