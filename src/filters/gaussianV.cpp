#include "filters/gaussian.h"

#include "filters/functions.h"
#include "filters/rowsV.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"

#include <algorithm>

using namespace nmb::filters;

namespace {

// ---- Margins: the pixels whose window reaches outside the image. Pixels outside count as zeros, so that the
// sums are those of the pixels inside.

// For a window whose centre is "distance" pixels away from the outermost one of a line, the sum of the
// weights that lie inside. The line has at least "Taps" pixels.
template <size_t Taps>
constexpr uint32_t weightInside(size_t distance)
{
    constexpr auto weights = binomial<Taps>();
    uint32_t sum = 0;
    for (size_t i = Taps / 2 - std::min(distance, Taps / 2); i < Taps; ++i)
        sum += weights[i];
    return sum;
}

// The reciprocals of weightInside(i), rounded up, in units of 1 / 2^15 for 16-bit T, 1 / 2^31 for 32 bits.
template <size_t Taps, class T>
constexpr std::array<T, Taps / 2> inversesInside()
{
    std::array<T, Taps / 2> inverses = {};
    for (size_t i = 0; i < inverses.size(); ++i)
        inverses[i] = T((1u << (8 * sizeof(T) - 1)) / weightInside<Taps>(i) + 1);
    return inverses;
}

// Divides the sums of windows in the upper or the lower margin by their weights, and rounds towards zero.
// "distance" is that to the outermost row. A shift divides by the weights of the window's columns, which add
// up to 2^(Taps - 1). A multiplication by the reciprocal divides by those of its rows,
// weightInside(distance). This is exact, as the reciprocal is rounded up.
template <size_t Taps>
uint8x8_t divided(uint16x8_t sums, size_t distance)
{
    static constexpr auto inverses = inversesInside<Taps, int16_t>();
    const int16x8_t rest = vreinterpretq_s16_u16(vshrq_n_u16(sums, Taps - 1));
    return vmovn_u16(vreinterpretq_u16_s16(vqdmulhq_n_s16(rest, inverses[distance])));
}
template <size_t Taps>
int32x4_t divided(uint32x4_t sums, size_t distance)
{
    static constexpr auto inverses = inversesInside<Taps, int32_t>();
    const int32x4_t signedSums = vreinterpretq_s32_u32(sums), sign = vshrq_n_s32(signedSums, 31);
    const int32x4_t quotient =
        vqdmulhq_n_s32(vshrq_n_s32(vqabsq_s32(signedSums), Taps - 1), inverses[distance]);
    return vsubq_s32(veorq_s32(quotient, sign), sign);
}
template <size_t Taps>
int16x4_t divided(int32x4_t sums, size_t distance)
{
    return vmovn_s32(divided<Taps>(vreinterpretq_u32_s32(sums), distance));
}

// ---- 3x3 and 5x5

// Weighted sums down columns

uint16x8_t sumDown(uint8x8_t a, uint8x8_t b, uint8x8_t c)
{
    return vmlal_u8(vaddl_u8(a, c), b, vdup_n_u8(2));
}
uint16x8_t sumDown(uint8x8_t a, uint8x8_t b, uint8x8_t c, uint8x8_t d, uint8x8_t e)
{
    const uint8x8_t four = vdup_n_u8(4);
    return vmlal_u8(vmlal_u8(vmlal_u8(vaddl_u8(a, e), b, four), d, four), c, vdup_n_u8(6));
}
int32x4_t sumDown(int16x4_t a, int16x4_t b, int16x4_t c, int16x4_t d, int16x4_t e)
{
    return vmlal_n_s16(vmlal_n_s16(vmlal_n_s16(vaddl_s16(a, e), b, 4), d, 4), c, 6);
}
// Sums of 32-bit pixels can overflow. They are unsigned, so that they wrap.
uint32x4_t sumDown(int32x4_t a, int32x4_t b, int32x4_t c, int32x4_t d, int32x4_t e)
{
    const auto u = [](int32x4_t v) { return vreinterpretq_u32_s32(v); };
    return u(a) + u(e) + ((((u(b) + u(c) + u(d)) << 1) + u(c)) << 1);
}

// sums + pixels * weight
uint16x8_t added(uint16x8_t sums, uint8x8_t pixels, uint32_t weight)
{
    return vmlal_u8(sums, pixels, vdup_n_u8(uint8_t(weight)));
}
int32x4_t added(int32x4_t sums, int16x4_t pixels, uint32_t weight)
{
    return vmlal_n_s16(sums, pixels, int16_t(weight));
}
uint32x4_t added(uint32x4_t sums, int32x4_t pixels, uint32_t weight)
{
    return vmlaq_n_u32(sums, vreinterpretq_u32_s32(pixels), weight);
}

// Divide the sums of whole windows by the sum of their weights
template <size_t Taps>
uint8x8_t divided(uint16x8_t sums)
{
    return vshrn_n_u16(sums, 2 * (Taps - 1));
}
template <size_t Taps>
int16x4_t divided(int32x4_t sums)
{
    return vshrn_n_s32(sums, 2 * (Taps - 1));
}
template <size_t Taps>
int32x4_t divided(uint32x4_t sums)
{
    return vshrq_n_s32(vreinterpretq_s32_u32(sums), 2 * (Taps - 1));
}

// Smooths an image. "portable" is the function for those that are narrower than a block.
template <size_t Taps, class T, auto portable>
void smooth(const T* source, uint32_t width, uint32_t height, uint32_t srcStride, T* result,
            uint32_t dstStride, int32_t blurBorder)
{
    using Division = Division<Taps, T>;
    using Sums = std::conditional_t<sizeof(T) == 1, uint16x8_t,
                                    std::conditional_t<sizeof(T) == 2, int32x4_t, uint32x4_t>>;
    constexpr size_t reach = Taps / 2, size = blockSize<T>;
    if (width < size || height <= 2 * reach)
        return portable(source, width, height, srcStride, result, dstStride, blurBorder);
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    const size_t margin = blurBorder == 1 ? 0 : reach;
    for (size_t y = margin; y < height - margin; ++y) {
        T* const to = dst.row(y);
        const size_t distance = std::min({y, height - 1 - y, reach});
        const auto filter = [=](auto rows, auto down, auto divide) {
            const auto pixels = [=](auto sums) {
                return EvenOdd<decltype(divide(sums.even))>{divide(sums.even), divide(sums.odd)};
            };
            const auto store = [=](size_t x, auto sums) { storeEvenOdd(to + x - reach, pixels(sums)); };
            // Replaces a pixel in the left or the right margin, "i" columns from the side, by that of window
            // "at".
            const auto replace = [=](size_t column, size_t i, auto sums, size_t at) {
                // inverses[i][j] divides the sum of a window by the weight of its taps inside the image. The
                // window's centre is i rows from the upper or lower edge and j columns from the left or right
                // one.
                static constexpr auto inverses = [] {
                    std::array<std::array<typename Division::Inverse, reach>, reach + 1> inverses = {};
                    for (size_t i = 0; i <= reach; ++i)
                        for (size_t j = 0; j < reach; ++j)
                            inverses[i][j] = Division::inverse(weightInside<Taps>(i) * weightInside<Taps>(j));
                    return inverses;
                }();
                to[column] = Division::quotient(uint32_t(at % 2 ? sums.odd[at / 2] : sums.even[at / 2]),
                                                inverses[distance][i]);
            };
            const auto storeFirst = [=](auto sums) {
                T few[size];
                storeEvenOdd(few, pixels(sums));
                if (margin)
                    return void(memcpy(to + reach, few + 2 * reach, (size - 2 * reach) * sizeof(T)));
                memcpy(to, few + reach, (size - reach) * sizeof(T));
                for (size_t i = 0; i < reach; ++i)
                    replace(i, i, sums, reach + i);
            };
            const auto storeLast = [=](size_t x, auto sums) {
                if (x == width) {
                    for (size_t i = 0; i < reach; ++i)
                        replace(width - 1 - i, i, sums, reach - 1 - i);
                    return;
                }
                T few[size];
                storeEvenOdd(few, pixels(sums));
                copyFew(to + x - reach, few, std::min(size, width - margin - (x - reach)));
                if (!margin)
                    for (size_t i = 0; i < reach; ++i)
                        if (const size_t at = width - 1 - i - (x - reach); at < size)
                            replace(width - 1 - i, i, sums, at);
            };
            alongRow(rows, src.row(y + reach + 1), width, width + reach - margin, down,
                     BinomialRow<Taps - 1, Sums>(), store, storeFirst, storeLast);
        };
        std::array<const T*, Taps> rows;
        if (distance == reach) {
            for (size_t i = 0; i < Taps; ++i)
                rows[i] = src.row(y + i - reach);
            filter(
                rows, [](auto... pixels) { return sumDown(pixels...); },
                [](auto sums) { return divided<Taps>(sums); });
            continue;
        }
        std::array<uint32_t, Taps> weights = binomial<Taps>();
        for (size_t i = 0; i < Taps; ++i) {
            const bool isInside = y + i - reach < height;
            rows[i] = src.row(isInside ? y + i - reach : y);
            weights[i] *= isInside;
        }
        filter(
            rows,
            [=](auto... pixels) {
                decltype(sumDown(pixels...)) sums = {};
                size_t i = 0;
                ((sums = added(sums, pixels, weights[i++])), ...);
                return sums;
            },
            [=](auto sums) { return divided<Taps>(sums, distance); });
    }
}

// ---- 11x11

// Smooths bytes with 11 x 11 taps. A sum of whole windows takes 28 bits, but additions in 16 bits are twice
// as fast. So each tile is first summed up down the columns with the weights 1 7 21 35 35 21 7 1. These sums
// take 15 bits, and two of them can still be added. Then each row is summed up with the weights 1 10 45 ...
// 10 1, in 32 bits, and last the columns once more with 1 3 3 1: both passes down the columns together have
// the weights 1 10 45 ... 10 1, too.
class Smooth11x11 {
public:
    Smooth11x11(Plane<const uint8_t> src, Plane<uint8_t> dst, size_t width, size_t height, bool withBorder)
        : src_(src), dst_(dst), width_(width), height_(height), withBorder_(withBorder)
    {
    }

