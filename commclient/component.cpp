/*
 * Names commclient::Conduit as the class behind the TWComDLL component.
 */
#include "platform/system/component.h"

#include "conduit.h"

HALCYON_COMPONENT(TWComDLL, commclient::Conduit)
