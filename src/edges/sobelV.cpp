#include "edges/sobel.h"

#include "core/rows.h"
#include "edges/functions.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"
#include "lanes/neighbours.h"

using namespace nmb::edges;

namespace {

// ---- Along a row. These functions return the sums for eight neighbouring windows: neighbours[i] has the
// pixels in column i of each window.

template <class Kernels>
int16x8_t smoothed(const uint8x8_t* neighbours)
{
    constexpr size_t last = std::size(Kernels::smooth) - 1, middle = last / 2;
    // Two sums that don't depend on each other: an addition to the same sum would wait for the one before it.
    uint16x8_t outer = vaddl_u8(neighbours[0], neighbours[last]),
               inner = vmull_u8(neighbours[middle], vdup_n_u8(Kernels::smooth[middle]));
    for (size_t i = 1; i < middle; ++i) {
        const uint8x8_t weight = vdup_n_u8(Kernels::smooth[i]);
        outer = vmlal_u8(outer, neighbours[i], weight);
        inner = vmlal_u8(inner, neighbours[last - i], weight);
    }
    computeFirst(inner);
    return vreinterpretq_s16_u16(vaddq_u16(outer, inner));
}

template <class Kernels>
int16x8_t difference(const uint8x8_t* neighbours)
{
    constexpr size_t last = std::size(Kernels::difference) - 1, middle = last / 2;
    uint16x8_t sum = vsubl_u8(neighbours[last], neighbours[0]);
    for (size_t i = 1; i < middle; ++i) {
        const uint8x8_t weight = vdup_n_u8(Kernels::difference[i]);
        sum = vmlsl_u8(vmlal_u8(sum, neighbours[last - i], weight), neighbours[i], weight);
    }
    return vreinterpretq_s16_u16(sum);
}

// ---- Down the columns. next(row) takes the sums along one more row and returns the results for the windows
// that end with this row.

// All Sobel kernels arise from (1 1) and (1 0 -1) by repeated convolution, which takes only additions.

// Filters down the columns with the kernel (1 0 -1): returns row y minus row y - 2.
template <class Row = int16x8_t>
class Slope {
public:
    Row next(Row row)
    {
        const Row slope = row - twoAbove_;
        twoAbove_ = above_;
        above_ = row;
        return slope;
    }

private:
    Row twoAbove_ = {}, above_ = {};
};

template <class Kernels>
class DerivativeX {
public:
    static int16x8_t across(const uint8x8_t* neighbours) { return difference<Kernels>(neighbours); }
    int16x8_t next(int16x8_t row) { return smooth_.next(row); }

private:
    BinomialSum<std::size(Kernels::smooth) - 1, int16x8_t> smooth_;
};

template <class Kernels>
class DerivativeY {
public:
    static int16x8_t across(const uint8x8_t* neighbours) { return smoothed<Kernels>(neighbours); }
    int16x8_t next(int16x8_t row) { return slope_.next(smooth_.next(row)); }

private:
    BinomialSum<std::size(Kernels::smooth) - 3, int16x8_t> smooth_;
    Slope<> slope_;
};

// Does the last step for windows of 7 x 7 pixels, whose results can exceed 16 bits, in 32 bits: step(rows...)
// adds up several rows, and the sum is saturated.
template <class Step, class... Rows>
int16x8_t saturated(Step step, Rows... rows)
{
    return vcombine_s16(vqmovn_s32(step(vget_low_s16(rows)...)), vqmovn_s32(step(vget_high_s16(rows)...)));
}

template <>
class DerivativeX<SobelKernels7> {
public:
    static int16x8_t across(const uint8x8_t* neighbours) { return difference<SobelKernels7>(neighbours); }

    // The smoothing kernel (1 6 15 20 15 6 1) is (1 1) applied three times, and then (1 3 3 1).
    int16x8_t next(int16x8_t row)
    {
        const int16x8_t d = smooth_.next(row);
        const int16x8_t result =
            saturated([](int16x4_t a, int16x4_t b, int16x4_t c,
                         int16x4_t d) { return vmlal_n_s16(vmlal_n_s16(vaddl_s16(a, d), b, 3), c, 3); },
                      a_, b_, c_, d);
        a_ = b_;
        b_ = c_;
        c_ = d;
        return result;
    }

private:
    BinomialSum<3, int16x8_t> smooth_;
    int16x8_t a_ = {}, b_ = {}, c_ = {};
};

template <>
class DerivativeY<SobelKernels7> {
public:
    static int16x8_t across(const uint8x8_t* neighbours) { return smoothed<SobelKernels7>(neighbours); }

