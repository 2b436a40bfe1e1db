#include "edges/gradientV.h"

#include "edges/functions.h"

using namespace nmb::edges;

namespace {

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
    float32x4x4_t floats = {{toFloat<shift>(vget_low_s16(g.val[0])), toFloat<shift>(vget_high_s16(g.val[0])),
                             toFloat<shift>(vget_low_s16(g.val[1])),
                             toFloat<shift>(vget_high_s16(g.val[1]))}};
    if constexpr (shift)
        computeFirst(floats.val); // an in-order processor would wait before storing the first
    return floats;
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

template <class T, class Scale>
auto planes(T* dx, T* dy, uint32_t stride, Scale scaled)
{
    return [=, planeX = Plane(dx, stride), planeY = Plane(dy, stride)](size_t y) {
        return [=, toDx = planeX.row(y) + 1, toDy = planeY.row(y) + 1](auto columns, int16x8x2_t dx,
                                                                       int16x8x2_t dy) {
            columns.store(toDx, scaled(dx));
            columns.store(toDy, scaled(dy));
        };
    };
}

template <class T, class Scale>
auto pairs(T* gradients, uint32_t stride, Scale scaled)
{
    return [=, plane = Plane(reinterpret_cast<Pair<T>*>(gradients), stride)](size_t y) {
        return [=, to = plane.row(y - 1)](auto columns, int16x8x2_t dx, int16x8x2_t dy) {
            storePairs(columns, to, dx, dy, scaled);
        };
    };
}

template <class T, class Value>
auto plane(T* dst, uint32_t stride, Value valueOf)
{
    return [=, plane = Plane(dst, stride)](size_t y) {
        return [=, to = plane.row(y) + 1](auto columns, int16x8x2_t dx, int16x8x2_t dy) {
            columns.store(to, valueOf(dx, dy));
        };
    };
}

} // namespace

#define TO_PAIRS(function, weights, T, scaled)                                                               \
    void function##V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,          \
                     T* gradients, uint32_t gradStride)                                                      \
    {                                                                                                        \
        if (srcWidth < leastWidth)                                                                           \
            return function##C(src, srcWidth, srcHeight, srcStride, gradients, gradStride);                  \
        differentiate<weights>(innerRows(src, srcStride, srcWidth, srcHeight),                               \
                               pairs(gradients, gradStride, scaled));                                        \
    }

#define TO_PLANES(function, weights, T, scaled)                                                              \
    void function##V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T* dx,   \
                     T* dy, uint32_t dxyStride)                                                              \
    {                                                                                                        \
        if (srcWidth < leastWidth)                                                                           \
            return function##C(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);                      \
        differentiate<weights>(innerRows(src, srcStride, srcWidth, srcHeight),                               \
                               planes(dx, dy, dxyStride, scaled));                                           \
    }

TO_PAIRS(nmbImageGradientInterleaveds16, plain, int16_t, whole)
TO_PAIRS(nmbImageGradientInterleavedf32, plain, float, toFloats<0>)
TO_PLANES(nmbImageGradientPlanars16, plain, int16_t, whole)
TO_PLANES(nmbImageGradientPlanarf32, plain, float, toFloats<0>)
TO_PAIRS(nmbImageGradientScharrInterleaveds16, scharr, int16_t, whole)
TO_PAIRS(nmbImageGradientSobelInterleaveds16, sobel, int16_t, eighth)
TO_PAIRS(nmbImageGradientSobelInterleaveds16_v3, sobel, int16_t, whole)
TO_PAIRS(nmbImageGradientSobelInterleavedf32, sobel, float, toFloats<3>)
TO_PLANES(nmbImageGradientSobelPlanars8, sobel, int8_t, byteEighth)
TO_PLANES(nmbImageGradientSobelPlanars16, sobel, int16_t, eighth)
TO_PLANES(nmbImageGradientSobelPlanarf32, sobel, float, toFloats<3>)

