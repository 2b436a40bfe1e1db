#include "resampling/whole.h"

#include "core/size.h"
#include "resampling/columnSums.h"
#include "resampling/eightFloats.h"

#include <algorithm>
#include <type_traits>

namespace nmb::resampling {

namespace {

// ---- Means of blocks

// Turns the sums of eight blocks of n pixels into their means, rounded down. n is at most 4095.
class FlooredMeans {
public:
    explicit FlooredMeans(uint32_t n)
        : reciprocal24_(((1 << 24) + n - 1) / n), reciprocal32_(uint32_t(((uint64_t(1) << 32) + n - 1) / n)),
          shifts_(isPowerOfTwo(n)), shift_(vdupq_n_s16(static_cast<int16_t>(-__builtin_ctz(n))))
    {
    }

    uint8x8_t operator()(uint16x8_t sums) const
    {
        if (shifts_)
            return vmovn_u16(vshlq_u16(sums, shift_));
        return vshrn_n_u16(vcombine_u16(quotient(vget_low_u16(sums)), quotient(vget_high_u16(sums))), 8);
    }

    uint8x8_t operator()(uint32x4_t low, uint32x4_t high) const
    {
        const auto four = [this](uint32x4_t sums) {
            const auto two = [this](uint32x2_t half) {
                return vshrn_n_u64(vmull_n_u32(half, reciprocal32_), 32);
            };
            return vmovn_u32(vcombine_u32(two(vget_low_u32(sums)), two(vget_high_u32(sums))));
        };
        return vmovn_u16(vcombine_u16(four(low), four(high)));
    }

private:
    // In blocks of up to 255 pixels, sum * reciprocal24_ fits 32 bits and gives the exact quotient.
    uint16x4_t quotient(uint16x4_t sums) const
    {
        return vshrn_n_u32(vmulq_n_u32(vmovl_u16(sums), reciprocal24_), 16);
    }

    uint32_t reciprocal24_, reciprocal32_; // 2^24 / n and 2^32 / n, rounded up
    bool shifts_;
    int16x8_t shift_;
};

// Does the same, but rounds to the nearest number, as RoundedMean (scale.h) does.
class RoundedMeans {
public:
    explicit RoundedMeans(uint32_t n)
        : part_(1 / static_cast<float>(n)), shifts_(isPowerOfTwo(n)),
          shift_(vdupq_n_s16(static_cast<int16_t>(-__builtin_ctz(n))))
    {
    }

    uint8x8_t operator()(uint16x8_t sums) const
    {
        return shifts_ ? vmovn_u16(vrshlq_u16(sums, shift_)) : (EightFloats(sums) * part_).rounded();
    }
    uint8x8_t operator()(uint32x4_t low, uint32x4_t high) const
    {
        return (EightFloats(vcvtq_f32_s32(vreinterpretq_s32_u32(low)),
                            vcvtq_f32_s32(vreinterpretq_s32_u32(high))) *
                part_)
            .rounded();
    }

private:
    float part_;
    bool shifts_;
    int16x8_t shift_;
};

// The sums of eight neighbouring blocks that are Across columns wide. Rows are added one by one.
template <size_t Across>
class BlockSums {
public:
    explicit BlockSums(const uint8_t* row)
    {
        for (size_t i = 0; i < Across / 2; ++i)
            pairs_[i] = vpaddlq_u8(vld1q_u8(row + 16 * i));
    }

    void add(const uint8_t* row)
    {
        for (size_t i = 0; i < Across / 2; ++i)
            pairs_[i] = vpadalq_u8(pairs_[i], vld1q_u8(row + 16 * i));
    }