    void smooth()
    {
        const size_t margin = withBorder_ ? 0 : reach, columns = width_ - 2 * margin;
        inTiles(mostRows, margin, height_ - margin, [&](size_t top, size_t end) {
            for (size_t x = 0; x < columns; x += mostColumns) {
                // A vector needs eight columns. With fewer left, the last tile overlaps the one before it.
                const size_t n = std::clamp(columns - x, size_t(8), mostColumns);
                smoothTile(margin + std::min(x, columns - n), n, top, end);
            }
        });
    }

private:
    static constexpr size_t taps = 11, reach = taps / 2, mostColumns = 128, mostRows = 48,
                            pitch = mostColumns + 24;
    using Division = Division<taps, uint8_t>;
    struct Sums {
        uint32x4_t low, high;

        friend Sums operator+(Sums a, Sums b) { return {a.low + b.low, a.high + b.high}; }
    };
    // The factors for eight columns, in rows 0 to "reach" from the upper or lower edge. Each divides the sum
    // of a window by the weight of its taps inside the image.
    using Inverses = std::array<std::array<int32_t, 8>, reach + 1>;

    // distance(i) returns the distance of column i from the border.
    template <class Distance>
    static constexpr Inverses inversesFor(Distance distance)
    {
        // all[i][j] is for a window whose centre is i rows and j columns from the edges.
        constexpr auto all = [] {
            std::array<std::array<int32_t, reach + 1>, reach + 1> all = {};
            for (size_t i = 0; i <= reach; ++i)
                for (size_t j = 0; j <= reach; ++j)
                    all[i][j] = int32_t(Division::inverse(weightInside<taps>(i) * weightInside<taps>(j)));
            return all;
        }();
        Inverses inverses = {};
        for (size_t j = 0; j < 8; ++j)
            for (size_t i = 0; i <= reach; ++i)
                inverses[i][j] = all[i][std::min(distance(j), reach)];
        return inverses;
    }

