// Searches rows of marks: bytes that say what is known of each pixel.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nmb::edges {

// Calls visit(x) for each of n bytes in which "bit" is set, from left to right.
template <uint8_t bit, class Visit>
void eachMarked(const uint8_t* marks, size_t n, Visit visit)
{
    static_assert(bit && (bit & (bit - 1)) == 0);
    const auto load = [](const uint8_t* from) {
        uint32_t four;
        memcpy(&four, from, sizeof four);
        return four & bit * 0x01010101u;
    };
    const uint8_t *at = marks, *const end = marks + n;
    while (end - at >= 8) {
        // Most pixels have no mark, so a short loop skips eight of them at a time.
        uint32_t first, second;
        do {
            first = load(at);
            second = load(at + 4);
            at += 8;
        } while (!(first | second) && end - at >= 8);
        for (; first; first &= first - 1)
            visit(size_t(at - marks) - 8 + size_t(__builtin_ctz(first)) / 8);
        for (; second; second &= second - 1)
            visit(size_t(at - marks) - 4 + size_t(__builtin_ctz(second)) / 8);
    }
    for (; at < end; ++at)
        if (*at & bit)
            visit(size_t(at - marks));
}

} // namespace nmb::edges
