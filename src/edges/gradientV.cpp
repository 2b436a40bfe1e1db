#include "edges/gradient.h"

#include "edges/functions.h"
#include "lanes/columns.h"

using namespace nmb::edges;

namespace {

int16x8_t difference(uint8x8_t a, uint8x8_t b)
{
    return vreinterpretq_s16_u16(vsubl_u8(a, b));
}

int16x8x2_t difference(uint8x16_t a, uint8x16_t b)
{
    return {{difference(vget_low_u8(a), vget_low_u8(b)), difference(vget_high_u8(a), vget_high_u8(b))}};
}

// Calculates the plain gradients of all pixels but the outermost ones, a block of columns at a time. For each
// block, rows(columns, y) must return a function store(dx, dy): its first call writes the gradients of row y,
// each further call those of the next row. Column 0 of "columns" is column 1 of the image.
template <class Rows>
void differentiate(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride, Rows rows)
{
    const Plane src(source, srcStride);
    if (width < 3)
        return;
    for (size_t y = 1; y + 1 < height; ++y)
        inColumns<16>(width - 2, [&, row = src.row(y)](auto columns) {
            const int16x8x2_t dx = difference(columns.load(row + 2), columns.load(row)),
                              dy = difference(columns.load(src.below(row) + 1),
                                              columns.load(src.row(y - 1) + 1));
            rows(columns, y)(dx, dy);
        });
}

// Sums of three neighbours in a row, with the weights 1 2 1.
int16x8x2_t smoothed(uint8x16_t left, uint8x16_t middle, uint8x16_t right)
{
    uint16x8_t low = vaddl_u8(vget_low_u8(left), vget_low_u8(right)),
               high = vaddl_u8(vget_high_u8(left), vget_high_u8(right));
    computeFirst(low, high);
    const uint8x8_t two = vdup_n_u8(2);
    low = vmlal_u8(low, vget_low_u8(middle), two);
    high = vmlal_u8(high, vget_high_u8(middle), two);
    computeFirst(low, high);
    return {{vreinterpretq_s16_u16(low), vreinterpretq_s16_u16(high)}};
}

// Calculates the Sobel gradients of all pixels but the outermost ones. "rows" is as in differentiate().
template <class Rows>
void differentiateSobel(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride,
                        uint32_t dstStride, Rows rows)
{
    if (width < 3 || height < 3)
        return;
    const size_t rowsAtOnce = tileRows(srcStride, dstStride);
    inTiles<16>(width - 2, rowsAtOnce, 1, height - 1, [=](auto columns, size_t y, size_t end) {
        const Plane src(source, srcStride);
        const uint8_t* row = src.row(y - 1);
        BinomialSum<2, int16x8_t> low, high;
        int16x8x2_t dx;
        // Takes the next row of pixels. Sets dx to the derivatives in the row above it, and returns the sums
        // from which dy is calculated.
        const auto next = [&] {
            columns.fetchNext(row);
            const uint8x16_t left = columns.load(row), here = columns.load(row + 1),
                             right = columns.load(row + 2);
            row = src.below(row);
            const int16x8x2_t across = difference(right, left);
            dx = {{low.next(across.val[0]), high.next(across.val[1])}};
            return smoothed(left, here, right);
        };
        int16x8x2_t above = next(), middle = next();
        auto store = rows(columns, y);
#pragma clang loop unroll_count(2)
        for (; y < end; ++y) {
            const int16x8x2_t below = next();
            int16x8x2_t dy = {{vsubq_s16(below.val[0], above.val[0]), vsubq_s16(below.val[1], above.val[1])}};
            // An in-order processor would wait if one result were stored before the next is calculated.
            if constexpr (std::is_same_v<decltype(columns), Columns<16>>) {
                computeFirst(dx.val);
                computeFirst(dy.val);
            }
            store(dx, dy);
            above = middle;
            middle = below;
        }
    });
}

// ---- Converting and storing gradients

// Conversions are lambdas, because compilers inline them. Functions would be called by a pointer for each
// block.

constexpr auto whole = [](int16x8x2_t g) { return g; };
constexpr auto eighth = [](int16x8x2_t g) {
    return int16x8x2_t{{vshrq_n_s16(g.val[0], 3), vshrq_n_s16(g.val[1], 3)}};
};
constexpr auto byteEighth = [](int16x8x2_t g) {
    return vcombine_s8(vshrn_n_s16(g.val[0], 3), vshrn_n_s16(g.val[1], 3));
};

template <int shift>
float32x4_t toFloat(int16x4_t g)
{
    if constexpr (shift)
        return vcvtq_n_f32_s32(vmovl_s16(g), shift);
    else
        return vcvtq_f32_s32(vmovl_s16(g));
}
template <int shift>
constexpr auto toFloats = [](int16x8x2_t g) {
    return float32x4x4_t{{toFloat<shift>(vget_low_s16(g.val[0])), toFloat<shift>(vget_high_s16(g.val[0])),
                          toFloat<shift>(vget_low_s16(g.val[1])), toFloat<shift>(vget_high_s16(g.val[1]))}};
};

int16x8x4_t zipped(int16x8x2_t dx, int16x8x2_t dy)
{
    const int16x8x2_t low = vzipq_s16(dx.val[0], dy.val[0]), high = vzipq_s16(dx.val[1], dy.val[1]);
    return {{low.val[0], low.val[1], high.val[0], high.val[1]}};
}

// These functions scale dx and dy and store them as pairs. For floats they are zipped before they are
// converted, which takes half as many instructions as zipping floats.
template <class Columns, class Scale>
void storePairs(Columns columns, Pair<float>* row, int16x8x2_t dx, int16x8x2_t dy, Scale scaled)
{
    const int16x8x4_t pairs = zipped(dx, dy);
    const int16x8x2_t low = {{pairs.val[0], pairs.val[1]}}, high = {{pairs.val[2], pairs.val[3]}};
    const float32x4x4_t floats[] = {scaled(low), scaled(high)};
    columns.store(row, floats);
}
template <class Columns, class Scale>
void storePairs(Columns columns, Pair<int16_t>* row, int16x8x2_t dx, int16x8x2_t dy, Scale scaled)
{
    columns.store(row, zipped(scaled(dx), scaled(dy)));
}
// vst2 interleaves dx and dy as it stores them, so they needn't be zipped before.
template <class Scale>
void storePairs(Columns<16> columns, Pair<int16_t>* row, int16x8x2_t dx, int16x8x2_t dy, Scale scaled)
{
    int16_t* const to = &row[columns.first].dx;
    const int16x8x2_t x = scaled(dx), y = scaled(dy);
    const int16x8x2_t low = {{x.val[0], y.val[0]}}, high = {{x.val[1], y.val[1]}};
    vst2q_s16(to, low);
    vst2q_s16(to + 16, high);
}

// planes(), pairs() and plane() return functions that differentiate() takes as "rows". These store dx and dy
// in two planes, as pairs in one plane, or valueOf(dx, dy) in one plane.

// With "together", all results of a block are converted before the first is stored, so that an in-order
// processor needn't wait for each. Only Sobel gradients as floats get faster by it.
template <bool together = false, class T, class Scale>
auto planes(T* dx, T* dy, uint32_t stride, Scale scaled)
{
    return [=, planeX = Plane(dx, stride), planeY = Plane(dy, stride)](auto columns, size_t y) {
        return [=, toDx = planeX.row(y) + 1, toDy = planeY.row(y) + 1](auto dx, auto dy) mutable {
            const auto store = [=](T* to, auto gradients) {
                auto results = scaled(gradients);
                if constexpr (together && std::is_same_v<decltype(columns), Columns<16>>)
                    computeFirst(results.val);
                columns.store(to, results);
            };
            store(toDx, dx);
            store(toDy, dy);
            toDx = planeX.below(toDx);
            toDy = planeY.below(toDy);
        };
    };
}

template <class T, class Scale>
auto pairs(T* gradients, uint32_t stride, Scale scaled)
{
    return [=, plane = Plane(reinterpret_cast<Pair<T>*>(gradients), stride)](auto columns, size_t y) {
        return [=, to = plane.row(y - 1)](int16x8x2_t dx, int16x8x2_t dy) mutable {
            storePairs(columns, to, dx, dy, scaled);
            to = plane.below(to);
        };
    };
}

template <class T, class Value>
auto plane(T* dst, uint32_t stride, Value valueOf)
{
    return [=, plane = Plane(dst, stride)](auto columns, size_t y) {
        return [=, to = plane.row(y) + 1](int16x8x2_t dx, int16x8x2_t dy) mutable {
            columns.store(to, valueOf(dx, dy));
            to = plane.below(to);
        };
    };
}

} // namespace

