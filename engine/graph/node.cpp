#include "engine/graph/node.h"

namespace zun::graph {

void HardwareEstimate::update(uint64_t duration)
{
    // The first run is never typical: it only marks the estimate as known, with 1 when there was none.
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