    uint16x8_t sums() const { return addPairs<Across / 2>(pairs_); }

private:
    // Adds neighbouring sums until there is one for each block.
    template <size_t Count>
    static uint16x8_t addPairs(const uint16x8_t* sums)
    {
        if constexpr (Count == 1) {
            return *sums;
        } else {
            const uint16x8_t a = addPairs<Count / 2>(sums), b = addPairs<Count / 2>(sums + Count / 2);
            return vcombine_u16(vpadd_u16(vget_low_u16(a), vget_high_u16(a)),
                                vpadd_u16(vget_low_u16(b), vget_high_u16(b)));
        }
    }

    uint16x8_t pairs_[Across / 2];
};

template <>
class BlockSums<1> {
public:
    explicit BlockSums(const uint8_t* row) : sums_(vmovl_u8(vld1_u8(row))) {}
    void add(const uint8_t* row) { sums_ = vaddw_u8(sums_, vld1_u8(row)); }
    uint16x8_t sums() const { return sums_; }

private:
    uint16x8_t sums_;
};

template <>
class BlockSums<3> {
public:
    explicit BlockSums(const uint8_t* row) : sums_(threes(row)) {}
    void add(const uint8_t* row) { sums_ = vaddq_u16(sums_, threes(row)); }
    uint16x8_t sums() const { return sums_; }

private:
    static uint16x8_t threes(const uint8_t* row)
    {
        const uint8x8x3_t columns = vld3_u8(row);
        return vaddw_u8(vaddl_u8(columns.val[0], columns.val[1]), columns.val[2]);
    }

