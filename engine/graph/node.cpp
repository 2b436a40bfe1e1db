#include "engine/graph/graphNode.h"

#include "engine/base/log.h"

namespace zun::graph {

void NodeTask::run()
{
    const auto fail = [this](const char* why) {
        TARU::logFailure("Graph node \"%s\" failed: %s", node->node->name().c_str(), why);
        result = 1;
    };
    try {
        result = node->node->runAll(hardware);
        if (result != 0)
            TARU::logFailure("Graph node \"%s\" failed with %d", node->node->name().c_str(), result);
    } catch (const std::exception& exception) {
        fail(exception.what());
    } catch (...) {
        fail("unknown exception");
    }
}

void HardwareEstimate::update(uint64_t duration)
{
    // The first run isn't typical (cold caches, lazy allocations), so its duration is ignored. An estimate of
    // 1 means that the node has run, but isn't measured yet.
    if (count == 0)
        estimate = estimate ? estimate : 1;
    else if (count == 1 && estimate == 1)
        estimate = duration;
    else
        estimate =
            static_cast<uint64_t>(static_cast<float>(estimate) * 0.5f + static_cast<float>(duration) * 0.5f);
    lastDuration = duration;
    ++count;
}

} // namespace zun::graph
