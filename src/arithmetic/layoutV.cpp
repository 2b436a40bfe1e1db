#include "arithmetic/functions.h"
#include "arithmetic/layout.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"
#include "lanes/moveRow.h"
#include "lanes/transpose.h"

#include <array>
#include <cstring>
#include <utility>

using namespace nmb::arithmetic;

namespace {

// ---- Transposes, a tile at a time. transposeTile() returns the place in src for the next tile of the same
// columns. It is always inlined: RGB pixels took twice as long when it was called.

template <class T>
constexpr size_t tileWidth = sizeof(T) == 2 || sizeof(T) == 4 ? 4 : 8;

// Moves a pointer to the next row, and hides from the compiler by how much. Otherwise it would keep a pointer
// for each row of a tile.
template <class T>
void moveDown(Plane<T> plane, T*& pointer)
{
    pointer = plane.below(pointer);
    asm("" : "+r"(pointer));
}

// Transposes a tile of Height rows of 8 bytes: 8 columns of one byte, or 4 of two.
template <size_t Height, class T>
[[gnu::always_inline]] inline const T* transposeTile(Plane<const T> src, const T* from, Plane<T> dst, T* to)
{
    using Row = std::conditional_t<sizeof(T) == 1, uint8x8_t, int16x4_t>;
    std::array<Row, Height> rows;
#pragma clang loop unroll(full)
    for (Row& row : rows) {
        row = (Row)load<tileWidth<T>>(from);
        moveDown(src, from);
    }
    for (const auto& column : transposed(rows)) {
        store<Height>(to, column);
        moveDown(dst, to);
    }
    return from;
}

// Transposes 4 x 4 elements of four bytes. The halves of a row are stored one by one: joining them in a
// vector first would take more instructions.
template <size_t Height>
[[gnu::always_inline]] inline const uint32_t* transposeTile(Plane<const uint32_t> src, const uint32_t* from,
                                                            Plane<uint32_t> dst, uint32_t* to)
{
    const auto twoRows = [&] {
        const uint32x4_t first = vld1q_u32(from);
        moveDown(src, from);
        const uint32x4_t second = vld1q_u32(from);
        moveDown(src, from);
        return vtrnq_u32(first, second);
    };
    const uint32x4x2_t upper = twoRows(), lower = twoRows();
    const auto put = [&](uint32x2_t first, uint32x2_t second) {
        vst1_u32(to, first);
        vst1_u32(to + 2, second);
        moveDown(dst, to);
    };
    put(vget_low_u32(upper.val[0]), vget_low_u32(lower.val[0]));
    put(vget_low_u32(upper.val[1]), vget_low_u32(lower.val[1]));
    put(vget_high_u32(upper.val[0]), vget_high_u32(lower.val[0]));
    put(vget_high_u32(upper.val[1]), vget_high_u32(lower.val[1]));
    return from;
}

// Transposes 8 x 8 RGB pixels. Their rows have 24 bytes, and three transposes of 8 x 8 bytes give a vector
// for each of the 24 columns of bytes: red, green or blue of 8 pixels that become neighbours. Columns are
// stored as soon as their three vectors are complete: all 24 wouldn't leave enough registers.
template <size_t Height>
[[gnu::always_inline]] inline const Rgb888* transposeTile(Plane<const Rgb888> src, const Rgb888* from,
                                                          Plane<Rgb888> dst, Rgb888* to)
{
    const Plane bytes{reinterpret_cast<const uint8_t*>(from), src.stride};
    const uint8_t* row;
    std::array<uint8x8_t, 24> channels;
    size_t stored = 0;
#pragma clang loop unroll(full)
    for (size_t first = 0; first < channels.size(); first += 8) {
        std::array<uint8x8_t, Height> rows;
        row = bytes.data + first;
#pragma clang loop unroll(full)
        for (uint8x8_t& part : rows) {
            part = vld1_u8(row);
            moveDown(bytes, row);
        }
        const auto columns = transposed(rows);
        std::copy(columns.begin(), columns.end(), channels.begin() + first);
#pragma clang loop unroll(full)
        for (; stored + 3 <= first + 8; stored += 3) {
            const uint8x8x3_t pixels = {{channels[stored], channels[stored + 1], channels[stored + 2]}};
            vst3_u8(to->channels, pixels);
            moveDown(dst, to);
        }
    }
    return reinterpret_cast<const Rgb888*>(row - 16);
}

// Transposes an image tile by tile, or returns false when it is smaller than a tile. Tiles follow each other
// down a band of rows, so that rows of dst are written in whole lines of the cache, which then needn't be
// read first. Processors follow only four rows that are written at once: wider tiles are collected, and
// copied to dst a row at a time. The last tile of each row, and the last band, overlap those before them.
template <class T, size_t Height = tileWidth<T>>
bool transpose(Plane<const T> src, uint32_t width, uint32_t height, Plane<T> dst)
{
    constexpr size_t Width = tileWidth<T>, band = Width > 4 ? 128 : 64;
    constexpr size_t tilesOfLine = std::max<size_t>(32 / (Width * sizeof(T)), 1);
    if (width < Width || height < Height)
        return false;
    const bool fitsCache = uint64_t(width) * height * sizeof(T) <= 16384;
    T collected[Width * band];
    for (size_t top = 0, rows; top < height; top += rows) {
        rows = std::min((height - top) / Height * Height, band);
        if (!rows) {
            rows = Height;
            top = height - Height;
        }
        for (size_t x = 0; x < width; x += Width) {
            const size_t column = std::min<size_t>(x, width - Width);
            const T* from = src.row(top) + column;
            const Plane to{dst.row(column) + top, dst.stride};
            if (fitsCache) {
                for (size_t y = 0; y < rows; y += Height)
                    from = transposeTile<Height>(src, from, to, to.data + y);
                continue;
            }
            const Plane near = Width > 4 ? Plane{collected, uint32_t(band * sizeof(T))} : to;
            // The next cache line of every row is prefetched. Neighbouring tiles that lie in the same cache
            // lines share this work: each does it for every tilesOfLine-th row.
            Plane lines{src.row(top + x / Width % tilesOfLine) + column, uint32_t(src.stride * tilesOfLine)};
            for (size_t y = 0; y < rows; y += Height) {
                for (size_t i = 0; i < Height; i += tilesOfLine) {
                    prefetchLine<32>(lines.data);
                    lines.data = lines.below(lines.data);
                }
                from = transposeTile<Height>(src, from, near, near.data + y);
            }
            for (size_t i = 0; i < Width && Width > 4; ++i)
                copyRow(to.row(i), near.row(i), rows);
        }
    }
    return true;
}

} // namespace

