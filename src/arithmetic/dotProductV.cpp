#include "arithmetic/dotProductV.h"
#include "arithmetic/functions.h"
#include "lanes/blocks.h"

using namespace nmb::arithmetic;

namespace {

template <class Sum>
void scale(const std::array<Sum, 4>& sums, float a, const float* b, float* to)
{
    // The vector unit converts, the scalar one multiplies: on ARMv7, only that one keeps subnormal numbers.
    float32x4_t reals = __builtin_convertvector(load<4>(sums.data()), Vector<float, 4>);
    computeFirst(reals);
    for (size_t i = 0; i < 4; ++i)
        to[i] = reals[i] * a * b[i];
}

} // namespace

int32_t nmbDotProducts8V(const int8_t* a, const int8_t* b, uint32_t len)
{
    return dots(a, std::array{b}, len)[0];
}

uint32_t nmbDotProductu8V(const uint8_t* a, const uint8_t* b, uint32_t len)
{
    return dots(a, std::array{b}, len)[0];
}

float nmbDotProductf32V(const float* a, const float* b, uint32_t len)
{
    return dots(a, std::array{b}, len)[0];
}

NMB_DOT_PRODUCT(nmbDotProduct36x1s8V, int8_t, 36)
NMB_DOT_PRODUCT(nmbDotProduct36x1u8V, uint8_t, 36)
NMB_DOT_PRODUCT(nmbDotProduct64x1s8V, int8_t, 64)
NMB_DOT_PRODUCT(nmbDotProduct64x1u8V, uint8_t, 64)
NMB_DOT_PRODUCT(nmbDotProduct128x1s8V, int8_t, 128)
NMB_DOT_PRODUCT(nmbDotProduct128x1u8V, uint8_t, 128)

NMB_DOT_PRODUCTS(nmbDotProduct36x4s8V, int8_t, 36)
NMB_DOT_PRODUCTS(nmbDotProduct36x4u8V, uint8_t, 36)
NMB_DOT_PRODUCTS(nmbDotProduct64x4s8V, int8_t, 64)
NMB_DOT_PRODUCTS(nmbDotProduct64x4u8V, uint8_t, 64)
NMB_DOT_PRODUCTS(nmbDotProduct128x4s8V, int8_t, 128)
NMB_DOT_PRODUCTS(nmbDotProduct128x4u8V, uint8_t, 128)

NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm36x4s8V, int8_t, 36)
NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm36x4u8V, uint8_t, 36)
NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm64x4s8V, int8_t, 64)
NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm64x4u8V, uint8_t, 64)
NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm128x4s8V, int8_t, 128)
NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm128x4u8V, uint8_t, 128)

void nmbDotProduct8x8u8V(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t, int32_t nX,
                         int32_t nY, uint32_t nNum, uint32_t* dotProducts)
{
    const auto twoRows = [](const uint8_t* from, size_t stride) {
        return vcombine_u8(vld1_u8(from), vld1_u8(from + stride));
    };
    uint8x16_t patch[4];
    for (size_t r = 0; r < 4; ++r)
        patch[r] = vld1q_u8(ptch + 16 * r);
    const uint8_t* const windows = firstWindow(img, imgW, nX, nY);
    // Two lanes whose sum is the dot product of the patch and window i.
    const auto halves = [&](size_t i) {
        const auto rows = [&](size_t r) { return twoRows(windows + 2 * r * imgW + i, imgW); };
        uint32x4_t first = products<uint8_t, 0>(patch[0], rows(0)),
                   second = products<uint8_t, 1>(patch[0], rows(0));
#pragma clang loop unroll(full)
        for (size_t r = 1; r < 4; ++r) {
            first = addProducts<uint8_t, 0>(first, patch[r], rows(r));
            second = addProducts<uint8_t, 1>(second, patch[r], rows(r));
        }
        const uint32x4_t sums = vaddq_u32(first, second);
        return vadd_u32(vget_low_u32(sums), vget_high_u32(sums));
    };
    // Two windows at once, because an in-order processor would wait for the sums of a single one.
    size_t i = 0;
    for (; i + 2 <= nNum; i += 2)
        vst1_u32(dotProducts + i, vpadd_u32(halves(i), halves(i + 1)));
    if (i < nNum) {
        const uint32x2_t last = halves(i);
        dotProducts[i] = vget_lane_u32(vpadd_u32(last, last), 0);
    }
}

void nmbDotProduct11x12u8V(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t imgH, int32_t nX,
                           int32_t nY, uint32_t* dotProducts)
{
    for (int32_t r = 0; r < 11; ++r)
        nmbDotProduct8x8u8V(ptch, img, imgW, imgH, nX, nY + r, 12, dotProducts + 12 * r);
}

nmbResult nmbCrossProduct3x1f32V(const float* a, const float* b, float* c, uint32_t N)
{
    if (N && !(a && b && c))
        return nmbCrossProduct3x1f32C(a, b, c, N);
    eachBlock<4>(
        N,
        [&](size_t) {
            const float32x4x3_t u = vld3q_f32(a), v = vld3q_f32(b);
            const auto part = [&](int j, int k) {
                return vsubq_f32(vmulq_f32(u.val[j], v.val[k]), vmulq_f32(u.val[k], v.val[j]));
            };
            const float32x4x3_t products = {{part(1, 2), part(2, 0), part(0, 1)}};
            vst3q_f32(c, products);
            movePointer(a, 12), movePointer(b, 12), movePointer(c, 12);
        },
        [&](size_t) {
            crossProduct(a, b, c);
            a += 3, b += 3, c += 3;
        });
    return NIMBRO_RESULT_OK;
}
