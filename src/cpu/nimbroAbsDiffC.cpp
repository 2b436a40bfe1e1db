#include "frame/implementations.h"
#include "frame/rows.h"

using namespace nmb;

void nmbAbsDiffu8C(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                   uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    const auto difference = [](const uint8_t* a, const uint8_t* b, uint8_t* d, uint32_t n) {
        for (uint32_t i = 0; i < n; ++i)
            d[i] = a[i] > b[i] ? a[i] - b[i] : b[i] - a[i];
    };
    eachRow(srcWidth, srcHeight, difference, Plane{src1, srcStride}, Plane{src2, srcStride},
            Plane{dst, dstStride});
}