void nmbTransposeu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint8_t* dst, uint32_t dstStride)
{
    if (!transpose(Plane{src, srcStride}, srcWidth, srcHeight, Plane{dst, dstStride}))
        nmbTransposeu8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbTransposeu16V(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint16_t* dst, uint32_t dstStride)
{
    if (!transpose<uint16_t, 8>(Plane{src, srcStride}, srcWidth, srcHeight, Plane{dst, dstStride}))
        nmbTransposeu16C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbTransposef32V(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                      uint32_t dstStride)
{
    if (!transpose(Plane{reinterpret_cast<const uint32_t*>(src), srcStride}, srcWidth, srcHeight,
                   Plane{reinterpret_cast<uint32_t*>(dst), dstStride}))
        nmbTransposef32C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbTransposeRGB888u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride)
{
    const Plane from{reinterpret_cast<const Rgb888*>(src), srcStride};
    const Plane to{reinterpret_cast<Rgb888*>(dst), dstStride};
    if (!transpose(from, srcWidth, srcHeight, to))
        nmbTransposeRGB888u8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    return NIMBRO_RESULT_OK;
}

// ---- Flips

namespace {

template <size_t Size, class T, size_t... i>
Vector<T, Size> loadReversed(const T* from, std::index_sequence<i...>)
{
    const Vector<T, Size> vector = load<Size>(from);
    constexpr size_t half = sizeof...(i);
#ifdef __arm__
    // ARMv7 reverses each half by itself: a vext that swaps them afterwards would take longer.
    const auto high = __builtin_shufflevector(vector, vector, (Size - 1 - i)...);
    const auto low = __builtin_shufflevector(vector, vector, (half - 1 - i)...);
    return __builtin_shufflevector(high, low, i..., (half + i)...);
#else
    return __builtin_shufflevector(vector, vector, (Size - 1 - i)..., (half - 1 - i)...);
#endif
}

// Loads Size pixels and reverses their order.
template <size_t Size, class T>
auto reversed(const T* from)
{
    if constexpr (sizeof(T) == 3) {
        const uint8x8x3_t pixels = vld3_u8(from->channels);
        return uint8x8x3_t{{vrev64_u8(pixels.val[0]), vrev64_u8(pixels.val[1]), vrev64_u8(pixels.val[2])}};
    } else {
        return loadReversed<Size>(from, std::make_index_sequence<Size / 2>());
    }
}

template <class T, class V>
void put(T* to, const V& pixels)
{
    if constexpr (sizeof(T) == 3)
        vst3_u8(to->channels, pixels);
    else
        store<sizeof(V) / sizeof(T)>(to, pixels);
}

// The source and the destination with which moveRow() reverses a row: the destination is written from its
// end.
template <class T, size_t Size>
struct Forwards {
    const T* at;

    Forwards operator+(ptrdiff_t pixels) const { return {at + pixels}; }
    void advance() { movePointer(at, Size); }
    void prefetch() const { prefetchAhead<2 * Size * sizeof(T)>(at); }
    auto load() const { return reversed<Size>(at); }
};
template <class T, size_t Size>
struct Backwards {
    T* end;

    Backwards operator+(ptrdiff_t pixels) const { return {end - pixels}; }
    void advance() { movePointer(end, -ptrdiff_t(Size)); }
    template <class V>
    void store(const V& pixels) const
    {
        put(end - Size, pixels);
    }
};

struct Rows {
    template <class T>
    static void copy(const T* from, T* to, size_t n)
    {
        copyRow(to, from, n);
    }

    template <class T, size_t Size = sizeof(T) == 3 ? 8 : 16 / sizeof(T)>
    static void reverseCopy(const T* from, T* to, size_t n)
    {
        if (n == Size)
            put(to, reversed<Size>(from));
        else if (!moveRow<Size>(Forwards<T, Size>{from}, Backwards<T, Size>{to + n}, n))
            std::reverse_copy(from, from + n, to);
    }

    template <class T, size_t Size = sizeof(T) == 3 ? 8 : 16 / sizeof(T)>
    static void exchange(T* a, T* b, size_t n)
    {
        if (n >= Size) {
            const auto both = [=](size_t i) {
                return std::pair(reversed<Size>(a + i), reversed<Size>(b + n - Size - i));
            };
            moveBlocks<Size>(n, both, [=](size_t i, const auto& pixels) {
                put(a + i, pixels.second);
                put(b + n - Size - i, pixels.first);
            });
        } else {
            for (size_t i = 0; i < n; ++i)
                std::swap(a[i], b[n - 1 - i]);
        }
    }
};

} // namespace

void nmbFlipu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                uint32_t dstStride, int32_t dir)
{
    flip<Rows>("nmbFlipu8", src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

void nmbFlipu16V(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                 uint16_t* dst, uint32_t dstStride, int32_t dir)
{
    flip<Rows>("nmbFlipu16", src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

nmbResult nmbFlipRGB888u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride, int32_t dir)
{
    // For an unknown direction the portable form copies the image; this one leaves dst as it is.
    if (src != dst && (dir < 1 || dir > 3))
        return NIMBRO_RESULT_OK;
    if (srcWidth < 8)
        return nmbFlipRGB888u8C(src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
    const bool done = flip<Rows>("nmbFlipRGB888u8", reinterpret_cast<const Rgb888*>(src), srcWidth, srcHeight,
                                 srcStride, reinterpret_cast<Rgb888*>(dst), dstStride, dir);
    return done ? NIMBRO_RESULT_OK : NIMBRO_RESULT_BAD_ARGUMENT;
}

// ---- Copies

int nmbCopyV(void* dst, const void* src, uint32_t size)
{
    if (!dst)
        return 1;
    memcpy(dst, src, size);
    return 0;
}

void nmbCopyRotated17x17u8V(const uint8_t* region, uint8_t* patch, uint32_t orientation)
{
    const auto& phasor = phasorOf(orientation);
    const int32x4_t steps = {0, 1, 2, 3};
    for (int v = -patchReach; v <= patchReach; ++v, patch += 2 * patchReach + 1) {
        for (int u = -patchReach; u < patchReach; u += 8) {
            // Two neighbouring pixels of the upper and of the lower row, for each of eight points.
            uint16_t upper[8], lower[8];
            // The fractions of x (parts[0]) and y (parts[1]), each for points 0 to 3 and for points 4 to 7.
            uint16x4_t parts[2][2];
            for (int half = 0; half < 2; ++half) {
                const int32x4_t across = vaddq_s32(steps, vdupq_n_s32(u + 4 * half));
                const int32x4_t x =
                    vshlq_n_s32(vmlaq_n_s32(vdupq_n_s32(-v * phasor[1]), across, phasor[0]), 2);
                const int32x4_t y =
                    vshlq_n_s32(vmlaq_n_s32(vdupq_n_s32(v * phasor[0]), across, phasor[1]), 2);
                const int32x4_t at = vmlaq_n_s32(vshrq_n_s32(x, 16), vshrq_n_s32(y, 16), regionSize);
                int32_t offsets[4];
                vst1q_s32(offsets, at);
                for (int i = 0; i < 4; ++i) {
                    const uint8_t* pixel = region + regionMiddle + offsets[i];
                    memcpy(upper + 4 * half + i, pixel, 2);
                    memcpy(lower + 4 * half + i, pixel + regionSize, 2);
                }
                parts[0][half] = vmovn_u32(vreinterpretq_u32_s32(x));
                parts[1][half] = vmovn_u32(vreinterpretq_u32_s32(y));
            }
            // vqdmulhq returns the upper 16 bits of 2ab. The fraction is unsigned, so it is halved first to
            // fit a signed lane. Nothing is lost: x and y are multiples of 4.
            const auto mix = [&](int16x8_t a, int16x8_t b, const uint16x4_t(&part)[2]) {
                const uint16x8_t halved = vshrq_n_u16(vcombine_u16(part[0], part[1]), 1);
                return vaddq_s16(a, vqdmulhq_s16(vsubq_s16(b, a), vreinterpretq_s16_u16(halved)));
            };
            const auto widened = [](uint8x8_t a) { return vreinterpretq_s16_u16(vmovl_u8(a)); };
            const uint8x8x2_t top = vld2_u8(reinterpret_cast<const uint8_t*>(upper));
            const uint8x8x2_t bottom = vld2_u8(reinterpret_cast<const uint8_t*>(lower));
            const int16x8_t value =
                mix(mix(widened(top.val[0]), widened(top.val[1]), parts[0]),
                    mix(widened(bottom.val[0]), widened(bottom.val[1]), parts[0]), parts[1]);
            vst1_u8(patch + patchReach + u, vmovn_u16(vreinterpretq_u16_s16(value)));
        }
        patch[2 * patchReach] = rotatedPixel(region, phasor, patchReach, v);
    }
}
