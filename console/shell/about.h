#pragma once

#include "platform/forms/form.h"

namespace console {

/// What the console is, and which version: frmAbout("HFW ", window).exec().
class frmAbout : public Form {
public:
    frmAbout(const QString &TheVersionCaption, QWidget *parent);
};

}  // namespace console
