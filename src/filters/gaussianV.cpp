#include "filters/gaussian.h"

#include "filters/functions.h"
#include "filters/threeV.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"

#include <algorithm>

using namespace nmb::filters;

namespace {

// The sums for a vector of pixels. They are wider than the pixels and fill two vectors.
template <class V>
struct Halves {
    V low, high;

    friend Halves operator+(Halves a, Halves b) { return {a.low + b.low, a.high + b.high}; }
};

Halves<uint16x8_t> added(uint8x16_t a, uint8x16_t b)
{
    return {vaddl_u8(vget_low_u8(a), vget_low_u8(b)), vaddl_u8(vget_high_u8(a), vget_high_u8(b))};
}
Halves<int32x4_t> added(int16x8_t a, int16x8_t b)
{
    return {vaddl_s16(vget_low_s16(a), vget_low_s16(b)), vaddl_s16(vget_high_s16(a), vget_high_s16(b))};
}

// sums + pixels * weight
Halves<uint16x8_t> added(Halves<uint16x8_t> sums, uint8x16_t pixels, uint8x8_t weight)
{
    return {vmlal_u8(sums.low, vget_low_u8(pixels), weight),
            vmlal_u8(sums.high, vget_high_u8(pixels), weight)};
}
Halves<int32x4_t> added(Halves<int32x4_t> sums, int16x8_t pixels, int16x4_t weight)
{
    return {vmlal_s16(sums.low, vget_low_s16(pixels), weight),
            vmlal_s16(sums.high, vget_high_s16(pixels), weight)};
}

// Makes compilers compute both sums before they add more to either, and before they load more pixels.
template <class V>
void computeBoth([[maybe_unused]] Halves<V>& a, [[maybe_unused]] Halves<V>& b)
{
#ifdef __ARM_NEON
    asm volatile("" : "+w"(a.low), "+w"(a.high), "+w"(b.low), "+w"(b.high) : : "memory");
#endif
}

// The number of rows in a tile. Taps - 1 rows around each tile are read as well, so higher windows get higher
// tiles.
template <size_t Taps>
constexpr size_t tileHeight = 16 + 4 * (Taps - 1);

// The two functions that make row y of the result. sums(y + i, meanwhile) returns the weighted sums along the
// row that lies under tap i of the windows; StripFilter explains "meanwhile". finish(y, sum) takes the
// weighted sum of these rows and divides it by the sum of the weights.
template <class Sums, class Finish>
struct Steps {
    Sums sums;
    Finish finish;

    Steps(Sums sums, Finish finish) : sums(sums), finish(finish) {}
};

// A "meanwhile" (see StripFilter) that does nothing.
constexpr auto nothing = [](auto&) {};

// Smooths a strip from top to bottom. Each addition needs the sum before it, for which an in-order processor
// waits. So additions along a row alternate with those that add the row above it down the columns: sums() may
// call meanwhile(sum) after each of its additions, up to Taps - 1 times, and each call takes one step down
// the columns.
template <size_t Taps, class Row>
class StripFilter {
public:
    // Begins with row y of the result. "steps" must be able to make that row.
    template <class Steps>
    StripFilter(size_t y, const Steps& steps) : y_(y)
    {
        for (size_t i = 0; i < Taps - 1; ++i)
            column_.next(steps.sums(y + i, nothing));
        row_ = steps.sums(y + Taps - 1, nothing);
    }

    // Calls store(y, result) for the next rows of the result, up to row end - 2. Already sums up the last
    // source row for row end - 1, so "steps" must be able to make that row, too.
    template <class Steps, class Store>
    __attribute__((always_inline)) void makeRows(size_t end, const Steps& steps, Store store)
    {
        const size_t first = y_, n = end - 1 - first;
#pragma clang loop unroll_count(2)
        for (size_t i = 0; i < n; ++i) {
            const size_t y = first + i;
            Row sum = row_;
            size_t additions = 0;
            row_ = steps.sums(y + Taps, [&](auto& next) {
                sum = column_.add(additions++, sum);
                if (additions < Taps - 1)
                    computeBoth(next, sum);
            });
            while (additions < Taps - 1)
                sum = column_.add(additions++, sum);
            store(y, steps.finish(y, sum));
        }
        y_ += n;
    }

