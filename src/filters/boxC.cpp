#include "filters/box.h"

#include "filters/functions.h"

#include <numeric>

using namespace nmb::filters;

namespace {

struct BoxSteps {
    static void move(size_t n, uint16_t* sums, const uint8_t* added, const uint8_t* removed)
    {
        for (size_t x = 0; x < n; ++x)
            sums[x] = uint16_t(sums[x] + added[x] - removed[x]);
    }

    template <uint32_t size>
    static void mean(size_t n, uint8_t* to, const uint16_t* sums)
    {
        for (size_t x = 0; x < n; ++x) {
            const uint32_t sum = std::accumulate(sums + x, sums + x + size, 0u);
            to[x] = uint8_t((sum * boxScale<size> + 32768) >> 16);
        }
    }

    static void across(size_t n, float* const* to, const float* const* from, size_t reach)
    {
        for (size_t i = 0; i < 4; ++i)
            across(n, to[i], from[i], reach);
    }
    static void across(size_t n, float* to, const float* from, size_t reach)
    {
        float sum = 0;
        for (size_t x = 0; x < n && x <= reach; ++x)
            sum += from[x];
        to[0] = sum;
        for (size_t x = 1; x < n; ++x) {
            if (x > reach && x + reach < n)
                sum += from[x + reach] - from[x - reach - 1];
            else if (x + reach < n)
                sum += from[x + reach];
            else if (x > reach)
                sum -= from[x - reach - 1];
            to[x] = sum;
        }
    }

    static void down(size_t n, float* to, float* sums, const float* added, const float* removed, float scale)
    {
        for (size_t x = 0; x < n; ++x) {
            sums[x] += added[x] - removed[x];
            to[x] = sums[x] * scale;
        }
    }
};

// For nmbBoxFilter11x11u8V2, which divides by the window's area exactly. BoxSteps multiplies by its rounded
// reciprocal, which can give another mean.
struct ExactBoxSteps : BoxSteps {
    template <uint32_t size>
    static void mean(size_t n, uint8_t* to, const uint16_t* sums)
    {
        for (size_t x = 0; x < n; ++x)
            to[x] = uint8_t((2 * std::accumulate(sums + x, sums + x + size, 0u) + size * size) /
                            (2 * size * size));
    }
};

// The most columns that are filtered at once: their sums lie on the stack.
constexpr size_t mostBoxColumns = 1024;

// Filters n columns from column "from" on. The sums over the window's height are kept from row to row: for
// the next row the pixels that enter the window are added, and those that leave it subtracted.
template <uint32_t size, class Steps>
void filterBoxColumns(Plane<const uint8_t> src, uint32_t width, uint32_t height, Plane<uint8_t> dst,
                      size_t from, size_t n)
{
    constexpr size_t reach = size / 2;
    static constexpr uint8_t outside[mostBoxColumns + 2 * reach] = {};
    const size_t first = from - std::min(from, reach),
                 columns = std::min(from + n + reach, size_t(width)) - first;
    uint16_t sums[mostBoxColumns + 2 * reach] = {};
    uint16_t* const inside = sums + (first + reach - from);
    const auto row = [&](size_t y) { return y < height ? src.row(y) + first : outside; };
    for (size_t y = 0; y < reach; ++y)
        Steps::move(columns, inside, row(y), outside);
    for (size_t y = 0; y < height; ++y) {
        // Above the image, y - reach - 1 wraps to a huge number, for which row() returns zeros.
        Steps::move(columns, inside, row(y + reach), row(y - reach - 1));
        Steps::template mean<size>(n, dst.row(y) + from, sums);
    }
}

template <uint32_t size, class Steps>
void filterBox(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, uint8_t* dst,
               uint32_t dstStride)
{
    // Divides the image into parts of equal width, rounded up to a multiple of 8 columns, which fill vectors.
    // The last part ends with the image, so it may overlap the one before it.
    const size_t parts = (width + mostBoxColumns - 1) / mostBoxColumns,
                 part = ((width + parts - 1) / parts + 7) / 8 * 8, n = std::min<size_t>(width, part);
    for (size_t done = 0; done < width; done += part)
        filterBoxColumns<size, Steps>({src, srcStride}, width, height, {dst, dstStride},
                                      std::min(done, width - n), n);
}

} // namespace

NMB_IMAGE_FILTER(nmbBoxFilter3x3u8C, (filterBox<3, BoxSteps>))
NMB_IMAGE_FILTER(nmbBoxFilter5x5u8C, (filterBox<5, BoxSteps>))
NMB_IMAGE_FILTER(nmbBoxFilter11x11u8C, (filterBox<11, BoxSteps>))

void nmbBoxFilterNxNf32C(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         uint32_t N, float* dst, uint32_t dstStride)
{
    filterBox<BoxSteps>(src, srcWidth, srcHeight, srcStride, N, dst, dstStride);
}

void nmbBoxFilter11x11u8V2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    if (srcWidth > 5 && srcHeight > 5)
        filterBox<11, ExactBoxSteps>(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}
