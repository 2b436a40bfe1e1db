#include "filters/functions.h"
#include "filters/recursive.h"

using namespace nmb::filters;

namespace {

struct RecursiveSteps {
    static void acrossFour(size_t n, const uint8_t* const* from, float* to, const Links& links, float*,
                           uint8_t*)
    {
        smoothAcross<4>(n, from, to, links);
    }

    static void follow(size_t n, float* to, const float* row, const float* links, const float* before)
    {
        for (size_t x = 0; x < n; ++x)
            to[x] = before[x] * links[x] + row[x] * (1 - links[x]);
    }

    static void mean(size_t n, uint8_t* to, const float* a, const float* b)
    {
        for (size_t x = 0; x < n; ++x)
            to[x] = uint8_t((a[x] + b[x]) * 0.5f + 0.5f);
    }
};

} // namespace

nmbResult nmbBilateralFilterRecursiveu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                         float sigmaColor, float sigmaSpace)
{
    return smoothRecursively<RecursiveSteps>(src, srcWidth, srcHeight, srcStride, dst, dstStride, sigmaColor,
                                             sigmaSpace);
}
