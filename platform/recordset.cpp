#include "recordset.h"
