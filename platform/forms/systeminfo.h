#pragma once

/// Starts the desktop's program that tells about the machine. False: there is none.
bool StartSysInfo();