// ---- Plain gradients

void nmbImageGradientInterleaveds16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, int16_t* gradients, uint32_t gradStride)
{
    differentiate(src, srcWidth, srcHeight, srcStride, pairs(gradients, gradStride, whole));
}

void nmbImageGradientInterleavedf32V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, float* gradients, uint32_t gradStride)
{
    differentiate(src, srcWidth, srcHeight, srcStride, pairs(gradients, gradStride, toFloats<0>));
}

void nmbImageGradientPlanars16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    differentiate(src, srcWidth, srcHeight, srcStride, planes(dx, dy, dxyStride, whole));
}

void nmbImageGradientPlanarf32V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                float* dx, float* dy, uint32_t dxyStride)
{
    differentiate(src, srcWidth, srcHeight, srcStride, planes(dx, dy, dxyStride, toFloats<0>));
}

// ---- Scharr gradient

void nmbImageGradientScharrInterleaveds16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, int16_t* gradients, uint32_t gradStride)
{
    if (srcWidth < 3 || srcHeight < 3)
        return;
    const Plane source(src, srcStride);
    const Plane plane(reinterpret_cast<Pair<int16_t>*>(gradients), gradStride);
    const uint8x8_t outer = vdup_n_u8(scharr.outer), middle = vdup_n_u8(scharr.middle);
    const size_t rows = tileRows(srcStride, gradStride);
    inTiles<8>(srcWidth - 2, rows, 1, srcHeight - 1, [&](auto columns, size_t y, size_t end) {
        const uint8_t* row = source.row(y - 1);
        Pair<int16_t>* to = plane.row(y - 1);
        // Kept from the last two rows: the weighted sums of three neighbours in each, the differences in the
        // last row times scharr.outer, and what both rows contribute to the next dx.
        uint16x8_t smoothed[2] = {}, difference = {}, dx = {};
        // Takes the next row of pixels, and returns the gradients of the row above it.
        const auto next = [&] {
            columns.fetchNext(row);
            const uint8x8_t left = columns.load(row), here = columns.load(row + 1),
                            right = columns.load(row + 2);
            row = source.below(row);
            const uint16x8_t below = vmlsl_u8(vmull_u8(right, outer), left, outer),
                             smooth = vmlal_u8(vmlal_u8(vmull_u8(here, middle), left, outer), right, outer);
            const int16x8x2_t result = {{vreinterpretq_s16_u16(vaddq_u16(dx, below)),
                                         vreinterpretq_s16_u16(vsubq_u16(smooth, smoothed[0]))}};
            dx = vmlsl_u8(vmlal_u8(difference, right, middle), left, middle);
            difference = below;
            smoothed[0] = smoothed[1];
            smoothed[1] = smooth;
            return result;
        };
        next();
        next();
        const auto store = [&](int16x8x2_t gradient) {
            if constexpr (std::is_same_v<decltype(columns), Columns<8>>)
                vst2q_s16(&to[columns.first].dx, gradient);
            else
                columns.store(to, vzipq_s16(gradient.val[0], gradient.val[1]));
            to = plane.below(to);
        };
        // Two rows at a time: an in-order processor calculates one of them while it waits for the other.
        for (; y + 1 < end; y += 2) {
            const int16x8x2_t first = next(), second = next();
            store(first);
            store(second);
        }
        if (y < end)
            store(next());
    });
}

