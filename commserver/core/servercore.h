#pragma once

#include "clients.h"
#include "devicework.h"
#include "killfiles.h"
#include "platform/messages/messagesocket.h"
#include "port.h"
#include "replies.h"
#include "status.h"

namespace commserver {

/// What the parts of the server share.
struct ServerCore {
    Logs logs;
    clsKillFiles killFiles;
    clsClients clients;
    MessageSocket socket;
    Replies replies{socket, clients, logs};
    Status status;
    Port port{logs};
    DeviceWork work{port.deviceLink()};
    bool ending = false;  // every message is refused
};

}  // namespace commserver