    void smoothTile(size_t left, size_t n, size_t top, size_t end)
    {
        const size_t first = std::max(left, reach) - reach, last = std::min(left + n + reach, width_),
                     rowsRead = end - top + 2 * reach;
        // Rows and columns outside the image are zeros.
        static constexpr uint8_t outside[mostColumns + 2 * reach] = {};
        const uint8_t* rows[mostRows + 2 * reach + 1];
        for (size_t i = 0; i <= rowsRead; ++i) {
            const size_t y = top + i - reach;
            rows[i] = y < height_ ? src_.row(y) + first : outside;
        }
        uint16_t* const inside = sums_ + (first + reach - left);
        if (withBorder_)
            for (size_t i = 0; i < rowsRead; ++i) {
                store<8>(sums_ + i * pitch, uint16x8_t{});
                store<8>(inside + i * pitch + (last - first), uint16x8_t{});
            }
        coverBlocks<8>(0, last - first, [&](size_t x) { sumDown(rows, rowsRead, x, inside + x); });

        coverBlocks<8>(0, n, [=, this](size_t x) { smoothStrip(x, left + x, top, end); });
    }

    // Sums up eight columns of n rows, from column x of these rows on. Row i of "to" gets the weighted sums
    // of rows i - 7 to i, so its first seven rows are incomplete.
    static void sumDown(const uint8_t* const* rows, size_t n, size_t x, uint16_t* to)
    {
        BinomialSum<7, uint16x8_t> column;
#pragma clang loop unroll_count(2)
        for (size_t i = 0; i < n; i += 2) {
            prefetchLine<32>(rows[i] + x);
            prefetchLine<32>(rows[i + 1] + x);
            const auto sums = column.next(vmovl_u8(load<8>(rows[i] + x)), vmovl_u8(load<8>(rows[i + 1] + x)));
            vst1q_u16(to, sums[0]);
            vst1q_u16(to + pitch, sums[1]);
            movePointer(to, 2 * pitch);
        }
    }