// ---- Sobel gradients

void nmbImageGradientSobelInterleaveds16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, int16_t* gradients, uint32_t gradStride)
{
    differentiateSobel(src, srcWidth, srcHeight, srcStride, gradStride, pairs(gradients, gradStride, eighth));
}

void nmbImageGradientSobelInterleaveds16_v3V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, int16_t* gradients, uint32_t gradStride)
{
    differentiateSobel(src, srcWidth, srcHeight, srcStride, gradStride, pairs(gradients, gradStride, whole));
}

void nmbImageGradientSobelInterleavedf32V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, float* gradients, uint32_t gradStride)
{
    differentiateSobel(src, srcWidth, srcHeight, srcStride, gradStride,
                       pairs(gradients, gradStride, toFloats<3>));
}

void nmbImageGradientSobelPlanars8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, int8_t* dx, int8_t* dy, uint32_t dxyStride)
{
    differentiateSobel(src, srcWidth, srcHeight, srcStride, dxyStride, planes(dx, dy, dxyStride, byteEighth));
}

void nmbImageGradientSobelPlanars16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    differentiateSobel(src, srcWidth, srcHeight, srcStride, dxyStride, planes(dx, dy, dxyStride, eighth));
}

void nmbImageGradientSobelPlanarf32V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, float* dx, float* dy, uint32_t dxyStride)
{
    if (srcWidth < 6)
        return nmbImageGradientSobelPlanarf32C(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
    differentiateSobel(src, srcWidth, srcHeight, srcStride, dxyStride,
                       planes<true>(dx, dy, dxyStride, toFloats<3>));
}

void nmbImageGradientSobelPlanars16_v3V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    if (dx && dy)
        return differentiateSobel(src, srcWidth, srcHeight, srcStride, dxyStride,
                                  planes(dx, dy, dxyStride, whole));
    if (dx)
        differentiateSobel(src, srcWidth, srcHeight, srcStride, dxyStride,
                           plane(dx, dxyStride, [](auto dx, auto) { return dx; }));
    else
        differentiateSobel(src, srcWidth, srcHeight, srcStride, dxyStride,
                           plane(dy, dxyStride, [](auto, auto dy) { return dy; }));
}

