#include "core/assertion.h"
#include "resampling/bilinear.h"
#include "resampling/functions.h"

using namespace nmb::resampling;

namespace {

struct Q11Method {
    using Weight = uint16_t;
    using Line = uint32_t;
    using Table = uint8_t;

    Q11Method(const Q11Axis&, uint32_t, Table*) {}
    static uint32_t tables(uint32_t) { return 0; }

    static bool bilinearByTwo(const Scaling&) { return false; }

    template <class Position>
    static void setAxis(const Q11Axis& axis, Position&& position)
    {
        for (uint32_t i = 0; i < axis.size; ++i)
            setQ11(axis, i, position(i));
    }

    void along(const Q11Axis& columns, const uint8_t* row, uint32_t* line) const
    {
        for (size_t x = 0; x < columns.size; ++x) {
            const uint8_t* at = row + columns.at[x];
            line[x] = at[0] * columns.near[x] + at[columns.next] * columns.far[x];
        }
    }

    void between(const uint32_t* near, const uint32_t* far, uint32_t nearWeight, uint32_t farWeight,
                 uint8_t* to, size_t n) const
    {
        for (size_t x = 0; x < n; ++x)
            to[x] = static_cast<uint8_t>((near[x] * nearWeight + far[x] * farWeight + (1 << 21)) >> 22);
    }
};

} // namespace

void nmbScaleDownBLu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    if (!scaleBilinear<Q11Method>(
            {{src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, dstWidth, dstHeight}))
        logAssertion("src/cpu/nimbroScaleC", 1824, "buffer");
}
