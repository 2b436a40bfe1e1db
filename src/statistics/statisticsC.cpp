#include "core/assertion.h"
#include "statistics/functions.h"
#include "statistics/statistics.h"

using namespace nmb::statistics;

namespace {

template <class T>
float average(Plane<const T> image, uint32_t width, uint32_t height)
{
    int64_t sum = 0;
    const auto add = [&](const T* row, uint32_t n) {
        for (uint32_t x = 0; x < n; ++x)
            sum += row[x];
    };
    eachRow(width, height, add, image);
    return static_cast<float>(sum) / static_cast<float>(uint64_t(width) * height);
}

} // namespace

void nmbAverageu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                   float* avgValue)
{
    *avgValue = average(Plane{src, srcStride}, srcWidth, srcHeight);
}

void nmbAverages32C(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    float* avgValue)
{
    *avgValue = average(Plane{src, srcStride}, srcWidth, srcHeight);
}

// clang-format would take the && in this macro for references and move its blanks, which changes the text
// that is logged.
// clang-format off
#define MIN_MAX_LOC(function, T, line)                                                                       \
    nmbResult function(NMB_MIN_MAX_LOC(T))                                                                   \
    {                                                                                                        \
        NMB_ASSERT("src/cpu/nimbroArithmC", line, NIMBRO_RESULT_BAD_ARGUMENT,                                \
                   src && srcWidth && srcHeight && minVal && maxVal && minLocX && minLocY && maxLocX &&      \
                       maxLocY && srcStride >= srcWidth)                                                     \
        Extremes<T> found(*src);                                                                             \
        found.scan({src, srcStride}, 0, srcWidth, srcHeight);                                                \
        found.store(minVal, maxVal, minLocX, minLocY, maxLocX, maxLocY);                                     \
        return NIMBRO_RESULT_OK;                                                                             \
    }
// clang-format on

MIN_MAX_LOC(nmbMinMaxLocu8C, uint8_t, 934)
MIN_MAX_LOC(nmbMinMaxLocu16C, uint16_t, 989)
MIN_MAX_LOC(nmbMinMaxLocs16C, int16_t, 1045)
MIN_MAX_LOC(nmbMinMaxLocu32C, uint32_t, 1103)
MIN_MAX_LOC(nmbMinMaxLocs32C, int32_t, 1160)
MIN_MAX_LOC(nmbMinMaxLocf32C, float, 876)