namespace {

// The sums down three rows, for four columns, that enter Sobel gradients. "smoothed" has the weights 1 2 1,
// "difference" is the bottom pixel minus the top one.
struct FloatSums {
    float32x4_t smoothed, difference;
};

struct FloatGradients {
    float32x4_t dx, dy;
};

FloatGradients gradientsOf(FloatSums left, float32x4_t difference, FloatSums right)
{
    const float32x4_t sides = vaddq_f32(left.difference, right.difference);
    return {vmulq_n_f32(vsubq_f32(right.smoothed, left.smoothed), 0.125f),
            vmulq_n_f32(vaddq_f32(sides, vaddq_f32(difference, difference)), 0.125f)};
}

// Returns the gradients of the last three columns of "left" and the first column of "next". Sums that are two
// columns apart lie in different halves of vectors, which can be added without moving lanes.
FloatGradients gradientsOf(FloatSums left, FloatSums next)
{
    const auto low = [](float32x4_t v) { return vget_low_f32(v); };
    const auto high = [](float32x4_t v) { return vget_high_f32(v); };
    const float32x4_t across = vcombine_f32(vsub_f32(high(left.smoothed), low(left.smoothed)),
                                            vsub_f32(low(next.smoothed), high(left.smoothed)));
    const float32x4_t sides = vcombine_f32(vadd_f32(low(left.difference), high(left.difference)),
                                           vadd_f32(high(left.difference), low(next.difference)));
    const float32x4_t centre = vextq_f32(left.difference, next.difference, 1);
    return {vmulq_n_f32(across, 0.125f), vmulq_n_f32(vaddq_f32(sides, vaddq_f32(centre, centre)), 0.125f)};
}

} // namespace

