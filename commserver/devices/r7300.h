#pragma once

#include "sitecontroller.h"

namespace commserver {

/// The newer site controller: letter-coded records, card updates, and a port through to the tank gauge.
/// Its variants differ in the cards that they take, not on the line.
class clsR7300 : public SiteController {
public:
    explicit clsR7300(DeviceHost &host);

private:
    int carryOut(const DeviceCommand &command) override;
    int headerLength() const override { return 1; }
    QByteArrayList captureLines(const QByteArrayList &list, const ConnectRequest &request) const override;
    void backUpCards(Operation &operation) override;
    void restoreCards(Operation &operation) override;
    void updateCards(Operation &operation);
    QByteArray cardFields();
    static bool isCardBackup(const QByteArrayList &records);
};

}  // namespace commserver
