#include "engine/cloning/cloningHandle.h"

#include "engine/base/log.h"
#include "engine/base/planes.h"
#include "engine/graph/strips.h"

#include <algorithm>
#include <cstring>

namespace TARU {
namespace {

void markGreen(const _Image& mask, ByteMap region)
{
    const size_t stride = rowStride(mask);
    for (int32_t y = 0; y < region.height; ++y) {
        const uint8_t* const from = mask.data + size_t(y) * stride;
        uint8_t* const row = region.row(y);
        for (int32_t x = 0; x < region.width; ++x)
            row[x] = isGreen(from + 4 * size_t(x)) ? CloningHandle::inside : CloningHandle::outside;
    }
}

// Marks the pixels that the outline encloses as inside. Of several enclosed areas only the first in row order
// is marked, so that a second outline within the first leaves a hole.
void fillOutline(ByteMap region)
{
    constexpr uint8_t reached = 3;
    fillOutside(region, reached);
    const size_t size = size_t(region.width) * region.height;
    if (const void* const enclosed = std::memchr(region.data, CloningHandle::outside, size)) {
        const size_t at = size_t(static_cast<const uint8_t*>(enclosed) - region.data);
        floodFill(region, {int32_t(at % region.width), int32_t(at / region.width)}, CloningHandle::inside);
    }
    std::replace(region.data, region.data + size, reached, uint8_t(CloningHandle::outside));
}

// Returns how far apart the points of the seam lie, in pixels along the border, for a border of this length.
// Each painted pixel sums over all points, so long borders are sampled more coarsely.
uint32_t samplingStep(size_t length)
{
    constexpr struct {
        uint32_t length, step;
    } steps[] = {{1000, 2},  {2000, 5},  {2500, 9},  {3000, 11}, {3200, 13},
                 {3500, 15}, {3800, 17}, {4000, 19}, {4300, 21}, {4500, 23}};
    for (const auto& [upTo, step] : steps)
        if (length <= upTo)
            return step;
    return 25;
}

} // namespace

Status taruImageCloningInit(const _Image& object, const _Image& mask, bool filledMask, CloningHandle& handle)
{
    const uint32_t width = object.dimension.width, height = object.dimension.height;
    handle = {};
    CloningHandle made{.object = object, .stride = rowStride(object)};
    made.region = allocateBlock<uint8_t>(nmb::Size(width) * height);
    if (!made.region) {
        logFailure("%s", "Could not allocate the internal mask.");
        return TARU_ERROR_MALLOC;
    }
    const ByteMap region{made.region.get(), int32_t(width), int32_t(height), int32_t(width)};
    markGreen(mask, region);

    const std::vector<Point> border = traceBorder(region);
    if (border.empty()) {
        logFailure("%s", "Failed to find contour.");
        return TARU_ERROR_INVALID_PARAM;
    }
    for (const Point point : border)
        region[point] = CloningHandle::border;
    if (!filledMask)
        fillOutline(region);

    const uint32_t step = samplingStep(border.size());
    made.seam.resize(border.size() / step);
    for (size_t i = 0; i < made.seam.size(); ++i)
        made.seam[i] = border[i * step];
    for (std::vector<int16_t>& channel : made.colour)
        channel.resize(made.seam.size());
    made.bands.assign(cloningBands, Membrane(made.seam));
    handle = std::move(made);
    return TARU_SUCCESS;
}

bool taruImageCloningSetTarget(const _Image& target, CloningHandle& handle)
{
    const _ImageDimension &given = target.dimension, &expected = handle.object.dimension;
    if (given.width != expected.width || given.height != expected.height ||
        rowStride(target) != handle.stride) {
        logFailure("%s", "image doesn't have the same size");
        return false;
    }
    for (size_t i = 0; i < handle.seam.size(); ++i) {
        const size_t at = size_t(handle.seam[i].y) * handle.stride + 4 * size_t(handle.seam[i].x);
        for (size_t c = 0; c < 3; ++c)
            handle.colour[c][i] = int16_t(target.data[at + c] - handle.object.data[at + c]);
    }
    for (Membrane& band : handle.bands)
        band.setColours(handle.colour);
    return true;
}

void taruImageCloningRun(const _Image& target, uint32_t band, CloningHandle& handle)
{
    if (handle.seam.size() < 2)
        return;
    const uint32_t width = target.dimension.width;
    const zun::graph::Share rows = zun::graph::evenShare(target.dimension.height, cloningBands, band);
    Membrane& membrane = handle.bands[band];
    for (uint32_t y = rows.first; y < rows.end; ++y) {
        const uint8_t* const region = &handle.region[size_t(y) * width];
        const uint8_t* const found =
            static_cast<const uint8_t*>(memchr(region, CloningHandle::inside, width));
        if (!found)
            continue;
        membrane.setRow(int32_t(y));
        const size_t row = size_t(y) * handle.stride;
        for (uint32_t x = uint32_t(found - region); x < width; ++x)
            if (region[x] == CloningHandle::inside)
                membrane.shift(int32_t(x), handle.object.data + row + 4 * x, target.data + row + 4 * x);
    }
}

} // namespace TARU
