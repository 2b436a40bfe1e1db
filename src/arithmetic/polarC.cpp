#include "arithmetic/polar.h"

#include "arithmetic/functions.h"
#include "core/rows.h"

using namespace nmb::arithmetic;

nmbResult nmbMagnitudes16C(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                           const int16_t* src2, uint32_t src2Stride, int16_t* dst, uint32_t dstStride)
{
    const auto magnitudes = [](const int16_t* x, const int16_t* y, int16_t* d, uint32_t n) {
        for (uint32_t i = 0; i < n; ++i)
            d[i] = magnitudeOf(x[i], y[i]);
    };
    eachRow(width, height, magnitudes, Plane{src1, src1Stride}, Plane{src2, src2Stride},
            Plane{dst, dstStride});
    return NIMBRO_RESULT_OK;
}

nmbResult nmbPhases16C(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                       const int16_t* src2, uint32_t src2Stride, uint8_t* dst, uint32_t dstStride)
{
    const auto phases = [](const int16_t* x, const int16_t* y, uint8_t* d, uint32_t n) {
        for (uint32_t i = 0; i < n; ++i)
            d[i] = phaseOf(x[i], y[i]);
    };
    eachRow(width, height, phases, Plane{src1, src1Stride}, Plane{src2, src2Stride}, Plane{dst, dstStride});
    return NIMBRO_RESULT_OK;
}