    // Calls store(y, result) for all further rows up to row end - 1.
    template <class Steps, class Store>
    __attribute__((always_inline)) void makeLastRows(size_t end, const Steps& steps, Store store)
    {
        makeRows(end, steps, store);
        store(y_, steps.finish(y_, column_.next(row_)));
    }

private:
    BinomialSum<Taps - 1, Row> column_;
    Row row_;
    size_t y_;
};

// Smooths the rows from y to before "end".
template <size_t Taps, class Steps, class Store>
void smoothRows(size_t y, size_t end, const Steps& steps, Store store)
{
    StripFilter<Taps, decltype(steps.sums(0, nothing))>(y, steps).makeLastRows(end, steps, store);
}

// Smooths the rows from y to before "end". The steps "inside" may be faster, but can only make the rows from
// "inner" to before "outer"; "anywhere" can make all rows.
template <size_t Taps, class Anywhere, class Inside, class Store>
void smoothRows(size_t y, size_t inner, size_t outer, size_t end, const Anywhere& anywhere,
                const Inside& inside, Store store)
{
    StripFilter<Taps, decltype(inside.sums(0, nothing))> strip(y, anywhere);
    strip.makeRows(inner + 1, anywhere, store);
    strip.makeRows(std::max(outer, inner + 1), inside, store);
    strip.makeLastRows(end, anywhere, store);
}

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
uint8x16_t divided(Halves<uint16x8_t> sums, size_t distance)
{
    static constexpr auto inverses = inversesInside<Taps, int16_t>();
    const auto half = [=](uint16x8_t sum) {
        const int16x8_t rest = vreinterpretq_s16_u16(vshrq_n_u16(sum, Taps - 1));
        return vmovn_u16(vreinterpretq_u16_s16(vqdmulhq_n_s16(rest, inverses[distance])));
    };
    return vcombine_u8(half(sums.low), half(sums.high));
}
template <size_t Taps>
int32x4_t divided(int32x4_t sums, size_t distance)
{
    static constexpr auto inverses = inversesInside<Taps, int32_t>();
    const int32x4_t sign = vshrq_n_s32(sums, 31);
    const int32x4_t quotient = vqdmulhq_n_s32(vshrq_n_s32(vqabsq_s32(sums), Taps - 1), inverses[distance]);
    return vsubq_s32(veorq_s32(quotient, sign), sign);
}
template <size_t Taps>
int32x4_t divided(uint32x4_t sums, size_t distance)
{
    return divided<Taps>(vreinterpretq_s32_u32(sums), distance);
}
template <size_t Taps>
int16x8_t divided(Halves<int32x4_t> sums, size_t distance)
{
    return vcombine_s16(vmovn_s32(divided<Taps>(sums.low, distance)),
                        vmovn_s32(divided<Taps>(sums.high, distance)));
}

// Smooths the left and the right margin, with the corners. smooth() explains across().
template <size_t Taps, size_t Size, class T, class Across>
void smoothSides(uint32_t width, uint32_t height, Plane<const T> src, Plane<T> dst, Across across)
{
    using Division = Division<Taps, T>;
    constexpr size_t reach = Taps / 2, half = Size / 2, room = half + Taps;
    // inverses[i][j] divides the sum of a window by the weight of its taps inside the image. The window's
    // centre is i rows from the upper or lower edge and j columns from the left or right one.
    static constexpr auto inverses = [] {
        std::array<std::array<typename Division::Inverse, reach>, reach + 1> inverses = {};
        for (size_t i = 0; i <= reach; ++i)
            for (size_t j = 0; j < reach; ++j)
                inverses[i][j] = Division::inverse(weightInside<Taps>(i) * weightInside<Taps>(j));
        return inverses;
    }();
    // Both margins are summed up at once, each in half a vector.
    const ColumnEnds<Size, half> sides = {room + half};
    // A source row's pixels under the windows of the left margin, then those under the windows of the right
    // one
    T pixels[2 * room] = {};
    const auto row = [&](size_t i, auto meanwhile) {
        const size_t y = i - reach;
        if (y < height) {
            memcpy(pixels + reach, src.row(y), 2 * reach * sizeof(T));
            memcpy(pixels + room, src.row(y) + width - 2 * reach, 2 * reach * sizeof(T));
        } else {
            memset(pixels, 0, sizeof pixels);
        }
        return across([&](size_t j) { return sides.load(pixels + j); }, meanwhile);
    };
    const auto divide = [=](size_t y, auto sums) {
        std::conditional_t<sizeof(T) == 1, uint16_t, uint32_t> each[Size];
        static_assert(sizeof each == sizeof sums);
        memcpy(each, &sums, sizeof each);
        const auto& inverse = inverses[std::min({y, height - 1 - y, reach})];
        std::array<T, 2 * reach> smoothed;
        for (size_t i = 0; i < reach; ++i) {
            smoothed[i] = Division::quotient(each[i], inverse[i]);
            smoothed[reach + i] = Division::quotient(each[half + i], inverse[reach - 1 - i]);
        }
        return smoothed;
    };
    smoothRows<Taps>(0, height, Steps{row, divide}, [=](size_t y, const auto& smoothed) {
        std::copy_n(smoothed.data(), reach, dst.row(y));
        std::copy_n(smoothed.data() + reach, reach, dst.row(y) + width - reach);
    });
}

// ---- Filters

// Smooths an image. The filters pass two functions:
//
//     across(load, meanwhile)   returns the weighted sums along a row for a block of columns; load(j) returns
//                               the pixels under column j of the windows; StripFilter explains "meanwhile"
//     finish(sums)              divides the sums of whole windows by the sum of their weights
template <size_t Taps, size_t Size, class T, class Across, class Finish>
void smooth(const T* source, uint32_t width, uint32_t height, uint32_t srcStride, T* result,
            uint32_t dstStride, int32_t blurBorder, Across across, Finish finish)
{
    constexpr size_t reach = Taps / 2, margins = 2 * reach;
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    if (width <= margins || height <= margins) {
        if (blurBorder == 1)
            smoothMargins<Taps>(width, height, src, dst);
        return;
    }
    // Compiled with and without the upper and the lower margin: the code for them takes registers that the
    // other pixels need.
    const auto smoothTiles = [=]<bool withBorder>(std::bool_constant<withBorder>) {
        const auto smoothStrip = [=](auto columns, size_t y, size_t end) {
            // Hides that y is the same for all strips. Else compilers would calculate the addresses of all
            // taps only once, and keep them on the stack; for strips of four columns, reading them back takes
            // longer.
            if constexpr (Size == 4)
                asm volatile("" : "+r"(y));
            // Steps::sums(): row i - reach of the source lies under the first tap for row i of the result.
            const auto row = [=](size_t i, auto meanwhile) {
                columns.fetchNext(src.row(i - reach));
                return across([=, from = src.row(i - reach)](size_t j) { return columns.load(from + j); },
                              meanwhile);
            };
            const Steps inside{row, [=](size_t, auto sums) { return finish(sums); }};
            const auto store = [=](size_t i, auto pixels) {
                storeInTile(columns, dst.row(i) + reach, pixels);
            };
            if constexpr (!withBorder)
                return smoothRows<Taps>(y, end, inside, store);
            const auto rowOrZeros = [=](size_t i, auto meanwhile) {
                return i - reach < height ? row(i, meanwhile) : decltype(row(i, nothing)){};
            };
            const auto divide = [=](size_t i, auto sums) {
                const size_t distance = std::min(i, height - 1 - i);
                return distance < reach ? divided<Taps>(sums, distance) : finish(sums);
            };
            smoothRows<Taps>(y, std::max(y, reach), std::min(end, height - reach), end,
                             Steps{rowOrZeros, divide}, inside, store);
        };
        constexpr size_t first = withBorder ? 0 : reach;
        inTiles(tileHeight<Taps>, first, height - first, [=, n = width - margins](size_t y, size_t end) {
            if (n < Size)
                return inColumnEnds<Size>(n, [=](auto columns) { smoothStrip(columns, y, end); });
            // Not inColumns(), which has two calls: compilers inline smoothStrip() only if there is a single
            // one.
            for (size_t x = 0; x < n; x += Size)
                smoothStrip(Columns<Size>{std::min(x, n - Size)}, y, end);
        });
    };
    if (blurBorder != 1)
        return smoothTiles(std::false_type());
    smoothTiles(std::true_type());
    smoothSides<Taps, Size>(width, height, src, dst, across);
}

// Returns an across() for smooth(), with the weights 1 4 6 4 1. "four" and "six" are vectors of these
// weights.
template <class Weights>
auto acrossFive(Weights four, Weights six)
{
    return [=](auto load, auto meanwhile) {
        auto sums = added(load(0), load(4));
        meanwhile(sums);
        sums = added(sums, load(1), four);
        meanwhile(sums);
        sums = added(sums, load(2), six);
        meanwhile(sums);
        sums = added(sums, load(3), four);
        meanwhile(sums);
        return sums;
    };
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
    using Sums = Halves<uint32x4_t>;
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

        const auto storeAll = [](uint8_t* to, uint8x8_t pixels) { vst1_u8(to, pixels); };
        coverBlocks<8>(0, n, [=, this](size_t x) { smoothStrip(x, left + x, top, end, storeAll); });
    }

