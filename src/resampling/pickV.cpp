#include "resampling/pick.h"

#include "lanes/neon.h"
#include "resampling/windows.h"

#include <cstring>

namespace nmb::resampling {

// Divides rows into strips of Eights groups of eight columns. The last strip ends with the row and may
// overlap the one before it. A strip's source pixels lie in a Stretch (windows.h) of Length pixels.
template <size_t Length, size_t Eights>
class PixelPicker::Strips {
public:
    // Returns false if a row is shorter than a strip or a Stretch, or if source pixels lie too far apart.
    static bool fill(const PixelPicker& picker, uint32_t srcWidth)
    {
        const uint32_t n = picker.n_, lastBegin = srcWidth - Length;
        const uint16_t* const columns = picker.columns_;
        if (n < size || srcWidth < Length ||
            columns[size - 1] - std::min<uint32_t>(columns[0], lastBegin) >= Length)
            return false;
        Strip* strip = static_cast<Strip*>(picker.strips_);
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

    // Two rows at once: they share the places, and one hides the latency of the other's look-ups.
    static void pick(const PixelPicker& picker, Plane<const uint8_t> src, const uint16_t* rows,
                     Plane<uint8_t> dst, uint32_t height)
    {
        for (uint32_t y = 0; y < height; y += 2) {
            const uint32_t next = std::min(y + 1, height - 1);
            const uint8_t *const a = src.row(rows[y]), *const b = src.row(rows[next]);
            if (a == b)
                pickTwo<true>(picker, a, b, dst.row(y), dst.row(next));
            else
                pickTwo<false>(picker, a, b, dst.row(y), dst.row(next));
        }
    }

private:
    static constexpr uint32_t size = 8 * Eights;

    struct Strip {
        uint32_t begin;       // the first column of the Stretch
        uint8_t places[size]; // indices into the Stretch
    };

    template <bool AreSame>
    static void pickTwo(const PixelPicker& picker, const uint8_t* fromA, const uint8_t* fromB, uint8_t* toA,
                        uint8_t* toB)
    {
        const Strip* strip = static_cast<const Strip*>(picker.strips_);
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
            fetchAhead<Length>(fromA + begin);
            lookUp(fromA + begin, places, a);
            if constexpr (!AreSame) {
                fetchAhead<Length>(fromB + begin);
                lookUp(fromB + begin, places, b);
            }
            begin = (++strip)->begin; // for the next strip, before it is needed
            store(a, toA);
            store(AreSame ? a : b, toB);
        };
        uint32_t n = picker.n_;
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

struct PixelPicker::Method {
    bool (*fill)(const PixelPicker&, uint32_t srcWidth);
    Pick* pick;

    template <size_t Length, size_t Eights>
    static constexpr Method of()
    {
        return {Strips<Length, Eights>::fill, Strips<Length, Eights>::pick};
    }
};

// The fastest first
constexpr PixelPicker::Method PixelPicker::methods[] = {
    Method::of<16, 4>(), Method::of<32, 4>(), Method::of<32, 2>(), Method::of<16, 1>(), Method::of<32, 1>(),
};

PixelPicker::PixelPicker(const uint16_t* columns, uint32_t n, uint32_t srcWidth, void* memory)
    : columns_(columns), n_(n), strips_(memory)
{
    for (const Method& method : methods)
        if (method.fill(*this, srcWidth)) {
            pick_ = method.pick;
            break;
        }
}

void PixelPicker::pick(Plane<const uint8_t> src, const uint16_t* rows, Plane<uint8_t> dst,
                       uint32_t height) const
{
    if (pick_)
        return pick_(*this, src, rows, dst, height);
    // Local copies: the compiler needn't read them again after each store.
    const uint16_t* const columns = columns_;
    const size_t n = n_;
    for (uint32_t y = 0; y < height; ++y) {
        const uint8_t* const from = src.row(rows[y]);
        uint8_t* const to = dst.row(y);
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
