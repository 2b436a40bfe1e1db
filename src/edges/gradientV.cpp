#include "edges/gradient.h"

#include "edges/functions.h"
#include "lanes/columns.h"

using namespace nmb;

namespace {

// What a row of pixels gives to the windows of the rows around it.
struct Sums {
    int16x8_t across;   // right minus left
    int16x8_t smoothed; // the weighted sum of the three neighbours
};

template <GradientWeights weights>
Sums sumsOf(uint8x8_t left, uint8x8_t middle, uint8x8_t right)
{
    uint16x8_t smoothed;
    if constexpr (weights.outer == 0)
        smoothed = vmovl_u8(middle);
    else if constexpr (weights.outer == 1)
        smoothed = vmlal_u8(vaddl_u8(left, right), middle, vdup_n_u8(weights.middle));
    else
        smoothed =
            vmlal_u8(vmulq_n_u16(vaddl_u8(left, right), weights.outer), middle, vdup_n_u8(weights.middle));
    return {vreinterpretq_s16_u16(vsubl_u8(right, left)), vreinterpretq_s16_u16(smoothed)};
}

template <GradientWeights weights>
int16x8_t smoothedDown(int16x8_t above, int16x8_t middle, int16x8_t below)
{
    if constexpr (weights.outer == 0)
        return middle;
    else if constexpr (weights.outer == 1)
        return vaddq_s16(vaddq_s16(above, below), vshlq_n_s16(middle, 1));
    else
        return vmlaq_n_s16(vmulq_n_s16(vaddq_s16(above, below), weights.outer), middle, weights.middle);
}

// store(columns, y, dx, dy) for the pixels of row y from column 1 on.
template <GradientWeights weights, class Store>
void differentiate(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride, Store store)
{
    const Plane src(source, srcStride);
    if (width > 2 && height > 2)
        inTiles<8>(width - 2, 1, height - 1, [&](auto columns, size_t y, size_t end) {
            const auto sums = [&](size_t y) {
                const uint8_t* const row = src.row(y);
                return sumsOf<weights>(columns.load(row), columns.load(row + 1), columns.load(row + 2));
            };
            Sums above = sums(y - 1), middle = sums(y);
#pragma clang loop unroll_count(2)
            for (; y < end; ++y) {
                const Sums below = sums(y + 1);
                store(columns, y, smoothedDown<weights>(above.across, middle.across, below.across),
                      vsubq_s16(below.smoothed, above.smoothed));
                above = middle;
                middle = below;
            }
        });
}

// ---- what is stored of eight gradients

constexpr auto whole = [](int16x8_t g) { return g; };
constexpr auto eighth = [](int16x8_t g) { return vshrq_n_s16(g, 3); };
constexpr auto byteEighth = [](int16x8_t g) { return vshrn_n_s16(g, 3); };
constexpr auto real = [](int16x8_t g) {
    return float32x4x2_t{
        {vcvtq_f32_s32(vmovl_s16(vget_low_s16(g))), vcvtq_f32_s32(vmovl_s16(vget_high_s16(g)))}};
};
constexpr auto realEighth = [](int16x8_t g) {
    return float32x4x2_t{
        {vcvtq_n_f32_s32(vmovl_s16(vget_low_s16(g)), 3), vcvtq_n_f32_s32(vmovl_s16(vget_high_s16(g)), 3)}};
};

int16x8x2_t zipped(int16x8_t dx, int16x8_t dy)
{
    return vzipq_s16(dx, dy);
}

float32x4x4_t zipped(float32x4x2_t dx, float32x4x2_t dy)
{
    const float32x4x2_t low = vzipq_f32(dx.val[0], dy.val[0]), high = vzipq_f32(dx.val[1], dy.val[1]);
    return {{low.val[0], low.val[1], high.val[0], high.val[1]}};
}

template <class T, class Scale>
auto planes(T* dx, T* dy, uint32_t stride, Scale scaled)
{
    return [=, toDx = Plane(dx, stride), toDy = Plane(dy, stride)](auto columns, size_t y, int16x8_t dx,
                                                                   int16x8_t dy) {
        const auto x = scaled(dx), down = scaled(dy);
        columns.store(toDx.row(y) + 1, x);
        columns.store(toDy.row(y) + 1, down);
    };
}

template <class T, class Scale>
auto pairs(T* gradients, uint32_t stride, Scale scaled)
{
    return [=, to = Plane(reinterpret_cast<Pair<T>*>(gradients), stride)](auto columns, size_t y,
                                                                          int16x8_t dx, int16x8_t dy) {
        columns.store(to.row(y - 1), zipped(scaled(dx), scaled(dy)));
    };
}

} // namespace

// ---- Plain gradients

void nmbImageGradientInterleaveds16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, int16_t* gradients, uint32_t gradStride)
{
    differentiate<plain>(src, srcWidth, srcHeight, srcStride, pairs(gradients, gradStride, whole));
}

void nmbImageGradientInterleavedf32V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, float* gradients, uint32_t gradStride)
{
    differentiate<plain>(src, srcWidth, srcHeight, srcStride, pairs(gradients, gradStride, real));
}

