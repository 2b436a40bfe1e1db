#include "filters/morphology.h"

#include "filters/functions.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"
#include "lanes/neighbours.h"
#include "lanes/pointwise.h"

using namespace nmb::filters;

namespace {

struct LargestLanes : Largest {
    using Largest::operator();
    uint8x16_t operator()(uint8x16_t a, uint8x16_t b) const { return vmaxq_u8(a, b); }
};

struct SmallestLanes : Smallest {
    using Smallest::operator();
    uint8x16_t operator()(uint8x16_t a, uint8x16_t b) const { return vminq_u8(a, b); }
};

// Filters with windows of 3 x 3 pixels. Beyond the border the outermost pixels are repeated, which doesn't
// change the extreme of a window.
template <class Extreme>
void inSmallWindows(uint32_t width, uint32_t height, Plane<const uint8_t> src, Plane<uint8_t> dst)
{
    constexpr auto extreme = extremeOf<Extreme>;
    // Filters the rows from y to before "end" in a block of columns. across(row) returns the extremes of
    // three neighbours in a row, and store(row, pixels) writes the results.
    const auto down = [=](auto across, auto store, size_t y, size_t end) {
        const uint8_t* row = src.row(y);
        uint8_t* to = dst.row(y);
        uint8x16_t above = across(y ? src.row(y - 1) : row), here = across(row);
        const auto next = [&](bool isInside) { // below the image, the last row is repeated
            movePointer(row, isInside ? src.stride : 0);
            return across(row);
        };
        const auto write = [&](uint8x16_t pixels) {
            store(to, pixels);
            movePointer(to, dst.stride);
        };
        // Two rows at a time, as their windows share two rows.
#pragma clang loop unroll_count(2)
        for (; y + 1 < end; y += 2) {
            const uint8x16_t below = next(true), last = next(y + 2 < height), both = extreme(here, below);
            write(extreme(above, both));
            write(extreme(both, last));
            above = below;
            here = last;
        }
        if (y < end)
            write(extreme(above, here, next(y + 1 < height)));
    };
    if (width > 16) {
        inTiles(tileRows(src.stride, dst.stride), 0, height, [=](size_t y, size_t end) {
            inBlocksWithNeighbours<16, 1>(width, [=](auto block) {
                down(
                    [=](const uint8_t* row) {
                        return extreme(block.template neighbour<-1>(row), block.template neighbour<0>(row),
                                       block.template neighbour<1>(row));
                    },
                    [=](uint8_t* row, uint8x16_t pixels) { vst1q_u8(row + block.column, pixels); }, y, end);
            });
        });
        return;
    }
    if (width > 2)
        inColumnEnds<16>(width - 2, [=](auto columns) {
            down(
                [=](const uint8_t* row) {
                    return extreme(columns.load(row), columns.load(row + 1), columns.load(row + 2));
                },
                [=](uint8_t* row, uint8x16_t pixels) { columns.store(row + 1, pixels); }, 0, height);
        });
    // The image's first and last column are filtered together, side by side in one vector.
    const ColumnEnds<16, 1> outer{width};
    const size_t beside = width > 1;
    down(
        [=](const uint8_t* row) {
            return extreme(outer.load(row), ColumnEnds<16, 1>{width - 2 * beside}.load(row + beside));
        },
        [=](uint8_t* row, uint8x16_t pixels) { outer.store(row, pixels); }, 0, height);
}

template <class Extreme>
nmbResult inWindows(uint32_t width, uint32_t height, Plane<const uint8_t> src, uint32_t size,
                    Plane<uint8_t> dst)
{
    const auto extremes = inVectors<16>(extremeOf<Extreme>);
    return Windows<Extreme, decltype(extremes)>(extremes, width, height, src, size, dst, false).run();
}

} // namespace

void nmbFilterDilate3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    inSmallWindows<LargestLanes>(srcWidth, srcHeight, {src, srcStride}, {dst, dstStride});
}

void nmbFilterErode3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride)
{
    inSmallWindows<SmallestLanes>(srcWidth, srcHeight, {src, srcStride}, {dst, dstStride});
}

nmbResult nmbFilterDilateNxNu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint32_t knlSize, uint8_t* dst, uint32_t dstStride)
{
    return inWindows<LargestLanes>(srcWidth, srcHeight, {src, srcStride}, knlSize, {dst, dstStride});
}

nmbResult nmbFilterErodeNxNu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint32_t knlSize, uint8_t* dst, uint32_t dstStride)
{
    return inWindows<SmallestLanes>(srcWidth, srcHeight, {src, srcStride}, knlSize, {dst, dstStride});
}
