#include "arithmetic/functions.h"
#include "core/pointwise.h"

#include <algorithm>

using namespace nmb::arithmetic;

nmbResult nmbTableLookupu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            const uint8_t* lut, uint8_t* dst, uint32_t dstStride)
{
    eachPlace(singly([=](uint8_t level) { return lut[level]; }), srcWidth, srcHeight, Plane(dst, dstStride),
              Plane(src, srcStride));
    return NIMBRO_RESULT_OK;
}

nmbResult nmbConvertDepthu8s16C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint32_t shift, int16_t* dst, uint32_t dstStride)
{
    eachPlace(
        singly([=](uint8_t level) { return static_cast<int16_t>(std::min(level << shift, INT16_MAX)); }),
        srcWidth, srcHeight, Plane(dst, dstStride), Plane(src, srcStride));
    return NIMBRO_RESULT_OK;
}

nmbResult nmbConvertDepths16u8C(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint32_t shift, nmbDepthPolicy policy, uint8_t* dst, uint32_t dstStride)
{
    const auto convert = [=](auto row) {
        eachPlace(row, srcWidth, srcHeight, Plane(dst, dstStride), Plane(src, srcStride));
        return NIMBRO_RESULT_OK;
    };
    switch (policy) {
    case NIMBRO_DEPTH_WRAP:
        return convert(singly([=](int16_t level) { return static_cast<uint8_t>(level >> shift); }));
    case NIMBRO_DEPTH_SATURATE:
        return convert(
            singly([=](int16_t level) { return static_cast<uint8_t>(std::clamp(level >> shift, 0, 255)); }));
    }
    return NIMBRO_RESULT_BAD_ARGUMENT;
}