    // Sets to[i] to the weighted sums along row i, for n rows and eight columns. "from" is the element of row
    // 0 under the first column's first tap.
    static void sumAcross(const uint16_t* from, size_t n, Sums* to)
    {
        uint16x4_t weights = {45, 120, 210, 252};
        const auto half = [=](uint16x4_t a, uint16x4_t b, uint16x4_t c, uint16x4_t d, uint16x4_t e,
                              uint16x4_t f) {
            uint32x4_t sum = vmull_u16(f, vdup_lane_u16(weights, 3));
            sum = vmlal_u16(sum, b, vdup_n_u16(10));
            sum = vmlal_u16(sum, c, vdup_lane_u16(weights, 0));
            sum = vmlal_u16(sum, d, vdup_lane_u16(weights, 1));
            sum = vmlal_u16(sum, e, vdup_lane_u16(weights, 2));
            return vaddw_u16(sum, a);
        };
        const auto row = [=](const uint16_t* from) {
            const auto pair = [=](size_t j) { return vaddq_u16(load<8>(from + j), load<8>(from + 10 - j)); };
            const uint16x8_t a = pair(0), b = pair(1), c = pair(2), d = pair(3), e = pair(4),
                             f = load<8>(from + 5);
            return Sums{half(vget_low_u16(a), vget_low_u16(b), vget_low_u16(c), vget_low_u16(d),
                             vget_low_u16(e), vget_low_u16(f)),
                        half(vget_high_u16(a), vget_high_u16(b), vget_high_u16(c), vget_high_u16(d),
                             vget_high_u16(e), vget_high_u16(f))};
        };
        // Two rows at once: an in-order processor would wait for the sums of a single one.
        for (size_t i = 0; i < n; i += 2) {
            const Sums first = row(from), second = row(from + pitch);
            to[i] = first;
            to[i + 1] = second;
            movePointer(from, 2 * pitch);
        }
    }

