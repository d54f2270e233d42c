#pragma once

#include "console/editor/twutility.h"
#include "platform/forms/controls.h"

namespace console {

/// Offers the sites or cards that a transaction can have. There may be very many, so it holds only the
/// chosen one until the operator begins to choose. That one need not exist any more.
class KeyList : public DropDown {
    Q_OBJECT
public:
    KeyList(const QString &name, const Database &db, TWUtility::Offer offer);

    QString key() const { return currentData().toString(); }
    void setKey(const QString &key, const QString &name = {});

private:
    void fill() override;

    const TWUtility m_utility;
    const TWUtility::Offer m_offer;
    bool m_isFilled = false;
};

}  // namespace console
