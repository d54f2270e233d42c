#pragma once

#include "platform/forms/layout.h"
#include "texts/console/equipment.h"

#include <QLabel>

namespace console {

/// The first line of a dialog that works on one site.
inline LayoutItem siteLine(const QString &siteName) {
    QLabel *name;
    const LayoutItem site = plainText("lblSiteName", siteName).labelled(text(Text::PumpsSite)).to(name);
    name->setTextFormat(Qt::PlainText);
    return column({site});
}

}  // namespace console
