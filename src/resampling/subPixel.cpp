#include "core/convert.h"
#include "lanes/lanes.h"
#include "lanes/prefetch.h"
#include "nimbro/resampling.h"
#include "nimbro/unprefixed.h"
#include "resampling/functions.h"
#include "resampling/offers.h"

#include <algorithm>
#include <cstddef>

using namespace nmb;
using namespace nmb::resampling;

namespace {

// Where a window starts along one axis: a pixel, and the fraction of the way to the next one. Clamped to
// "window" pixels before the image and to its end: farther out, too, the window has nothing but the repeated
// border.
struct Position {
    int32_t pixel;
    float rest;

    Position(float at, int32_t size, int32_t window) : pixel(toInteger<int32_t>(at))
    {
        if (static_cast<float>(pixel) > at && pixel > INT32_MIN)
            --pixel;
        rest = at - static_cast<float>(pixel);
        if (!(rest >= 0 && rest <= 1))
            rest = 0; // infinity or NaN
        pixel = std::clamp(pixel, -window, size);
    }
};

// Interpolates at positions one pixel apart, which all have the same fractions. Between columns a and b the
// value is left * a + right * b, and between b and the next column, c, it is left * b + right * c. weighted()
// returns right * b, and ratio_ = left / right turns it into left * b. A "right" of 0 would make ratio_
// infinite, so it is at least 0.0001.
class Blend {
public:
    Blend(float right, float lower)
        : upper_(1 - lower), lower_(lower), left_(1 - std::max(right, 0.0001f)),
          upperRight_(std::max(right, 0.0001f) * upper_), lowerRight_(lower * std::max(right, 0.0001f)),
          ratio_(left_ / std::max(right, 0.0001f))
    {
    }

    // Interpolates between a pixel and the one below it.
    float rows(const uint8_t* top, const uint8_t* bottom) const
    {
        return upper_ * static_cast<float>(*top) + lower_ * static_cast<float>(*bottom);
    }

    // Writes n interpolated values, at least one, from n + 1 columns. Inlined because windows are small: a
    // call would cost as much as the work.
    [[gnu::always_inline]] void places(const uint8_t* top, const uint8_t* bottom, float* dst, int32_t n) const
    {
        dst[0] = left_ * rows(top, bottom) + weighted(top + 1, bottom + 1);
        inBlocks<8>(top + 1, bottom + 1, dst + 1, n - 1);
    }

    // Writes a window that lies in the image with the column and the row after it.
    void window(const uint8_t* src, ptrdiff_t stride, float* dst, int32_t width, int32_t height) const
    {
        if (width < 9) {
            for (int32_t y = 0; y < height; ++y, src += stride, dst += width)
                places(src, src + stride, dst, width);
            return;
        }
        eightColumns<true>(src + 1, stride, dst + 1, width, height);
        for (int32_t x = 9; x < width; x += 8) {
            const int32_t at = std::min(x, width - 8);
            eightColumns<false>(src + at, stride, dst + at, width, height);
        }
    }

private:
    // Writes eight columns of a window, and its first one before them. Goes down the rows, so that each pixel
    // is converted only once for the two rows of the window that it counts for.
    template <bool areFirst>
    void eightColumns(const uint8_t* src, ptrdiff_t stride, float* dst, int32_t width, int32_t height) const
    {
        // The pixels of nine columns: 0 to 3, 4 to 7, and 5 to 8
        struct Pixels {
            float32x4_t left, middle, right;

            explicit Pixels(const uint8_t* from)
            {
                const uint16x8_t first = vmovl_u8(load<8>(from)), next = vmovl_u8(load<8>(from + 1));
                left = vcvtq_f32_u32(vmovl_u16(vget_low_u16(first)));
                middle = vcvtq_f32_u32(vmovl_u16(vget_high_u16(first)));
                right = vcvtq_f32_u32(vmovl_u16(vget_high_u16(next)));
            }
        };
        Pixels top(src);
        float before = areFirst ? src[-1] : 0;
#pragma clang loop unroll_count(2)
        for (int32_t y = 0; y < height; ++y, dst += width) {
            src += stride;
            if constexpr (areFirst)
                prefetchAhead<32, 0>(src + 4 * stride);
            const float below = areFirst ? src[-1] : 0, edge = left_ * (upper_ * before + lower_ * below);
            before = below;
            const Pixels bottom(src);
            const float32x4_t left = upperRight_ * top.left + lowerRight_ * bottom.left;
            const float32x4_t middle = upperRight_ * top.middle + lowerRight_ * bottom.middle;
            const float32x4_t right = upperRight_ * top.right + lowerRight_ * bottom.right;
            vst1q_f32(dst, ratio_ * left + vextq_f32(left, middle, 1));
            vst1q_f32(dst + 4, ratio_ * middle + right);
            if constexpr (areFirst)
                dst[-1] = edge + left[0];
            top = bottom;
        }
    }

