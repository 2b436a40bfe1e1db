// Searches rows of marks: bytes that say what is known of each pixel.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nmb {

// As many marks as a register holds.
using Marks = size_t;
constexpr Marks inEach(uint8_t bits)
{
    return ~Marks() / 255 * bits;
}

// Returns the bits that are set in any of Size marks.
template <size_t Size>
Marks eitherOf(const uint8_t* marks)
{
    Marks words[Size / sizeof(Marks)], any = 0;
    memcpy(words, marks, sizeof words);
    for (const Marks word : words)
        any |= word;
    return any;
}

// Skips blocks of Size marks in which no mark has any of "bits" set. Returns the first other block. If there
// is none, returns "end" or a place past it.
template <uint8_t bits, size_t Size = 16>
const uint8_t* skipUnmarked(const uint8_t* marks, const uint8_t* end)
{
    while (marks < end && !(eitherOf<Size>(marks) & inEach(bits)))
        marks += Size;
    return marks;
}

// Calls work(x) for blocks of marks, x to x + Size - 1, so that each of the n marks that isn't 0 lies in a
// block. Blocks of zeros are skipped. The last block may overlap the one before it. n must be at least Size.
template <size_t Size, class Work>
void eachMarkedBlock(const uint8_t* marks, size_t n, Work work)
{
    const uint8_t* const last = marks + n - Size;
    for (const uint8_t* at = marks; (at = skipUnmarked<255, Size>(at, last)) < last; at += Size)
        work(size_t(at - marks));
    if (skipUnmarked<255, Size>(last, last + 1) == last)
        work(n - Size);
}

// Calls visit(x) for each of n bytes in which "bit" is set, from left to right, until it returns false. Then
// this function returns false, too.
template <uint8_t bit, class Visit>
bool eachMarked(const uint8_t* marks, size_t n, Visit visit)
{
    static_assert(bit && (bit & (bit - 1)) == 0);
    const uint8_t *at = marks, *const end = marks + n, *const whole = end - n % 16;
    while ((at = skipUnmarked<bit>(at, whole)) < whole)
        for (const uint8_t* const next = at + 16; at < next; at += sizeof(Marks)) {
            Marks some;
            memcpy(&some, at, sizeof some);
            for (some &= inEach(bit); some; some &= some - 1)
                if (!visit(size_t(at - marks) + size_t(__builtin_ctzl(some)) / 8))
                    return false;
        }
    for (; at < end; ++at)
        if (*at & bit && !visit(size_t(at - marks)))
            return false;
    return true;
}

} // namespace nmb
