// Counterparts of our functions in another library, timed on the same data in the same run.
#pragma once

#include "arguments.h"

#include <functional>
#include <map>
#include <string>

// Returns the peer's work for a call, with whatever it needs made ready.
using Peer = std::function<std::function<void()>(const variants::Call&)>;

inline std::map<std::string, Peer>& peers()
{
    static std::map<std::string, Peer> all;
    return all;
}

struct AddPeer {
    AddPeer(const char* function, Peer peer) { peers()[function] = std::move(peer); }
};
