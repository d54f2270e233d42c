#pragma once

#include "shared/windows/aboutbox.h"

namespace console {

/// What the console is, and which version: frmAbout("HFW ", window).exec().
class frmAbout : public AboutBox {
public:
    frmAbout(const QString &TheVersionCaption, QWidget *parent);
};

}  // namespace console