    float weighted(const uint8_t* top, const uint8_t* bottom) const
    {
        return upperRight_ * static_cast<float>(*top) + lowerRight_ * static_cast<float>(*bottom);
    }

    // Writes "size" values. With a constant size the compiler keeps the columns in registers.
    template <int size>
    [[gnu::always_inline]] void block(const uint8_t* top, const uint8_t* bottom, float* dst) const
    {
        float columns[size + 1];
        for (int i = 0; i <= size; ++i)
            columns[i] = weighted(top + i, bottom + i);
        for (int i = 0; i < size; ++i)
            dst[i] = ratio_ * columns[i] + columns[i + 1];
    }

    // Writes n values in blocks of "size", or of less if n is smaller. The last block may overlap the one
    // before it.
    template <int size>
    [[gnu::always_inline]] void inBlocks(const uint8_t* top, const uint8_t* bottom, float* dst,
                                         int32_t n) const
    {
        if (n >= size) {
            for (int32_t i = 0; i < n - size; i += size)
                block<size>(top + i, bottom + i, dst + i);
            block<size>(top + n - size, bottom + n - size, dst + n - size);
        } else if constexpr (size > 1) {
            inBlocks<size / 2>(top, bottom, dst, n);
        }
    }

    const float upper_, lower_, left_, upperRight_, lowerRight_, ratio_;
};

} // namespace

const uint8_t* adjustRect(const uint8_t* src, int32_t* xBegin, int32_t* yBegin, int32_t* xEnd, int32_t* yEnd,
                          int32_t srcWidth, int32_t srcHeight, int32_t srcStride, int32_t winWidth,
                          int32_t winHeight, int32_t ix, int32_t iy)
{
    // The window's columns before lastX have a right neighbour in the image, its rows before lastY a lower
    // one.
    const int64_t x = ix, y = iy;
    const int64_t lastX = x + winWidth < srcWidth ? winWidth : srcWidth - x - 1;
    const int64_t lastY = y + winHeight < srcHeight ? winHeight : srcHeight - y - 1;
    *xBegin = static_cast<int32_t>(std::clamp<int64_t>(-x, 0, winWidth));
    *yBegin = static_cast<int32_t>(std::max<int64_t>(-y, 0));
    *xEnd = static_cast<int32_t>(std::max<int64_t>(lastX, 0));
    *yEnd = static_cast<int32_t>(std::max<int64_t>(lastY, 0));
    const int64_t column = std::max<int64_t>(x, 0) + std::min<int64_t>(lastX, 0) - *xBegin;
    const int64_t row = std::max<int64_t>(y, 0) + std::min<int64_t>(lastY, 0);
    return src + static_cast<ptrdiff_t>(row * srcStride + column);
}

int32_t getRectSubPix(const uint8_t* src, int32_t srcWidth, int32_t srcHeight, int32_t srcStride, float* dst,
                      int32_t winWidth, int32_t winHeight, float centerX, float centerY)
{
    if (winWidth < 1 || winHeight < 1 || srcWidth < 1 || srcHeight < 1)
        return -1;
    const Position x(centerX - static_cast<float>(winWidth - 1) * 0.5f, srcWidth, winWidth);
    const Position y(centerY - static_cast<float>(winHeight - 1) * 0.5f, srcHeight, winHeight);
    const int32_t begin = std::max(-x.pixel, 0);
    const int32_t end = std::clamp(srcWidth - x.pixel - 1, 0, winWidth);

    const Blend blend(x.rest, y.rest);
    const ptrdiff_t stride = srcStride;
    if (!begin && end == winWidth && y.pixel >= 0 && y.pixel + winHeight < srcHeight) {
        blend.window(src + y.pixel * stride + x.pixel, stride, dst, winWidth, winHeight);
        return 0;
    }
    const int32_t afterLast = std::max(begin, end);
    for (int32_t i = 0; i < winHeight; ++i, dst += winWidth) {
        const auto row = [=](int32_t at) { return src + std::clamp(at, 0, srcHeight - 1) * stride; };
        const uint8_t *const top = row(y.pixel + i), *const bottom = row(y.pixel + i + 1);
        std::fill_n(dst, begin, blend.rows(top, bottom));
        if (begin < end)
            blend.places(top + x.pixel + begin, bottom + x.pixel + begin, dst + begin, end - begin);
        std::fill_n(dst + afterLast, winWidth - afterLast,
                    blend.rows(top + srcWidth - 1, bottom + srcWidth - 1));
    }
    return 0;
}
