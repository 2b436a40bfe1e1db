// Prefetching. An in-order processor waits for memory at each new line of the cache unless the line was
// prefetched early enough; processors that do so by themselves follow only two or three rows, and stop at the
// end of a page.
#pragma once

#include <cstddef>

namespace nmb {

// Prefetches the line of the cache that holds the byte "Ahead" bytes after "from". It may lie outside the
// image: a prefetch never faults.
template <int Ahead, class T>
[[gnu::always_inline]] inline void prefetchLine(const T* from)
{
#ifdef NIMBRO_SHOWS_PREFETCHES
    // For the benchmark's simulated processor: plugins of the emulator don't see pld, but they see a load.
    asm volatile("pld [%0, %1]\n\tldrb r12, [%0, %1]" : : "r"(from), "i"(Ahead) : "r12");
#else
    __builtin_prefetch(reinterpret_cast<const char*>(from) + Ahead);
#endif
}

// For loops that read "Bytes" bytes from "from" in each step. Prefetches as many bytes 192 bytes further on:
// memory has answered when the loop gets there. There is a prefetch for every 32 bytes, the smallest line of
// the cache. Desktop processors follow many rows by themselves, so nothing is prefetched there.
template <size_t Bytes, int Ahead = 192, class T>
[[gnu::always_inline]] inline void prefetchAhead([[maybe_unused]] const T* from)
{
#ifdef __arm__
    prefetchLine<Ahead>(from);
#endif
    if constexpr (Bytes > 32)
        prefetchAhead<Bytes - 32, Ahead + 32>(from);
}

} // namespace nmb
