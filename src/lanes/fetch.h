// Prefetches: without them, code for streams of data waits for memory at each new line of the cache.
#pragma once

namespace nmb {

// Requests the line of the cache that lies "Ahead" bytes behind "from". It may lie outside the image, as a
// request never faults.
template <int Ahead, class T>
[[gnu::always_inline]] inline void fetchAhead(const T* from)
{
#ifdef NIMBRO_SHOWS_FETCHES
    // For the benchmark's simulated processor: plugins of the emulator don't see pld, but they see a load.
    asm volatile("pld [%0, %1]\n\tldrb r12, [%0, %1]" : : "r"(from), "i"(Ahead) : "r12");
#else
    __builtin_prefetch(reinterpret_cast<const char*>(from) + Ahead);
#endif
}

} // namespace nmb