    // The difference kernel (1 4 5 0 -5 -4 -1) is (1 0 -1), and then (1 4 6 4 1).
    int16x8_t next(int16x8_t row)
    {
        const int16x8_t e = slope_.next(row);
        const int16x8_t result = saturated(
            [](int16x4_t outer, int16x4_t inner, int16x4_t middle) {
                return vaddw_s16(vmlal_n_s16(vshll_n_s16(inner, 2), middle, 6), outer);
            },
            vaddq_s16(a_, e), vaddq_s16(b_, d_), c_);
        a_ = b_;
        b_ = c_;
        c_ = d_;
        d_ = e;
        return result;
    }

private:
    Slope<> slope_;
    int16x8_t a_ = {}, b_ = {}, c_ = {}, d_ = {};
};

// Calculates a derivative for sixteen columns, in two vectors that don't depend on each other: the processor
// can work on one while the other waits.
template <class Derivative>
class Twice {
public:
    template <size_t taps>
    static int16x8x2_t across(const uint8x16_t (&neighbours)[taps])
    {
        // Written without a loop, since with one compilers would keep the vectors in memory, not in
        // registers.
        return [&]<size_t... i>(std::index_sequence<i...>)
        {
            const uint8x8_t lows[] = {vget_low_u8(neighbours[i])...},
                            highs[] = {vget_high_u8(neighbours[i])...};
            int16x8_t low = Derivative::across(lows), high = Derivative::across(highs);
            computeFirst(low, high);
            return int16x8x2_t{{low, high}};
        }
        (std::make_index_sequence<taps>());
    }
    int16x8x2_t next(int16x8x2_t row) { return {{low_.next(row.val[0]), high_.next(row.val[1])}}; }

private:
    Derivative low_, high_;
};

// ---- Whole planes

// The loops' order, chosen so that their vectors fit the registers. "block" is the number of columns that are
// filtered at once. isAhead says that the sums along the next row are calculated before the results of this
// one.
template <class Kernels>
struct Layout {
    static constexpr int reach = std::size(Kernels::smooth) / 2;
    static constexpr size_t block = reach == 3 ? 8 : 16;
    static constexpr bool isAhead = reach != 2;

    template <class Derivative>
    using InBlocks = std::conditional_t<block == 8, Derivative, Twice<Derivative>>;
};

// next() returns the rows of an image from row y on, one after the other. Above the image (y may be below 0)
// and below it the outermost row is repeated.
class RepeatedRows {
public:
    RepeatedRows(Plane<const uint8_t> image, size_t height, ptrdiff_t y)
        : image_(image), row_(image.row(size_t(std::max<ptrdiff_t>(y, 0)))), y_(size_t(y)), last_(height - 1)
    {
    }

    const uint8_t* next()
    {
        const uint8_t* const row = row_;
        // A negative y is larger than any row as an unsigned number.
        if (y_++ < last_)
            row_ = image_.below(row_);
        return row;
    }

private:
    const Plane<const uint8_t> image_;
    const uint8_t* row_;
    size_t y_, last_;
};

// Filters an image: Derivative says whether it calculates dx, dy or a smoothed image. Above and below the
// image, its outermost rows are repeated.
template <class Derivative, class Layout>
class DerivedPlane {
public:
    DerivedPlane(uint32_t width, uint32_t height, Plane<const uint8_t> src, Plane<int16_t> dst)
        : width_(width), height_(height), src_(src), dst_(dst)
    {
    }

    // Sets the pixels whose window lies inside the image.
    void setInterior() const
    {
        const size_t last = width_ - reach - size;
        inTiles(tileRows(src_.stride, dst_.stride), reach, height_ - reach, [=, this](size_t y, size_t end) {
            for (size_t x = reach; x < last; x += size)
                setBlock(InnerBlock<size>{x}, y, end);
            setBlock(InnerBlock<size>{last}, y, end);
        });
    }