    uint16x8_t sums_;
};

// Averages blocks of Across x down pixels. "down" is a number, or a std::integral_constant, with which the
// compiler unrolls the loop over the rows of a block. Not inlined, so that the compiler keeps more of the
// loop in registers.
template <size_t Across, class Means, class Rows>
[[gnu::noinline]] bool averageNarrowBlocks(const Scaling image, Rows down)
{
    const Means means(static_cast<uint32_t>(Across * down));
    const size_t stride = image.src.stride, ahead = rowsAhead(stride, down);
    for (size_t y = 0; y < image.dstHeight; ++y) {
        const uint8_t* const from = image.src.row(y * down);
        uint8_t* const to = image.dst.row(y);
        const auto one = [=](size_t x) {
            const uint8_t* at = from + Across * x;
            BlockSums<Across> blocks(at);
            for (uint32_t i = 1; i < down; ++i)
                blocks.add(at += stride);
            vst1_u8(to + x, means(blocks.sums()));
        };
        // Averages 16 blocks. Adding to two sums in turn hides the latency of the additions.
        const auto two = [=](size_t x) {
            const uint8_t* at = from + Across * x;
            prefetchAhead<16 * Across>(at + ahead);
            BlockSums<Across> left(at), right(at + 8 * Across);
            for (uint32_t i = 1; i < down; ++i) {
                movePointer(at, ptrdiff_t(stride));
                prefetchAhead<16 * Across>(at + ahead);
                left.add(at);
                right.add(at + 8 * Across);
            }
            vst1q_u8(to + x, vcombine_u8(means(left.sums()), means(right.sums())));
        };
        if (!coverColumns(image.dstWidth, one, two))
            return false;
    }
    return true;
}

// Averages blocks of any width: adds up each column over the rows of a block, then the columns of each block.
// Handles a row of the result in pieces, so that the sums fit the stack.
template <class Means>
bool averageWideBlocks(const Scaling image, uint32_t across, uint32_t down)
{
    constexpr uint32_t mostColumns = 1024;
    const uint32_t width = image.dstWidth, piece = std::min(mostColumns / across, width),
                   columns = piece * across;
    if (piece < 8 || columns < 16 || down > mostRows)
        return false;
    uint16_t columnSums[mostColumns];
    uint32_t sums[mostColumns / 2 + 8] = {};
    const Means means(across * down);
    const size_t stride = image.src.stride;
    for (size_t y = 0; y < image.dstHeight; ++y)
        for (uint32_t begin = 0; begin < width; begin += piece) {
            begin = std::min(begin, width - piece); // the last piece may overlap the one before it
            const uint8_t* const from = image.src.row(y * down) + size_t(begin) * across;
            storeColumnSums(from, stride, down, columnSums, columns);
            const uint16_t* column = columnSums;
            for (uint32_t x = 0; x < piece; ++x) {
                uint32_t sum = 0;
                for (uint32_t i = 0; i < across; ++i)
                    sum += *column++;
                sums[x] = sum;
            }
            uint8_t* const to = image.dst.row(y) + begin;
            const auto eight = [=, &sums](size_t x) {
                return means(vld1q_u32(sums + x), vld1q_u32(sums + x + 4));
            };
            coverBlocks<8>(0, piece, [=](size_t x) { vst1_u8(to + x, eight(x)); });
        }
    return true;
}

// For results of at least eight columns
template <class Means>
bool averageBlocks(const Scaling image)
{
    if (image.reducesBy(4)) // without the divisions below
        return averageNarrowBlocks<4, Means>(image, std::integral_constant<uint32_t, 4>());
    const uint32_t across = image.srcWidth / image.dstWidth, down = image.srcHeight / image.dstHeight;
    const uint64_t pixels = uint64_t(across) * down;
    if (pixels > 4095)
        return false;
    if (pixels <= 255) // sums fit 16 bits
        switch (across) {
        case 1:
            return averageNarrowBlocks<1, Means>(image, down);
        case 2:
            return averageNarrowBlocks<2, Means>(image, down);
        case 3:
            return averageNarrowBlocks<3, Means>(image, down);
        case 4:
            return averageNarrowBlocks<4, Means>(image, down);
        case 8:
            return averageNarrowBlocks<8, Means>(image, down);
        default:
            break;
        }
    return across > 1 && averageWideBlocks<Means>(image, across, down);
}

// ---- Half, twice and a quarter of the size

// Reduces both axes to 1 / Size. Each row of the result is made of two source rows: Upper and Lower are their
// places among Size rows. eight(upper, lower) returns the eight columns of the result that are made of the
// pixels from there on. Many images are halved, so this loop makes 32 columns at once: averageNarrowBlocks()
// would take 1.2 times as long.
template <size_t Size, size_t Upper, size_t Lower, class Eight>
bool reduceByTwo(const Scaling& image, Eight eight)
{
    const auto width = static_cast<ptrdiff_t>(image.dstWidth);
    if (width < 8)
        return false;
    const size_t stride = image.src.stride, next = Size * stride, dstStride = image.dst.stride;
    const uint8_t* src = image.src.data;
    uint8_t* dst = image.dst.data;
    for (uint32_t y = image.dstHeight; y; --y, src += next, dst += dstStride) {
        const uint8_t *upper = src + Upper * stride, *lower = src + Lower * stride;
        uint8_t* to = dst;
        ptrdiff_t rest = width;
        const auto at = [&](ptrdiff_t x) {
            return eight(upper + ptrdiff_t(Size) * x, lower + ptrdiff_t(Size) * x);
        };
        const auto sixteen = [&](ptrdiff_t x) { return vcombine_u8(at(x), at(x + 8)); };
        const auto advance = [&](ptrdiff_t columns) {
            rest -= columns;
            movePointer(upper, ptrdiff_t(Size) * columns);
            movePointer(lower, ptrdiff_t(Size) * columns);
            movePointer(to, columns);
        };
        while (rest >= 32) {
            // The next upper row, and this lower one: at the end of each, the start of the row below it
            prefetchAhead<32 * Size>(upper + next);
            prefetchAhead<32 * Size>(lower);
            const uint8x16_t left = sixteen(0), right = sixteen(16);
            vst1q_u8(to, left);
            vst1q_u8(to + 16, right);
            advance(32);
        }
        if (rest >= 16) {
            vst1q_u8(to, sixteen(0));
            advance(16);
        }
        if (rest >= 8) {
            vst1_u8(to, at(0));
            advance(8);
        }
        if (rest) // the last block overlaps the one before it
            vst1_u8(to + rest - 8, at(rest - 8));
    }
    return true;
}

template <Rounding rounding>
bool halve(const Scaling& image)
{
    return reduceByTwo<2, 0, 1>(image, [](const uint8_t* top, const uint8_t* bottom) {
        const uint16x8_t sums = vpadalq_u8(vpaddlq_u8(vld1q_u8(top)), vld1q_u8(bottom));
        return rounding == Rounding::nearest ? vrshrn_n_u16(sums, 2) : vshrn_n_u16(sums, 2);
    });
}

// The means of the middle 2 x 2 of 4 x 4 pixels
bool quarter(const Scaling& image)
{
    return reduceByTwo<4, 1, 2>(image, [](const uint8_t* top, const uint8_t* bottom) {
        const uint8x8x4_t a = vld4_u8(top), b = vld4_u8(bottom);
        return vrshrn_n_u16(vaddq_u16(vaddl_u8(a.val[1], a.val[2]), vaddl_u8(b.val[1], b.val[2])), 2);
    });
}

// Takes one pixel from each block of Size x Size: of the two or four in its middle the last one.
template <size_t Size>
bool takeCentres(const Scaling image)
{
    const size_t width = image.dstWidth;
    if (width < 8)
        return false;
    const uint8_t* from = image.src.row(Size / 2);
    uint8_t* to = image.dst.data;
    for (uint32_t y = image.dstHeight; y;
         --y, from += Size * size_t(image.src.stride), to += image.dst.stride) {
        const auto eight = [=](size_t x) {
            if constexpr (Size == 2)
                return vld2_u8(from + 2 * x).val[1];
            else
                return vld4_u8(from + 4 * x).val[2];
        };
        size_t x = 0;
        for (; x + 32 <= width; x += 32) {
            prefetchAhead<32 * Size>(from + Size * x);
            const uint8x8_t eights[] = {eight(x), eight(x + 8), eight(x + 16), eight(x + 24)};
            for (size_t i = 0; i < 4; ++i)
                vst1_u8(to + x + 8 * i, eights[i]);
        }
        for (; x < width; x += 8) {
            const size_t at = std::min(x, width - 8);
            vst1_u8(to + at, eight(at));
        }
    }
    return true;
}

// Eight neighbouring columns at 1/4 and at 3/4 of the way from one source row to the next, times 128
struct Quarters {
    uint16x8_t upper, lower;