void nmbImageGradientPlanars16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    differentiate<plain>(src, srcWidth, srcHeight, srcStride, planes(dx, dy, dxyStride, whole));
}

void nmbImageGradientPlanarf32V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                float* dx, float* dy, uint32_t dxyStride)
{
    differentiate<plain>(src, srcWidth, srcHeight, srcStride, planes(dx, dy, dxyStride, real));
}

// ---- Scharr gradient

void nmbImageGradientScharrInterleaveds16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, int16_t* gradients, uint32_t gradStride)
{
    differentiate<scharr>(src, srcWidth, srcHeight, srcStride, pairs(gradients, gradStride, whole));
}

// ---- Sobel gradients

void nmbImageGradientSobelInterleaveds16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, int16_t* gradients, uint32_t gradStride)
{
    differentiate<sobel>(src, srcWidth, srcHeight, srcStride, pairs(gradients, gradStride, eighth));
}

void nmbImageGradientSobelInterleaveds16_v3V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, int16_t* gradients, uint32_t gradStride)
{
    differentiate<sobel>(src, srcWidth, srcHeight, srcStride, pairs(gradients, gradStride, whole));
}

void nmbImageGradientSobelInterleavedf32V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, float* gradients, uint32_t gradStride)
{
    differentiate<sobel>(src, srcWidth, srcHeight, srcStride, pairs(gradients, gradStride, realEighth));
}

void nmbImageGradientSobelPlanars8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, int8_t* dx, int8_t* dy, uint32_t dxyStride)
{
    differentiate<sobel>(src, srcWidth, srcHeight, srcStride, planes(dx, dy, dxyStride, byteEighth));
}

void nmbImageGradientSobelPlanars16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    differentiate<sobel>(src, srcWidth, srcHeight, srcStride, planes(dx, dy, dxyStride, eighth));
}

void nmbImageGradientSobelPlanarf32V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, float* dx, float* dy, uint32_t dxyStride)
{
    differentiate<sobel>(src, srcWidth, srcHeight, srcStride, planes(dx, dy, dxyStride, realEighth));
}

void nmbImageGradientSobelPlanars16_v3V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    if (dx && dy)
        return differentiate<sobel>(src, srcWidth, srcHeight, srcStride, planes(dx, dy, dxyStride, whole));
    const Plane dst(dx ? dx : dy, dxyStride);
    if (dx)
        differentiate<sobel>(
            src, srcWidth, srcHeight, srcStride,
            [=](auto columns, size_t y, int16x8_t dx, int16x8_t) { columns.store(dst.row(y) + 1, dx); });
    else
        differentiate<sobel>(
            src, srcWidth, srcHeight, srcStride,
            [=](auto columns, size_t y, int16x8_t, int16x8_t dy) { columns.store(dst.row(y) + 1, dy); });
}

void nmbImageGradientSobelPlanarf32f32V(const float* source, uint32_t width, uint32_t height,
                                        uint32_t srcStride, float* dx, float* dy, uint32_t dxyStride)
{
    struct Neighbours {
        float32x4_t left, middle, right;
    };
    const Plane src(source, srcStride);
    const Plane toDx(dx, dxyStride), toDy(dy, dxyStride);
    const float32x4_t scale = vdupq_n_f32(0.125f);
    if (width > 2 && height > 2)
        inTiles<4>(width - 2, 1, height - 1, [&](auto columns, size_t y, size_t end) {
            const auto load = [&](size_t y) {
                const float* const row = src.row(y);
                return Neighbours{columns.load(row), columns.load(row + 1), columns.load(row + 2)};
            };
            const auto doubled = [](float32x4_t a) { return vaddq_f32(a, a); };
            const auto smoothed = [=](float32x4_t above, float32x4_t middle, float32x4_t below) {
                return vaddq_f32(doubled(middle), vaddq_f32(above, below));
            };
            Neighbours above = load(y - 1), middle = load(y);
#pragma clang loop unroll_count(2)
            for (; y < end; ++y) {
                const Neighbours below = load(y + 1);
                const float32x4_t across = vsubq_f32(smoothed(above.right, middle.right, below.right),
                                                     smoothed(above.left, middle.left, below.left));
                const float32x4_t sides =
                    vaddq_f32(vsubq_f32(below.left, above.left), vsubq_f32(below.right, above.right));
                const float32x4_t down = vaddq_f32(sides, doubled(vsubq_f32(below.middle, above.middle)));
                columns.store(toDx.row(y) + 1, vmulq_f32(across, scale));
                columns.store(toDy.row(y) + 1, vmulq_f32(down, scale));
                above = middle;
                middle = below;
            }
        });
}

// ---- Strength of edges

void nmbFilterSobel3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride)
{
    differentiate<sobel>(src, srcWidth, srcHeight, srcStride,
                         [dst = Plane(dst, dstStride)](auto columns, size_t y, int16x8_t dx, int16x8_t dy) {
                             columns.store(dst.row(y) + 1,
                                           vqmovun_s16(vaddq_s16(vabsq_s16(dx), vabsq_s16(dy))));
                         });
}
