/*
 * Portable variants that map pixels one by one: singly() wraps the formula for a pixel, and
 * apply() runs it over the image.
 */
#include "arithmetic/elementwise.h"

#include <algorithm>

using namespace nmb::arithmetic;

nmbResult nmbTableLookupu8C(NMB_SOURCE(uint8_t), const uint8_t* lut, NMB_RESULT(uint8_t))
{
    return apply(singly([=](uint8_t level) { return lut[level]; }), NMB_ONE_IMAGE);
}

nmbResult nmbConvertDepthu8s16C(NMB_SOURCE(uint8_t), uint32_t shift, NMB_RESULT(int16_t))
{
    // Only a shift of 8 can reach the limit: 255 << 7 is 32640, but 255 << 8 is 65280.
    return apply(singly([=](int level) { return std::min(level << shift, INT16_MAX); }), NMB_ONE_IMAGE);
}

nmbResult nmbConvertDepths16u8C(NMB_SOURCE(int16_t), uint32_t shift, nmbDepthPolicy policy,
                                NMB_RESULT(uint8_t))
{
    switch (policy) {
    case NIMBRO_DEPTH_WRAP:
        // Keeps the low 8 bits, so 256 becomes 0.
        return apply(singly([=](int level) { return level >> shift; }), NMB_ONE_IMAGE);
    case NIMBRO_DEPTH_SATURATE:
        return apply(singly([=](int level) { return std::clamp(level >> shift, 0, 255); }), NMB_ONE_IMAGE);
    }
    return NIMBRO_RESULT_BAD_ARGUMENT;
}