    Quarters(uint8x8_t top, uint8x8_t bottom) : upper(mix(top, bottom)), lower(mix(bottom, top)) {}

private:
    static uint16x8_t mix(uint8x8_t near, uint8x8_t far)
    {
        return vmlal_u8(vmull_u8(near, vdup_n_u8(96)), far, vdup_n_u8(32));
    }
};

// Returns the pixels at 1/4 and at 3/4 of the way from one column to the next. For pixels a and b of these
// columns, left is 128 a and right 128 b. So middle + left is 256 (3 a + b) / 4, which vraddhn rounds and
// narrows at once.
uint8x8x2_t between(uint16x8_t left, uint16x8_t right)
{
    const uint16x8_t middle = vhaddq_u16(left, right);
    return {{vraddhn_u16(middle, left), vraddhn_u16(middle, right)}};
}

bool doubleBilinear(const Scaling image)
{
    const size_t width = image.srcWidth, height = image.srcHeight;
    if (width < 9)
        return false;
    // Each pair of neighbouring source rows gives the two rows between their centres. Above the first centre
    // and below the last one, a row is paired with itself, and gives the same row twice.
    for (size_t y = 0; y <= height; ++y) {
        const size_t above = y ? y - 1 : 0, below = std::min(y, height - 1);
        const uint8_t *const top = image.src.row(above), *const bottom = image.src.row(below);
        uint8_t *const upper = image.dst.row(above + y), *const lower = image.dst.row(below + y);
        // The first and the last column of the result lie outside the centres of all source columns: they are
        // interpolated only between rows.
        const auto end = [=](size_t from, size_t to) {
            const uint32_t a = top[from], b = bottom[from];
            upper[to] = static_cast<uint8_t>((3 * a + b + 2) / 4);
            lower[to] = static_cast<uint8_t>((a + 3 * b + 2) / 4);
        };
        end(0, 0);
        end(width - 1, 2 * width - 1);
        const auto write = [=](size_t x, const Quarters& left, const Quarters& right) {
            vst2_u8(upper + 2 * x + 1, between(left.upper, right.upper));
            vst2_u8(lower + 2 * x + 1, between(left.lower, right.lower));
        };
        coverColumns(
            width - 1,
            [=](size_t x) {
                write(x, {vld1_u8(top + x), vld1_u8(bottom + x)},
                      {vld1_u8(top + x + 1), vld1_u8(bottom + x + 1)});
            },
            [=](size_t x) {
                prefetchAhead<16>(bottom + x);
                const uint8x16_t a = vld1q_u8(top + x), b = vld1q_u8(bottom + x), c = vld1q_u8(top + x + 1),
                                 d = vld1q_u8(bottom + x + 1);
                write(x, {vget_low_u8(a), vget_low_u8(b)}, {vget_low_u8(c), vget_low_u8(d)});
                write(x + 8, {vget_high_u8(a), vget_high_u8(b)}, {vget_high_u8(c), vget_high_u8(d)});
            });
    }
    return true;
}

// Whether a float holds all source positions exactly.
bool isExact(const Scaling& image)
{
    return std::max({image.srcWidth, image.srcHeight, image.dstWidth, image.dstHeight}) < 1 << 22;
}

} // namespace

bool averageBlocks(const Scaling& image, Rounding rounding)
{
    if (image.dstWidth < 8)
        return false;
    const bool isNearest = rounding == Rounding::nearest;
    if (image.reducesBy(1)) {
        for (size_t y = 0; y < image.dstHeight; ++y)
            copyRow(image.dst.row(y), image.src.row(y), image.dstWidth);
        return true;
    }
    if (image.reducesBy(2))
        return isNearest ? halve<Rounding::nearest>(image) : halve<Rounding::down>(image);
    return isNearest ? averageBlocks<RoundedMeans>(image) : averageBlocks<FlooredMeans>(image);
}

bool repeatTwice(const Scaling image)
{
    if (image.srcWidth < 16 || !image.enlargesBy(2))
        return false;
    const uint8_t* from = image.src.data;
    uint8_t* upper = image.dst.data;
    for (uint32_t y = image.srcHeight; y;
         --y, from += image.src.stride, upper += 2 * size_t(image.dst.stride)) {
        uint8_t* const lower = image.dst.below(upper);
        coverBlocks<16>(0, image.srcWidth, [=](size_t x) {
            prefetchAhead<16>(from + x);
            const uint8x16_t pixels = vld1q_u8(from + x);
            const uint8x16x2_t twice = {{pixels, pixels}};
            vst2q_u8(upper + 2 * x, twice);
            vst2q_u8(lower + 2 * x, twice);
        });
    }
    return true;
}

bool nearestByTwo(const Scaling image)
{
    if (!isExact(image))
        return false;
    if (image.reducesBy(2))
        return takeCentres<2>(image);
    if (image.reducesBy(4))
        return takeCentres<4>(image);
    return repeatTwice(image);
}

bool bilinearByTwo(const Scaling image)
{
    if (!isExact(image))
        return false;
    if (image.reducesBy(2))
        return halve<Rounding::nearest>(image);
    if (image.reducesBy(4))
        return quarter(image);
    return image.enlargesBy(2) && doubleBilinear(image);
}

} // namespace nmb::resampling