void nmbImageGradientSobelPlanarf32f32V(const float* source, uint32_t width, uint32_t height,
                                        uint32_t srcStride, float* dx, float* dy, uint32_t dxyStride)
{
    const Plane src(source, srcStride);
    const Plane planeX(dx, dxyStride), planeY(dy, dxyStride);
    if (width < 3)
        return;
    const float* above = src.data;
    float *toDx = dx + 1, *toDy = dy + 1;
    for (size_t y = 1; y + 1 < height; ++y) {
        const float *const beside = src.below(above), *const below = src.below(beside);
        toDx = planeX.below(toDx), toDy = planeY.below(toDy);
        const auto sumsOf = [=](auto columns, size_t x) {
            const float32x4_t a = columns.load(above + x), b = columns.load(beside + x),
                              c = columns.load(below + x);
            return FloatSums{vaddq_f32(vaddq_f32(b, b), vaddq_f32(a, c)), vsubq_f32(c, a)};
        };
        const auto store = [=](auto columns, FloatGradients gradients) {
            columns.store(toDx, gradients.dx);
            columns.store(toDy, gradients.dy);
        };
        // The gradients of four columns also need the sums of the next two. While there are four more
        // columns, the sums of all four are calculated and kept for the next round, so that each pixel is
        // loaded only once.
        size_t x = 0;
        FloatSums left = {};
        if (width >= 8)
            left = sumsOf(Columns<4>{0}, 0);
        // Two blocks at a time: an in-order processor calculates one of them while it waits for the other.
        for (; x + 12 <= width; x += 8) {
            const FloatSums middle = sumsOf(Columns<4>{x + 4}, 0), next = sumsOf(Columns<4>{x + 8}, 0);
            const FloatGradients first = gradientsOf(left, middle), second = gradientsOf(middle, next);
            store(Columns<4>{x}, first);
            store(Columns<4>{x + 4}, second);
            left = next;
        }
        if (x + 8 <= width) {
            store(Columns<4>{x}, gradientsOf(left, sumsOf(Columns<4>{x + 4}, 0)));
            x += 4;
        }
        const auto finish = [=](auto columns) {
            store(columns,
                  gradientsOf(sumsOf(columns, 0), sumsOf(columns, 1).difference, sumsOf(columns, 2)));
        };
        const size_t n = width - 2;
        if (n < 4) {
            inColumnEnds<4>(n, finish);
        } else if (x < n) {
            if (x + 4 < n)
                finish(Columns<4>{x});
            finish(Columns<4>{n - 4});
        }
        // If the number of gradients is odd, the last one is calculated by the portable variant's function.
        // It adds in another order than the vectors and so rounds large values differently: this must stay,
        // or results would change.
        if (n % 2)
            sobelOfFloats(above + n - 1, beside + n - 1, below + n - 1, toDx + n - 1, toDy + n - 1);
        above = beside;
    }
}

// ---- Strength of edges

void nmbFilterSobel3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride)
{
    const auto strength = [](int16x8_t dx, int16x8_t dy) {
        return vqmovun_s16(vaddq_s16(vabsq_s16(dx), vabsq_s16(dy)));
    };
    differentiateSobel(src, srcWidth, srcHeight, srcStride, dstStride,
                       plane(dst, dstStride, [=](int16x8x2_t dx, int16x8x2_t dy) {
                           return vcombine_u8(strength(dx.val[0], dy.val[0]), strength(dx.val[1], dy.val[1]));
                       }));
}
