#pragma once

#include "platform/forms/form.h"

namespace console {

/// The versions of the system's programs and components.
class frmModuleInfo : public Form {
public:
    explicit frmModuleInfo(QWidget *parent);
};

}  // namespace console