    // Smooths eight columns, from column "left" of the image on, which is column x of the tile.
    void smoothStrip(size_t x, size_t left, size_t top, size_t end) const
    {
        Sums across[mostRows + 4];
        sumAcross(sums_ + 7 * pitch + x, end - top + 3, across);
        BinomialSum<3, Sums> column;
        for (size_t i = 0; i < 3; ++i)
            column.next(across[i]);
        // Division::quotient() in vectors: vqdmulh returns the product, divided by 2^31.
        const auto dividedBy = [=, height = height_](const Inverses& inverses) {
            return [=, &inverses](size_t y, Sums sums) {
                const auto& row = inverses[std::min({y, height - 1 - y, reach})];
                const auto half = [](uint32x4_t sums, const int32_t* inverses) {
                    const int32x4_t product = vqdmulhq_s32(vreinterpretq_s32_u32(sums), load<4>(inverses));
                    return vshrn_n_s32(product, 16);
                };
                const int16x8_t pixels =
                    vcombine_s16(half(sums.low, row.data()), half(sums.high, row.data() + 4));
                return vshrn_n_u16(vreinterpretq_u16_s16(pixels), Division::shift - 47);
            };
        };
        const Sums* next = across + 3;
        uint8_t* to = dst_.row(top) + left;
        // Makes the rows from y to before "end".
        const auto makeRows =
            [&, stride = dst_.stride ](size_t y, size_t end, auto divide) __attribute__((always_inline))
        {
#pragma clang loop unroll_count(2)
            for (; y < end; ++y) {
                prefetchLine<32>(to);
                vst1_u8(to, divide(y, column.next(*next++)));
                movePointer(to, stride);
            }
        };
        if (withBorder_ && (left < reach || left + 8 + reach > width_)) {
            const Inverses inverses =
                inversesFor([=, this](size_t i) { return std::min(left + i, width_ - 1 - left - i); });
            return makeRows(top, end, dividedBy(inverses));
        }
        static constexpr Inverses middle = inversesFor([](size_t) { return reach; });
        const size_t inner = std::clamp(reach, top, end), outer = std::clamp(height_ - reach, inner, end);
        makeRows(top, inner, dividedBy(middle));
        makeRows(inner, outer, [](size_t, Sums sums) {
            return vshrn_n_u16(vcombine_u16(vshrn_n_u32(sums.low, 16), vshrn_n_u32(sums.high, 16)), 4);
        });
        makeRows(outer, end, dividedBy(middle));
    }

    Plane<const uint8_t> src_;
    Plane<uint8_t> dst_;
    size_t width_, height_;
    bool withBorder_;
    uint16_t sums_[(mostRows + 2 * reach + 1) * pitch];
};

} // namespace

void nmbFilterGaussian3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    if (srcWidth > 1)
        smooth<3, uint8_t, nmbFilterGaussian3x3u8C>(src, srcWidth, srcHeight, srcStride, dst, dstStride,
                                                    blurBorder);
}

#define SMOOTH(name, T)                                                                                      \
    void name##V(const T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T* dst,            \
                 uint32_t dstStride, int32_t blurBorder)                                                     \
    {                                                                                                        \
        smooth<5, T, name##C>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder);              \
    }

SMOOTH(nmbFilterGaussian5x5u8, uint8_t)
SMOOTH(nmbFilterGaussian5x5s16, int16_t)
SMOOTH(nmbFilterGaussian5x5s32, int32_t)

void nmbFilterGaussian11x11u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    const Plane from(src, srcStride);
    const Plane to(dst, dstStride);
    if (srcWidth > 10 && srcHeight > 10 && (blurBorder == 1 || srcWidth > 17))
        Smooth11x11(from, to, srcWidth, srcHeight, blurBorder == 1).smooth();
    else
        nmbFilterGaussian11x11u8C(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder);
}