    // Sets all pixels, as if the outermost ones were repeated outside the image.
    void setClamped() const
    {
        inTiles(tileRows(src_.stride, dst_.stride), 0, height_, [=, this](size_t y, size_t end) {
            inBlocksWithNeighbours<size, reach>(width_, [&](auto block) { setBlock(block, y, end); });
        });
    }

    // Sets only the first and the last block of each row, as if the outermost pixels were repeated outside
    // the image.
    void setEnds() const
    {
        setBlock(FirstBlock<size>(), 0, height_);
        setBlock(LastBlock<size>{width_ - size}, 0, height_);
    }

    // Writes the results for a block's columns to "to", in n rows from row y on. These may lie outside the
    // image (y may be negative), where its outermost rows are repeated.
    template <class Block>
    void writeBlock(Block block, ptrdiff_t y, size_t n, int16_t* to) const
    {
        typename Layout::template InBlocks<Derivative> derivative;
        RepeatedRows rows(src_, height_, y - reach);
        const auto across = [&] {
            return [&]<int... i>(const uint8_t* row, std::integer_sequence<int, i...>)
            {
                const std::conditional_t<size == 8, uint8x8_t, uint8x16_t> neighbours[] = {
                    block.template neighbour<i - reach>(row)...};
                return derivative.across(neighbours);
            }
            (rows.next(), std::make_integer_sequence<int, 2 * reach + 1>());
        };
        for (int i = 0; i < 2 * reach; ++i)
            derivative.next(across());
        const Plane dst = dst_;
        const auto write = [&](auto sums) {
            store<size>(to, derivative.next(sums));
            to = dst.below(to);
        };
        if constexpr (Layout::isAhead) {
            auto sums = across();
#pragma clang loop unroll_count(2)
            for (; n; --n) {
                const auto following = across();
                write(sums);
                sums = following;
            }
        } else {
#pragma clang loop unroll_count(2)
            for (; n; --n)
                write(across());
        }
    }

private:
    static constexpr int reach = Layout::reach;
    static constexpr size_t size = Layout::block;

    // Writes the results for a block's columns to dst_, in the rows from y to before "end".
    template <class Block>
    void setBlock(Block block, size_t y, size_t end) const
    {
        writeBlock(block, ptrdiff_t(y), end - y, dst_.row(y) + block.column);
    }

    const size_t width_, height_;
    const Plane<const uint8_t> src_;
    const Plane<int16_t> dst_;
};

// ---- dx and dy at once, for windows of 5 x 5 and 7 x 7 pixels. The image is smoothed with the binomial
// kernel of the next smaller size, 3 x 3 or 5 x 5. The 3 x 3 Sobel kernels then derive both from the smoothed
// image.

// Smooths an image, as a Derivative for DerivedPlane. The sums aren't divided; they fit 16 unsigned bits.
template <class Kernels>
class Smoothed {
public:
    static int16x8_t across(const uint8x8_t* neighbours) { return smoothed<Kernels>(neighbours); }
    int16x8_t next(int16x8_t row) { return vreinterpretq_s16_u16(smooth_.next(vreinterpretq_u16_s16(row))); }

private:
    BinomialSum<std::size(Kernels::smooth) - 1, uint16x8_t> smooth_;
};

// Derives eight neighbouring pixels of a smoothed image with the 3 x 3 Sobel kernels. next() takes one more
// row: these pixels (middle), and those one column to the left and to the right. It returns dx and dy for the
// row above.
template <class Kernels>
class FromSums;

template <>
class FromSums<SobelKernels5> {
public:
    using Smaller = SobelKernels3;

    int16x8x2_t next(int16x8_t left, int16x8_t middle, int16x8_t right)
    {
        return {{smooth_.next(vsubq_s16(right, left)),
                 slope_.next(vaddq_s16(vaddq_s16(left, right), vshlq_n_s16(middle, 1)))}};
    }

private:
    BinomialSum<2, int16x8_t> smooth_;
    Slope<> slope_;
};

// Derivatives for windows of 7 x 7 pixels can exceed 16 bits: they are calculated in 32 bits and saturated.
template <>
class FromSums<SobelKernels7> {
public:
    using Smaller = SobelKernels5;