void nmbImageGradientSobelPlanars16_v3V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    if (srcWidth < leastWidth)
        return nmbImageGradientSobelPlanars16_v3C(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
    deriveSobel(innerRows(src, srcStride, srcWidth, srcHeight), {dx, dxyStride}, {dy, dxyStride});
}

void nmb::edges::deriveSobel(const GradientRows& image, Plane<int16_t> dx, Plane<int16_t> dy)
{
    if (dx.data && dy.data)
        return differentiate<sobel>(image, planes(dx.data, dy.data, dx.stride, whole));
    if (dx.data)
        differentiate<sobel>(image, plane(dx.data, dx.stride, [](auto dx, auto) { return dx; }));
    else
        differentiate<sobel>(image, plane(dy.data, dy.stride, [](auto, auto dy) { return dy; }));
}

namespace {

// The sums down three rows, for four columns, that enter Sobel gradients. "smoothed" has the weights 1 2 1,
// "difference" is the bottom pixel minus the top one.
struct FloatSums {
    float32x4_t smoothed, difference;
};

// Returns dx and dy.
float32x4x2_t gradientsOf(FloatSums left, float32x4_t difference, FloatSums right)
{
    const float32x4_t sides = vaddq_f32(left.difference, right.difference);
    return {{vmulq_n_f32(vsubq_f32(right.smoothed, left.smoothed), 0.125f),
             vmulq_n_f32(vaddq_f32(sides, vaddq_f32(difference, difference)), 0.125f)}};
}

// Returns the gradients of the last three columns of "left" and the first column of "next". Sums that are two
// columns apart lie in different halves of vectors, which can be added without moving lanes.
float32x4x2_t gradientsOf(FloatSums left, FloatSums next)
{
    const auto low = [](float32x4_t v) { return vget_low_f32(v); };
    const auto high = [](float32x4_t v) { return vget_high_f32(v); };
    const float32x4_t across = vcombine_f32(vsub_f32(high(left.smoothed), low(left.smoothed)),
                                            vsub_f32(low(next.smoothed), high(left.smoothed)));
    const float32x4_t sides = vcombine_f32(vadd_f32(low(left.difference), high(left.difference)),
                                           vadd_f32(high(left.difference), low(next.difference)));
    const float32x4_t centre = vextq_f32(left.difference, next.difference, 1);
    return {{vmulq_n_f32(across, 0.125f), vmulq_n_f32(vaddq_f32(sides, vaddq_f32(centre, centre)), 0.125f)}};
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
        const auto store = [=](auto columns, float32x4x2_t gradients) {
            columns.store(toDx, gradients.val[0]);
            columns.store(toDy, gradients.val[1]);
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
            prefetchAhead<32>(below + x);
            const FloatSums middle = sumsOf(Columns<4>{x + 4}, 0), next = sumsOf(Columns<4>{x + 8}, 0);
            const float32x4x2_t first = gradientsOf(left, middle), second = gradientsOf(middle, next);
            store(Columns<4>{x}, first);
            store(Columns<4>{x + 4}, second);
            left = next;
        }
        const auto finish = [=](auto columns) {
            store(columns,
                  gradientsOf(sumsOf(columns, 0), sumsOf(columns, 1).difference, sumsOf(columns, 2)));
        };
        const size_t n = width - 2;
        if (n < 4)
            inColumnEnds<4>(n, finish);
        else
            for (; x < n; x += 4)
                finish(Columns<4>{std::min(x, n - 4)});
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
    if (srcWidth < leastWidth)
        return nmbFilterSobel3x3u8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    const auto strength = [](int16x8_t dx, int16x8_t dy) {
        return vqmovun_s16(vaddq_s16(vabsq_s16(dx), vabsq_s16(dy)));
    };
    differentiate<sobel>(innerRows(src, srcStride, srcWidth, srcHeight),
                         plane(dst, dstStride, [=](int16x8x2_t dx, int16x8x2_t dy) {
                             return vcombine_u8(strength(dx.val[0], dy.val[0]),
                                                strength(dx.val[1], dy.val[1]));
                         }));
}
