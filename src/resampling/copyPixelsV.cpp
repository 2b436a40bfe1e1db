#include "resampling/copyPixels.h"

#include "lanes/neon.h"
#include "resampling/lookUps.h"

#include <cstring>

namespace nmb::resampling {

namespace {

// Copies rows in strips of Eights groups of eight columns. The last strip ends with the row and may overlap
// the one before it. A strip's source pixels lie in a Stretch (lookUps.h) of Length pixels.
template <size_t Length, size_t Eights>
class Strips {
public:
    // Returns false, with nothing written, if a row is shorter than a strip or a Stretch, or if source pixels
    // lie too far apart.
    static bool copy(const Scaling image, const uint16_t* columns, const uint16_t* rows, void* memory)
    {
        Strip* const strips = static_cast<Strip*>(memory);
        if (!fill(strips, columns, image.dstWidth, image.srcWidth))
            return false;
        // Two rows at once: they share the places, and one hides the latency of the other's look-ups.
        for (uint32_t y = 0; y < image.dstHeight; y += 2) {
            const uint32_t next = std::min(y + 1, image.dstHeight - 1);
            const uint8_t *const a = image.src.row(rows[y]), *const b = image.src.row(rows[next]);
            if (a == b)
                copyTwo<true>(strips, image.dstWidth, a, b, image.dst.row(y), image.dst.row(next));
            else
                copyTwo<false>(strips, image.dstWidth, a, b, image.dst.row(y), image.dst.row(next));
        }
        return true;
    }

private:
    static constexpr uint32_t size = 8 * Eights;

    struct Strip {
        uint32_t begin;       // the first column of the Stretch
        uint8_t places[size]; // indices into the Stretch
    };

    static bool fill(Strip* strip, const uint16_t* columns, uint32_t n, uint32_t srcWidth)
    {
        const uint32_t lastBegin = srcWidth - Length;
        if (n < size || srcWidth < Length ||
            columns[size - 1] - std::min<uint32_t>(columns[0], lastBegin) >= Length)
            return false;
        uint16x8_t farthest = vdupq_n_u16(0);
        for (uint32_t x = 0; x < n; x += size, ++strip) {
            const uint16_t* const from = columns + std::min(x, n - size);
            strip->begin = std::min<uint32_t>(from[0], lastBegin);
            const uint16x8_t begin = vdupq_n_u16(static_cast<uint16_t>(strip->begin));
            uint8x8_t places[Eights];
            for (size_t i = 0; i < Eights; ++i) {
                const uint16x8_t eight = vsubq_u16(vld1q_u16(from + 8 * i), begin);
                farthest = vmaxq_u16(farthest, eight);
                places[i] = vmovn_u16(eight);
            }
            store(places, strip->places);
        }
        const uint8x8_t tooFar = vqshrn_n_u16(farthest, Length == 16 ? 4 : 5);
        return !vget_lane_u64(vreinterpret_u64_u8(tooFar), 0);
    }

    // Copies a row of n pixels from each of two source rows.
    template <bool AreSame>
    static void copyTwo(const Strip* strip, uint32_t n, const uint8_t* fromA, const uint8_t* fromB,
                        uint8_t* toA, uint8_t* toB)
    {
        uint32_t begin = strip->begin;
        const auto next = [&] {
            uint8x8_t places[Eights], a[Eights], b[Eights];
            for (size_t i = 0; i + 1 < Eights; i += 2) {
                const uint8x16_t two = vld1q_u8(strip->places + 8 * i);
                places[i] = vget_low_u8(two);
                places[i + 1] = vget_high_u8(two);
            }
            if constexpr (Eights % 2)
                places[Eights - 1] = vld1_u8(strip->places + 8 * (Eights - 1));
            prefetchAhead<Length>(fromA + begin);
            lookUp(fromA + begin, places, a);
            if constexpr (!AreSame) {
                prefetchAhead<Length>(fromB + begin);
                lookUp(fromB + begin, places, b);
            }
            begin = (++strip)->begin; // for the next strip, before it is needed
            store(a, toA);
            store(AreSame ? a : b, toB);
        };
        for (; n >= size; n -= size, toA += size, toB += size)
            next();
        if (n) {
            toA -= size - n;
            toB -= size - n;
            next();
        }
    }

    static void lookUp(const uint8_t* from, const uint8x8_t (&places)[Eights], uint8x8_t (&to)[Eights])
    {
        const Stretch<Length> stretch(from);
        for (size_t i = 0; i < Eights; ++i)
            to[i] = stretch.pick(places[i]);
    }

    static void store(const uint8x8_t (&groups)[Eights], uint8_t* to)
    {
        for (size_t i = 0; i + 1 < Eights; i += 2)
            vst1q_u8(to + 8 * i, vcombine_u8(groups[i], groups[i + 1]));
        if constexpr (Eights % 2)
            vst1_u8(to + 8 * (Eights - 1), groups[Eights - 1]);
    }
};

} // namespace

void copyPixels(const Scaling image, const uint16_t* columns, const uint16_t* rows, void* memory)
{
    // The fastest first
    if (Strips<16, 4>::copy(image, columns, rows, memory) ||
        Strips<32, 4>::copy(image, columns, rows, memory) ||
        Strips<32, 2>::copy(image, columns, rows, memory) ||
        Strips<16, 1>::copy(image, columns, rows, memory) ||
        Strips<32, 1>::copy(image, columns, rows, memory))
        return;
    const size_t n = image.dstWidth;
    for (uint32_t y = 0; y < image.dstHeight; ++y) {
        const uint8_t* const from = image.src.row(rows[y]);
        uint8_t* const to = image.dst.row(y);
        size_t x = 0;
        for (; x + 4 <= n; x += 4) {
            const uint16_t* const at = columns + x;
            const uint8_t four[] = {from[at[0]], from[at[1]], from[at[2]], from[at[3]]};
            memcpy(to + x, four, 4);
        }
        for (; x < n; ++x)
            to[x] = from[columns[x]];
    }
}

} // namespace nmb::resampling
