#include "edges/gradient.h"

#include "core/assertion.h"
#include "edges/functions.h"

#include <algorithm>
#include <cstdlib>

using namespace nmb::edges;

namespace {

// Calculates the gradients of all pixels but the outermost ones. For each row y, row(y) must return a
// function set(i, dx, dy), which stores the gradient of column i + 1.
template <GradientWeights weights, class Row>
void differentiate(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride, Row row)
{
    constexpr int outer = weights.outer, middle = weights.middle;
    const Plane src(source, srcStride);
    for (size_t y = 1; y + 1 < height; ++y) {
        const uint8_t *const above = src.row(y - 1), *const beside = src.row(y),
                             *const below = src.row(y + 1);
        const auto set = row(y);
        for (size_t i = 0; i + 2 < width; ++i) {
            const int falling = below[i + 2] - above[i], rising = above[i + 2] - below[i];
            set(i, outer * (falling + rising) + middle * (beside[i + 2] - beside[i]),
                outer * (falling - rising) + middle * (below[i + 1] - above[i + 1]));
        }
    }
}

// dx or dy may be null.
template <class T, class Scale>
auto planes(T* dx, T* dy, uint32_t stride, Scale scaled)
{
    return [=](size_t y) {
        T *const toDx = dx ? Plane(dx, stride).row(y) + 1 : dx, *const toDy =
                                                                    dy ? Plane(dy, stride).row(y) + 1 : dy;
        return [=](size_t i, int dx, int dy) {
            if (toDx)
                toDx[i] = T(scaled(dx));
            if (toDy)
                toDy[i] = T(scaled(dy));
        };
    };
}

template <class T, class Scale>
auto pairs(T* gradients, uint32_t stride, Scale scaled)
{
    return [=, gradients = Plane(reinterpret_cast<Pair<T>*>(gradients), stride)](size_t y) {
        return [=, to = gradients.row(y - 1)](size_t i, int dx, int dy) {
            to[i] = {T(scaled(dx)), T(scaled(dy))};
        };
    };
}

constexpr auto whole = [](int g) { return g; };
constexpr auto eighth = [](int g) { return g >> 3; };
constexpr auto exactEighth = [](int g) { return float(g) * 0.125f; };

} // namespace

#define TO_PAIRS(function, weights, T, scaled)                                                               \
    void function##C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,          \
                     T* gradients, uint32_t gradStride)                                                      \
    {                                                                                                        \
        differentiate<weights>(src, srcWidth, srcHeight, srcStride, pairs(gradients, gradStride, scaled));   \
    }

#define TO_PLANES(function, weights, T, scaled)                                                              \
    void function##C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T* dx,   \
                     T* dy, uint32_t dxyStride)                                                              \
    {                                                                                                        \
        differentiate<weights>(src, srcWidth, srcHeight, srcStride, planes(dx, dy, dxyStride, scaled));      \
    }

TO_PAIRS(nmbImageGradientInterleaveds16, plain, int16_t, whole)
TO_PAIRS(nmbImageGradientInterleavedf32, plain, float, whole)
TO_PLANES(nmbImageGradientPlanars16, plain, int16_t, whole)
TO_PLANES(nmbImageGradientPlanarf32, plain, float, whole)
TO_PAIRS(nmbImageGradientScharrInterleaveds16, scharr, int16_t, whole)
TO_PAIRS(nmbImageGradientSobelInterleaveds16, sobel, int16_t, eighth)
TO_PAIRS(nmbImageGradientSobelInterleaveds16_v3, sobel, int16_t, whole)
TO_PAIRS(nmbImageGradientSobelInterleavedf32, sobel, float, exactEighth)
TO_PLANES(nmbImageGradientSobelPlanars8, sobel, int8_t, eighth)
TO_PLANES(nmbImageGradientSobelPlanars16, sobel, int16_t, eighth)
TO_PLANES(nmbImageGradientSobelPlanarf32, sobel, float, exactEighth)

void nmbImageGradientSobelPlanars16_v3C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    sobelPlanars16Core(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
}

nmbResult sobelPlanars16Core(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    // clang-format off
    NMB_ASSERT("src/cpu/nimbroEdgeC", 460, NIMBRO_RESULT_BAD_ARGUMENT,
               src && srcWidth && srcHeight && (srcStride >= srcWidth) && ( dx || dy ) &&
               (dxyStride >= (srcWidth*sizeof(int16_t))))
    // clang-format on
    differentiate<sobel>(src, srcWidth, srcHeight, srcStride, planes(dx, dy, dxyStride, whole));
    return NIMBRO_RESULT_OK;
}

void nmbImageGradientSobelPlanarf32f32C(const float* source, uint32_t width, uint32_t height,
                                        uint32_t srcStride, float* dx, float* dy, uint32_t dxyStride)
{
    const Plane src(source, srcStride);
    const Plane planeX(dx, dxyStride), planeY(dy, dxyStride);
    for (size_t y = 1; y + 1 < height; ++y) {
        const float *const above = src.row(y - 1), *const beside = src.row(y), *const below = src.row(y + 1);
        float *const toDx = planeX.row(y) + 1, *const toDy = planeY.row(y) + 1;
        for (size_t i = 0; i + 2 < width; ++i)
            sobelOfFloats(above + i, beside + i, below + i, toDx + i, toDy + i);
    }
}

// ---- Strength of edges

void nmbFilterSobel3x3u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride)
{
    differentiate<sobel>(src, srcWidth, srcHeight, srcStride, [dst = Plane(dst, dstStride)](size_t y) {
        return [to = dst.row(y) + 1](size_t i, int dx, int dy) {
            to[i] = uint8_t(std::min(std::abs(dx) + std::abs(dy), 255));
        };
    });
}
