#include "frame/implementations.h"
#include "frame/rows.h"
#include "lanex/blocks.h"
#include "lanex/neon.h"

using namespace nmb;

void nmbV6k(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
            uint8_t* dst, uint32_t dstStride)
{
    const auto difference = [](const uint8_t* a, const uint8_t* b, uint8_t* d, uint32_t n) {
        eachBlock<16>(
            n, [=](size_t i) { vst1q_u8(d + i, vabdq_u8(vld1q_u8(a + i), vld1q_u8(b + i))); },
            [=](size_t i) { d[i] = a[i] > b[i] ? a[i] - b[i] : b[i] - a[i]; });
    };
    eachRow(srcWidth, srcHeight, difference, Plane{src1, srcStride}, Plane{src2, srcStride},
            Plane{dst, dstStride});
}
