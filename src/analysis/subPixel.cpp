/*
 * Places windows over an image that they may overhang. getRectSubPix() samples a window around a
 * fractional centre, blending up to four neighbours per value and repeating the border outside;
 * Position splits its corner into a pixel and a rest. adjustRect() stands apart from it: for a
 * window at whole coordinates it works out which part has neighbours inside the image and where
 * reading starts.
 */
#include "core/convert.h"
#include "core/neighbours.h"
#include "nimbro/analysis.h"

#include <algorithm>
#include <cstddef>

using namespace nmb;

namespace {

// A position as the pixel before it and the way from there, and as far out as a window needs to see nothing
// but the border.
struct Position {
    int32_t pixel;
    float rest;

    Position(float at, int32_t size, int32_t window) : pixel(toInteger<int32_t>(at))
    {
        // Makes a floor of the conversion even if that rounds up: -1.25 taken as -1 becomes -2,
        // with a rest of 0.75.
        if (static_cast<float>(pixel) > at && pixel > INT32_MIN)
            --pixel;
        rest = at - static_cast<float>(pixel);
        if (!(rest >= 0 && rest <= 1))
            rest = 0; // infinite or not a number
        // A window of 5 at -5 covers columns -5 to -1, all outside, so positions farther out give
        // the same result.
        pixel = std::clamp(pixel, -window, size);
    }
};

} // namespace

const uint8_t* adjustRect(const uint8_t* src, int32_t* xBegin, int32_t* yBegin, int32_t* xEnd, int32_t* yEnd,
                          int32_t srcWidth, int32_t srcHeight, int32_t srcStride, int32_t winWidth,
                          int32_t winHeight, int32_t ix, int32_t iy)
{
    // The last place where a pixel has a right or a lower neighbour.
    const int64_t x = ix, y = iy;
    // In an image 10 wide, a window of 5 at 7 gets 2: columns 7 and 8 have a right neighbour, 9
    // has none.
    const int64_t lastX = x + winWidth < srcWidth ? winWidth : srcWidth - x - 1;
    const int64_t lastY = y + winHeight < srcHeight ? winHeight : srcHeight - y - 1;
    *xBegin = static_cast<int32_t>(std::clamp<int64_t>(-x, 0, winWidth));
    *yBegin = static_cast<int32_t>(std::max<int64_t>(-y, 0));
    *xEnd = static_cast<int32_t>(std::max<int64_t>(lastX, 0));
    *yEnd = static_cast<int32_t>(std::max<int64_t>(lastY, 0));
    // Taking off *xBegin allows indexing by window column: at x = -2 the pointer lies 2 before the
    // row, and entry 2 is column 0. At x = 12 in a width of 10, lastX is -3 and brings it back to
    // column 9.
    const int64_t column = std::max<int64_t>(x, 0) + std::min<int64_t>(lastX, 0) - *xBegin;
    const int64_t row = std::max<int64_t>(y, 0) + std::min<int64_t>(lastY, 0);
    return src + static_cast<ptrdiff_t>(row * srcStride + column);
}

int32_t getRectSubPix(const uint8_t* src, int32_t srcWidth, int32_t srcHeight, int32_t srcStride, float* dst,
                      int32_t winWidth, int32_t winHeight, float centerX, float centerY)
{
    if (winWidth < 1 || winHeight < 1 || srcWidth < 1 || srcHeight < 1)
        return -1;
    // Goes from the centre to the first column: a window 5 wide around 10 starts at 8, one 4 wide
    // at 8.5.
    const Position x(centerX - static_cast<float>(winWidth - 1) * 0.5f, srcWidth, winWidth);
    const Position y(centerY - static_cast<float>(winHeight - 1) * 0.5f, srcHeight, winHeight);
    const int32_t begin = std::max(-x.pixel, 0);
    const int32_t end = std::clamp(srcWidth - x.pixel - 1, 0, winWidth);

    // Each column is weighted for its right neighbour; what its left one needs differs by a factor, which a
    // weight of 0 wouldn't have.
    const float right = std::max(x.rest, 0.0001f), left = 1 - right, ratio = left / right;
    const float lower = y.rest, upper = 1 - lower;
    const float upperRight = right * upper, lowerRight = lower * right;
    for (int32_t i = 0; i < winHeight; ++i, dst += winWidth) {
        const auto row = [=](int32_t at) {
            return src + ptrdiff_t(std::clamp(at, 0, srcHeight - 1)) * srcStride;
        };
        const uint8_t *const top = row(y.pixel + i), *const bottom = row(y.pixel + i + 1);
        const auto between = [=](int32_t column) {
            return upper * static_cast<float>(top[column]) + lower * static_cast<float>(bottom[column]);
        };
        const auto weighted = [=](int32_t column) {
            return upperRight * static_cast<float>(top[column]) +
                   lowerRight * static_cast<float>(bottom[column]);
        };
        if (begin > 0)
            std::fill_n(dst, begin, between(0));
        if (begin < end) {
            float next = weighted(x.pixel + begin + 1);
            dst[begin] = left * between(x.pixel + begin) + next;
            for (int32_t j = begin + 1; j < end; ++j) {
                const float before = next;
                next = weighted(x.pixel + j + 1);
                // before is column j's vertical blend times right. With right = 0.25 the ratio is
                // 3, so a blend of 8 arrives as 2 and counts as 6 = 0.75 * 8.
                dst[j] = ratio * before + next;
            }
        }
        // The image's last column belongs to this part too, since it has no right neighbour to
        // read.
        if (end < winWidth)
            std::fill_n(dst + std::max(begin, end), winWidth - std::max(begin, end), between(srcWidth - 1));
    }
    return 0;
}
