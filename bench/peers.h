// Counterparts of our functions in another library, timed on the same data in the same run.
#pragma once

#include "arguments.h"

#include <functional>
#include <map>
#include <string>

// A peer takes a call of our function, prepares what the other library needs for the same data, and returns
// the work to be timed; an empty function if the library has no counterpart for this call. It may first
// replace data that no user would give the function.
using Peer = std::function<std::function<void()>(const variants::Call&)>;

inline std::map<std::string, Peer>& peers()
{
    static std::map<std::string, Peer> all;
    return all;
}

struct AddPeer {
    AddPeer(const char* function, Peer peer) { peers()[function] = std::move(peer); }
};
