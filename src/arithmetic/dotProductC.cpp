#include "arithmetic/dotProduct.h"

#include "arithmetic/functions.h"
#include "core/assertion.h"

using namespace nmb::arithmetic;

namespace {

template <class T, size_t Count>
std::array<DotSum<T>, Count> dots(const T* a, const std::array<const T*, Count>& b, size_t n)
{
    std::array<DotSum<T>, Count> sums;
    for (size_t i = 0; i < Count; ++i)
        sums[i] = dotProduct(a, b[i], n);
    return sums;
}

template <class Sum>
void scale(const std::array<Sum, 4>& sums, float a, const float* b, float* to)
{
    for (size_t i = 0; i < 4; ++i)
        to[i] = static_cast<float>(sums[i]) * a * b[i];
}

} // namespace

int32_t nmbDotProducts8C(const int8_t* a, const int8_t* b, uint32_t len)
{
    return dotProduct(a, b, len);
}

uint32_t nmbDotProductu8C(const uint8_t* a, const uint8_t* b, uint32_t len)
{
    return dotProduct(a, b, len);
}

float nmbDotProductf32C(const float* a, const float* b, uint32_t len)
{
    return dotProduct(a, b, len);
}

NMB_DOT_PRODUCT(nmbDotProduct36x1s8C, int8_t, 36)
NMB_DOT_PRODUCT(nmbDotProduct36x1u8C, uint8_t, 36)
NMB_DOT_PRODUCT(nmbDotProduct64x1s8C, int8_t, 64)
NMB_DOT_PRODUCT(nmbDotProduct64x1u8C, uint8_t, 64)
NMB_DOT_PRODUCT(nmbDotProduct128x1s8C, int8_t, 128)
NMB_DOT_PRODUCT(nmbDotProduct128x1u8C, uint8_t, 128)

NMB_DOT_PRODUCTS(nmbDotProduct36x4s8C, int8_t, 36)
NMB_DOT_PRODUCTS(nmbDotProduct36x4u8C, uint8_t, 36)
NMB_DOT_PRODUCTS(nmbDotProduct64x4s8C, int8_t, 64)
NMB_DOT_PRODUCTS(nmbDotProduct64x4u8C, uint8_t, 64)
NMB_DOT_PRODUCTS(nmbDotProduct128x4s8C, int8_t, 128)
NMB_DOT_PRODUCTS(nmbDotProduct128x4u8C, uint8_t, 128)

NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm36x4s8C, int8_t, 36)
NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm36x4u8C, uint8_t, 36)
NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm64x4s8C, int8_t, 64)
NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm64x4u8C, uint8_t, 64)
NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm128x4s8C, int8_t, 128)
NMB_DOT_PRODUCTS_NORM(nmbDotProductNorm128x4u8C, uint8_t, 128)

void nmbDotProduct8x8u8C(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t, int32_t nX,
                         int32_t nY, uint32_t nNum, uint32_t* dotProducts)
{
    const uint8_t* const windows = firstWindow(img, imgW, nX, nY);
    for (size_t i = 0; i < nNum; ++i) {
        uint32_t sum = 0;
        for (size_t r = 0; r < 8; ++r)
            for (size_t c = 0; c < 8; ++c)
                sum += uint32_t(ptch[8 * r + c] * windows[r * imgW + i + c]);
        dotProducts[i] = sum;
    }
}

void nmbDotProduct11x12u8C(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t imgH, int32_t nX,
                           int32_t nY, uint32_t* dotProducts)
{
    for (int32_t r = 0; r < 11; ++r)
        nmbDotProduct8x8u8C(ptch, img, imgW, imgH, nX, nY + r, 12, dotProducts + 12 * r);
}

nmbResult nmbCrossProduct3x1f32C(const float* a, const float* b, float* c, uint32_t N)
{
    NMB_ASSERT("src/cpu/nimbroDotC", 725, NIMBRO_RESULT_BAD_ARGUMENT, a && b && c && N > 0)
    for (size_t i = 0; i < N; ++i)
        crossProduct(a + 3 * i, b + 3 * i, c + 3 * i);
    return NIMBRO_RESULT_OK;
}
