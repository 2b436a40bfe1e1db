#include "resampling/functions.h"
#include "resampling/scale.h"

using namespace nmb::resampling;

namespace {

struct FloatLines {
    using Weight = float;
    using Line = float;
    using Table = uint8_t;

    FloatLines(const Axis<float>&, uint32_t, Table*) {}
    static uint32_t tables(uint32_t) { return 0; }

    void along(const Axis<float>& columns, const uint8_t* row, float* line) const
    {
        for (size_t x = 0; x < columns.size; ++x) {
            const uint8_t* at = row + columns.at[x];
            line[x] = columns.near[x] * at[0] + columns.far[x] * at[columns.next];
        }
    }

    void between(const float* near, const float* far, float nearWeight, float farWeight, uint8_t* to,
                 size_t n) const
    {
        for (size_t x = 0; x < n; ++x)
            to[x] = toInteger<uint8_t>(nearWeight * near[x] + farWeight * far[x] + 0.5f);
    }
};

struct PortableLoops {
    using Lines = FloatLines;
    static constexpr auto setCentres = nmb::resampling::setCentres;
    static constexpr auto nearest = scaleNearest;
    static constexpr auto whole = scaleWhole;
    static constexpr auto averageAreas = nmb::resampling::averageAreas<SpanColumns>;
    static bool bilinearByTwo(const Scaling&) { return false; }
};

} // namespace

nmbResult nmbScaleu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                      nmbInterpolationType interpolation)
{
    return scale<PortableLoops>(
        {{src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, dstWidth, dstHeight}, interpolation);
}
