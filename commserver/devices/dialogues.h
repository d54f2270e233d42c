#pragma once

#include "clsdevice.h"

namespace commserver {

// The controllers and gauges that the server knows by name. They have no dialogue of their own yet and
// refuse every command like the base class.

class clsR410 : public clsDevice {  // the older site controller
public:
    using clsDevice::clsDevice;
};

class clsR7300 : public clsDevice {  // the newer one
public:
    using clsDevice::clsDevice;
};
class clsR7300_Standard : public clsR7300 {
public:
    using clsR7300::clsR7300;
};
class clsR7300_visanet : public clsR7300 {
public:
    using clsR7300::clsR7300;
};
class clsR7300_Multitruck : public clsR7300 {
public:
    using clsR7300::clsR7300;
};

class clsTGGeneral : public clsDevice {  // gauges with the common serial commands
public:
    using clsDevice::clsDevice;
};
class clsTG1500 : public clsDevice {
public:
    using clsDevice::clsDevice;
};
class clsTGLG1 : public clsDevice {
public:
    using clsDevice::clsDevice;
};
class clsTGLG3 : public clsDevice {
public:
    using clsDevice::clsDevice;
};
class clsTGVR350 : public clsDevice {
public:
    using clsDevice::clsDevice;
};

}  // namespace commserver
