#include "edges/canny.h"

#include "core/convert.h"
#include "edges/canny3x3.h"
#include "edges/functions.h"

using namespace nmb::edges;

// ---- Edges from differences of neighbours in the smoothed image

namespace {

struct SmoothedSteps {
    static constexpr auto* threshold = nmbFilterThresholdu8C;

    static uint32_t strengths(size_t n, const uint8_t* smoothed, size_t width, uint16_t* strengths)
    {
        const uint8_t *const beside = smoothed - 1, *const above = smoothed - width;
        uint32_t strongest = 0;
        for (size_t x = 0; x < n; ++x) {
            const int dx = smoothed[x] - beside[x], dy = smoothed[x] - above[x], strength = dx * dx + dy * dy;
            strengths[x] = uint16_t(strength);
            strongest = std::max(strongest, uint32_t(strength));
        }
        return strongest;
    }

    static void gradients(size_t n, const uint8_t* smoothed, size_t width, int16_t* gx, int16_t* gy)
    {
        const uint8_t *const beside = smoothed - 1, *const above = smoothed - width;
        for (size_t x = 0; x < n; ++x) {
            gx[x] = int16_t(smoothed[x] - beside[x]);
            gy[x] = int16_t(smoothed[x] - above[x]);
        }
    }

    static int directionOf(int dx, int dy)
    {
        const int lengthX = std::abs(dx), lengthY = std::abs(dy);
        return lengthX > 2 * lengthY ? across : lengthY > 2 * lengthX ? down : (dx ^ dy) < 0 ? rising : 0;
    }

    static void suppress(size_t n, const uint8_t* smoothed, size_t width, CannyStrengths<uint16_t> strengths,
                         uint8_t* codes, uint32_t low, uint32_t high)
    {
        const auto [above, here, below] = strengths;
        for (size_t x = 0; x < n; ++x) {
            codes[x] = 0;
            const uint16_t strength = here[x];
            if (strength < low)
                continue;
            const uint8_t* const pixel = smoothed + x;
            const int code = directionOf(*pixel - pixel[-1], *pixel - *(pixel - width));
            const ptrdiff_t right = code == down ? 0 : code == rising ? -1 : 1;
            const uint16_t* const after = code == across ? here : below;
            const uint16_t* const before = code == across ? here : above;
            if (strength >= after[ptrdiff_t(x) + right] && strength > before[ptrdiff_t(x) - right])
                codes[x] = uint8_t(strength >= high ? code | weak | strong : code | weak);
        }
    }
};

// Returns the strength (squared length) of a gradient that is fraction / 256 as long as the longest one.
// Floats can round it up to the next integer.
uint32_t fractionOf(uint32_t strongest, uint32_t fraction)
{
    return toInteger<uint32_t>(float(fraction * fraction) * 0x1p-8f * (float(strongest) * 0x1p-8f));
}

} // namespace

void nmbFilterCanny3x3u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride, int32_t low, int32_t high)
{
    constexpr int lines[] = {998, 1004, 1009};
    detectOnSmoothed<SmoothedSteps>(lines, fractionOf, src, srcWidth, srcHeight, srcStride, dst, dstStride,
                                    nullptr, nullptr, 0, low, high);
}

void nmbFilterCanny3x3u8_v3C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride,
                             int32_t low, int32_t high)
{
    constexpr int lines[] = {1186, 1192, 1197};
    detectOnSmoothed<SmoothedSteps>(lines, fractionOf, src, srcWidth, srcHeight, srcStride, dst, dstStride,
                                    gx, gy, gradStride, low, high);
}

// ---- Edges from Sobel derivatives

namespace {

struct DerivativeSteps {
    static constexpr auto* threshold = nmbFilterThresholdu8C;

    // Derives the whole image in the first call, whose "top" is 0. Later calls have nothing left to do.
    static nmbResult derive(const DerivedImage& image, int32_t kernelSize, size_t top, size_t)
    {
        constexpr auto three = nmbFilterSobel3x3u8s16C, five = nmbFilterSobel5x5u8s16C,
                       seven = nmbFilterSobel7x7u8s16C;
        const auto filter = kernelSize == 3 ? three : kernelSize == 5 ? five : seven;
        return top ? NIMBRO_RESULT_OK
                   : filter(image.src.data, image.width, image.height, image.src.stride, image.dx.data,
                            image.dy.data, image.dx.stride, NIMBRO_BORDER_CLAMP, 0);
    }

    template <class Strength>
    static void strengths(size_t n, Strength* to, const int16_t* gx, const int16_t* gy, bool squared)
    {
        if (squared)
            for (size_t x = 0; x < n; ++x)
                to[x] = Strength(uint32_t(gx[x] * gx[x]) + uint32_t(gy[x] * gy[x]));
        else
            for (size_t x = 0; x < n; ++x)
                to[x] = Strength(std::abs(gx[x]) + std::abs(gy[x]));
    }

    template <class Strength>
    static void mark(size_t n, uint8_t* marks, CannyStrengths<Strength> strengths, const int16_t* gx,
                     const int16_t* gy, CannyThresholds thresholds)
    {
        for (size_t x = 0; x < n; ++x)
            marks[x] = strengths.markOf(ptrdiff_t(x), gx[x], gy[x], thresholds);
    }
};

} // namespace

nmbResult nmbFilterCannyu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            int32_t kernelSize, int32_t low, int32_t high, uint32_t normType, uint8_t* dst,
                            uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride)
{
    return detectOnDerivatives<DerivativeSteps>(src, srcWidth, srcHeight, srcStride, kernelSize, low, high,
                                                normType, dst, dstStride, gx, gy, gradStride);
}