    // Sums up eight columns of n rows, from column x of these rows on. Row i of "to" gets the weighted sums
    // of rows i - 7 to i, so its first seven rows are incomplete.
    static void sumDown(const uint8_t* const* rows, size_t n, size_t x, uint16_t* to)
    {
        BinomialSum<7, uint16x8_t> column;
#pragma clang loop unroll_count(2)
        for (size_t i = 0; i < n; i += 2) {
            fetchLine<32>(rows[i] + x);
            fetchLine<32>(rows[i + 1] + x);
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
    template <class Store>
    void smoothStrip(size_t x, size_t left, size_t top, size_t end, Store storePixels) const
    {
        Sums across[mostRows + 4];
        sumAcross(sums_ + 7 * pitch + x, end - top + 3, across);
        const auto sums = [&](size_t y, auto) { return across[y - top]; };
        const auto store = [=, dst = dst_](size_t y, uint8x8_t pixels) {
            fetchLine<32>(dst.row(y) + left);
            storePixels(dst.row(y) + left, pixels);
        };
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
        if (withBorder_ && (left < reach || left + 8 + reach > width_)) {
            const Inverses inverses =
                inversesFor([=, this](size_t i) { return std::min(left + i, width_ - 1 - left - i); });
            return smoothRows<4>(top, end, Steps{sums, dividedBy(inverses)}, store);
        }
        static constexpr Inverses middle = inversesFor([](size_t) { return reach; });
        const auto whole = [](size_t, Sums sums) {
            return vshrn_n_u16(vcombine_u16(vshrn_n_u32(sums.low, 16), vshrn_n_u32(sums.high, 16)), 4);
        };
        smoothRows<4>(top, std::max(top, reach), std::min(end, height_ - reach), end,
                      Steps{sums, dividedBy(middle)}, Steps{sums, whole}, store);
    }

    Plane<const uint8_t> src_;
    Plane<uint8_t> dst_;
    size_t width_, height_;
    bool withBorder_;
    uint16_t sums_[(mostRows + 2 * reach + 1) * pitch];
};

} // namespace

void nmbFilterGaussian3x3u8V(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride,
                             uint8_t* result, uint32_t dstStride, int32_t blurBorder)
{
    if (width < 2)
        return;
    if (width < 16 || height < 3)
        return nmbFilterGaussian3x3u8C(source, width, height, srcStride, result, dstStride, blurBorder);
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    const bool withBorder = blurBorder == 1;
    // divide() returns the pixels for the sums of eight windows, and divideEnd() that of a single one whose
    // outer column lies outside the image.
    const auto smoothRow = [=](size_t y, std::array<const uint8_t*, 3> rows, auto down, auto divide,
                               auto divideEnd) {
        uint8_t* const to = dst.row(y);
        // store() gets the sums of 16 windows, and the pixels for them.
        const auto writes = [=](auto store) {
            return [=](size_t x, uint16x8_t before, uint16x8_t even, uint16x8_t odd, uint16x8_t behind) {
                const uint16x8_t pair = vaddq_u16(even, odd),
                                 first = vaddq_u16(vaddq_u16(before, even), pair),
                                 second = vaddq_u16(pair, vaddq_u16(odd, behind));
                store(x, first, second, uint8x8x2_t{{divide(first), divide(second)}});
            };
        };
        const auto store = [=](size_t x, uint16x8_t, uint16x8_t, uint8x8x2_t pixels) {
            vst2_u8(to + x, pixels);
        };
        const auto storeEnd = [=](size_t x, uint16x8_t even, uint16x8_t odd, uint8x8x2_t pixels) {
            const bool isLast = x + 16 == width;
            if (withBorder || (x && !isLast)) {
                vst2_u8(to + x, pixels);
                if (withBorder && !x)
                    to[0] = divideEnd(vgetq_lane_u16(even, 0));
                if (withBorder && isLast)
                    to[width - 1] = divideEnd(vgetq_lane_u16(odd, 7));
                return;
            }
            uint8_t few[16];
            vst2_u8(few, pixels);
            if (width == 16)
                memcpy(to + 1, few + 1, 14);
            else
                memcpy(to + x + !x, few + !x, 15);
        };
        inThrees(rows, src.row(y + 2), width, down, writes(store), writes(storeEnd));
    };
    const uint8x8_t two = vdup_n_u8(2);
    for (size_t y = 1; y + 1 < height; ++y)
        smoothRow(
            y, {src.row(y - 1), src.row(y), src.row(y + 1)},
            [=](uint8x8_t a, uint8x8_t b, uint8x8_t c) { return vmlal_u8(vaddl_u8(a, c), b, two); },
            [](uint16x8_t sums) { return vshrn_n_u16(sums, 4); },
            [](uint16_t sum) { return uint8_t(sum / 12); });
    if (withBorder)
        for (const size_t y : {size_t(0), size_t(height - 1)})
            smoothRow(
                y, {src.row(y), src.row(y ? y - 1 : 1), src.row(y)},
                [=](uint8x8_t a, uint8x8_t b, uint8x8_t) { return vmlal_u8(vmovl_u8(b), a, two); },
                [](uint16x8_t sums) {
                    const int16x8_t quarters = vreinterpretq_s16_u16(vshrq_n_u16(sums, 2));
                    return vmovn_u16(vreinterpretq_u16_s16(vqdmulhq_n_s16(quarters, 32768 / 3 + 1)));
                },
                [](uint16_t sum) { return uint8_t(sum / 9); });
}

void nmbFilterGaussian5x5u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    const auto finish = [](Halves<uint16x8_t> sums) {
        return vcombine_u8(vshrn_n_u16(sums.low, 8), vshrn_n_u16(sums.high, 8));
    };
    smooth<5, 16>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder,
                  acrossFive(vdup_n_u8(4), vdup_n_u8(6)), finish);
}

void nmbFilterGaussian5x5s16V(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              int16_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    const auto finish = [](Halves<int32x4_t> sums) {
        return vcombine_s16(vshrn_n_s32(sums.low, 8), vshrn_n_s32(sums.high, 8));
    };
    smooth<5, 8>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder,
                 acrossFive(vdup_n_s16(4), vdup_n_s16(6)), finish);
}

void nmbFilterGaussian5x5s32V(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              int32_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    // Sums of 32-bit pixels can overflow. They are unsigned, so that they wrap.
    const auto across = [](auto load, auto) {
        const auto in = [&](size_t j) { return vreinterpretq_u32_s32(load(j)); };
        const uint32x4_t b = in(1), c = in(2), d = in(3);
        const uint32x4_t outer = vaddq_u32(vaddq_u32(in(0), in(4)), vshlq_n_u32(c, 1));
        return vaddq_u32(outer, vshlq_n_u32(vaddq_u32(vaddq_u32(b, d), c), 2));
    };
    const auto finish = [](uint32x4_t sums) { return vshrq_n_s32(vreinterpretq_s32_u32(sums), 8); };
    smooth<5, 4>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, across, finish);
}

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
