#pragma once

#include "platform/forms/form.h"

/// What the console is, and which version: frmAbout("HFW ", window).exec().
class frmAbout : public Form {
public:
    frmAbout(const QString &TheVersionCaption, QWidget *parent);
};