    int16x8x2_t next(int16x8_t signedLeft, int16x8_t signedMiddle, int16x8_t signedRight)
    {
        const uint16x8_t left = vreinterpretq_u16_s16(signedLeft),
                         middle = vreinterpretq_u16_s16(signedMiddle),
                         right = vreinterpretq_u16_s16(signedRight);
        uint32x4_t low = vaddl_u16(vget_low_u16(left), vget_low_u16(right)),
                   high = vaddl_u16(vget_high_u16(left), vget_high_u16(right));
        computeFirst(low, high);
        low = vmlal_n_u16(low, vget_low_u16(middle), 2);
        high = vmlal_n_u16(high, vget_high_u16(middle), 2);
        const uint32x4_t differenceLow = vsubl_u16(vget_low_u16(right), vget_low_u16(left)),
                         differenceHigh = vsubl_u16(vget_high_u16(right), vget_high_u16(left));
        const int16x8_t x = vcombine_s16(vqmovn_s32(smoothLow_.next(vreinterpretq_s32_u32(differenceLow))),
                                         vqmovn_s32(smoothHigh_.next(vreinterpretq_s32_u32(differenceHigh))));
        return {{x, vcombine_s16(vqmovn_s32(slopeLow_.next(vreinterpretq_s32_u32(low))),
                                 vqmovn_s32(slopeHigh_.next(vreinterpretq_s32_u32(high))))}};
    }

private:
    BinomialSum<2, int32x4_t> smoothLow_, smoothHigh_;
    Slope<int32x4_t> slopeLow_, slopeHigh_;
};

// Calculates dx and dy for eight columns of n rows from a smoothed image. "sums" points to the upper left
// neighbour of the first pixel in that image, whose rows are "pitch" elements apart.
template <class Kernels>
void deriveSums(const int16_t* sums, size_t pitch, size_t n, Plane<int16_t> planeX, int16_t* dx,
                Plane<int16_t> planeY, int16_t* dy)
{
    FromSums<Kernels> derivatives;
    const auto next = [&] {
        const int16_t* const row = sums;
        sums += pitch;
        return derivatives.next(vld1q_s16(row), vld1q_s16(row + 1), vld1q_s16(row + 2));
    };
    next();
    next();
#pragma clang loop unroll_count(2)
    for (; n; --n) {
        const int16x8x2_t both = next();
        vst1q_s16(dx, both.val[0]);
        vst1q_s16(dy, both.val[1]);
        dx = planeX.below(dx);
        dy = planeY.below(dy);
    }
}

// The narrowest image for deriveTogether(): it needs 16 columns between the first and the last block.
template <class Kernels>
constexpr uint32_t leastTogether = 2 * Layout<Kernels>::block + 16;

// Sets dx and dy in the columns from "left" to before "right", of which there are 16 or more, and the rows
// from "top" to before "bottom". In these columns the windows lie inside the image.
template <class Kernels>
void deriveTogether(uint32_t width, uint32_t height, Plane<const uint8_t> src, Plane<int16_t> dx,
                    Plane<int16_t> dy, size_t left, size_t right, size_t top, size_t bottom)
{
    constexpr size_t rows = 24, columns = 128, pitch = columns + 8;
    int16_t sums[(rows + 2) * pitch];
    using Smaller = typename FromSums<Kernels>::Smaller;
    const DerivedPlane<Smoothed<Smaller>, Layout<Smaller>> smoothed(width, height, src,
                                                                    {sums, pitch * sizeof *sums});
    inTiles(std::max<size_t>(8, tileRows(src.stride, dx.stride)), top, bottom, [&](size_t y, size_t end) {
        for (size_t x = left; x < right; x += columns) {
            const size_t first = std::min(x, right - 16), n = std::min(columns, right - first);
            coverBlocks<16>(0, n + 2, [&](size_t i) {
                smoothed.writeBlock(InnerBlock<16>{first - 1 + i}, ptrdiff_t(y) - 1, end - y + 2, sums + i);
            });
            coverBlocks<8>(0, n, [&](size_t i) {
                deriveSums<Kernels>(sums + i, pitch, end - y, dx, dx.row(y) + first + i, dy,
                                    dy.row(y) + first + i);
            });
        }
    });
}

// Calls set(plane) for dx and for dy, unless the pointer is null. "plane" is the DerivedPlane that calculates
// this derivative of the image.
template <class Kernels, class Set>
void eachDerivative(uint32_t width, uint32_t height, Plane<const uint8_t> src, int16_t* dx, int16_t* dy,
                    uint32_t dxyStride, Set set)
{
    if (dx)
        set(DerivedPlane<DerivativeX<Kernels>, Layout<Kernels>>(width, height, src, {dx, dxyStride}));
    if (dy)
        set(DerivedPlane<DerivativeY<Kernels>, Layout<Kernels>>(width, height, src, {dy, dxyStride}));
}

// If the border is clamped and the image wide enough for whole blocks, calculates the derivatives of all
// pixels and returns true. Otherwise it writes nothing.
template <class Kernels>
bool deriveClamped(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, int16_t* dx,
                   int16_t* dy, uint32_t dxyStride, nmbBorderType borderType)
{
    if (borderType != NIMBRO_BORDER_CLAMP || width < Layout<Kernels>::block + Layout<Kernels>::reach)
        return false;
    if constexpr (Layout<Kernels>::reach > 1) {
        constexpr uint32_t block = Layout<Kernels>::block;
        if (dx && dy && width >= leastTogether<Kernels>) {
            eachDerivative<Kernels>(width, height, {src, srcStride}, dx, dy, dxyStride,
                                    [](auto plane) { plane.setEnds(); });
            deriveTogether<Kernels>(width, height, {src, srcStride}, {dx, dxyStride}, {dy, dxyStride}, block,
                                    width - block, 0, height);
            return true;
        }
    }
    eachDerivative<Kernels>(width, height, {src, srcStride}, dx, dy, dxyStride,
                            [](auto plane) { plane.setClamped(); });
    return true;
}

template <class Kernels>
nmbResult derive(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, int16_t* dx,
                 int16_t* dy, uint32_t dxyStride, nmbBorderType borderType, uint8_t borderValue)
{
    if (deriveClamped<Kernels>(src, width, height, srcStride, dx, dy, dxyStride, borderType))
        return NIMBRO_RESULT_OK;
    constexpr uint32_t reach = Layout<Kernels>::reach, margins = 2 * reach;
    // Pixels whose window reaches outside the image are left to nmbFilterConvSepMxNs16.
    const bool isSmall = width < Layout<Kernels>::block + margins || height <= margins;
    const nmbResult result = deriveBoth<nmbFilterConvSepMxNs16V, Kernels>(
        src, width, height, srcStride, dx, dy, dxyStride, borderType, borderValue,
        isSmall ? NIMBRO_REGION_ALL : NIMBRO_REGION_FRAME);
    if (result != NIMBRO_RESULT_OK || isSmall)
        return result;
    if (dx && dy && width >= leastTogether<Kernels>)
        deriveTogether<Kernels>(width, height, {src, srcStride}, {dx, dxyStride}, {dy, dxyStride}, reach,
                                width - reach, reach, height - reach);
    else
        eachDerivative<Kernels>(width, height, {src, srcStride}, dx, dy, dxyStride,
                                [](auto plane) { plane.setInterior(); });
    return result;
}

} // namespace

nmbResult nmbFilterSobel3x3u8s16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                  nmbBorderType borderType, uint8_t borderValue)
{
    if (deriveClamped<SobelKernels3>(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType))
        return NIMBRO_RESULT_OK;
    const nmbResult result = deriveBoth<nmbFilterConvSepMxNs16V, SobelKernels3>(
        src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType, borderValue, NIMBRO_REGION_FRAME);
    if (result != NIMBRO_RESULT_OK)
        return result;
    nmbImageGradientSobelPlanars16_v3V(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
    return NIMBRO_RESULT_OK;
}

nmbResult nmbFilterSobel5x5u8s16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                  nmbBorderType borderType, uint8_t borderValue)
{
    return derive<SobelKernels5>(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType,
                                 borderValue);
}

nmbResult nmbFilterSobel7x7u8s16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                  nmbBorderType borderType, uint8_t borderValue)
{
    return derive<SobelKernels7>(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType,
                                 borderValue);
}
