#include "maintenance.h"
