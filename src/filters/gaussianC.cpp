#include "filters/gaussian.h"

#include "core/assertion.h"
#include "filters/functions.h"
#include "nimbro/unprefixed.h"

using namespace nmb::filters;

namespace {

// Sum is the type in which weighted pixels are added up. Sums of 8-bit and 16-bit pixels always fit it, sums
// of 32-bit pixels may wrap.
template <size_t Taps, class Sum, class T>
void smooth(const T* source, uint32_t width, uint32_t height, uint32_t srcStride, T* result,
            uint32_t dstStride, int32_t blurBorder)
{
    constexpr size_t reach = Taps / 2, part = 256;
    constexpr int shift = 2 * (Taps - 1); // the weights add up to 2^shift
    constexpr auto weights = binomial<Taps>();
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    for (size_t y = reach; y + reach < height; ++y)
        for (size_t from = 0; from + 2 * reach < width; from += part) {
            const size_t n = std::min(part, width - 2 * reach - from);
            Sum sums[part + 2 * reach];
            for (size_t x = 0; x < n + 2 * reach; ++x) {
                Sum sum = 0;
                for (size_t i = 0; i < Taps; ++i)
                    sum += Sum(weights[i]) * Sum(src.row(y + i - reach)[from + x]);
                sums[x] = sum;
            }
            T* const to = dst.row(y) + from + reach;
            for (size_t x = 0; x < n; ++x) {
                Sum sum = 0;
                for (size_t j = 0; j < Taps; ++j)
                    sum += Sum(weights[j]) * sums[x + j];
                to[x] = std::is_signed_v<T> ? T(int32_t(sum) >> shift) : T(sum >> shift);
            }
        }
    if (blurBorder == 1)
        smoothMargins<Taps>(width, height, src, dst);
}

} // namespace

#define ROW5(k) k, k * 4, k * 6, k * 4, k
const int32_t knl5x5[] = {ROW5(1), ROW5(4), ROW5(6), ROW5(4), ROW5(1)};

#define ROW11(k) k, k * 10, k * 45, k * 120, k * 210, k * 252, k * 210, k * 120, k * 45, k * 10, k
const int32_t knl11x11[] = {ROW11(1),   ROW11(10),  ROW11(45), ROW11(120), ROW11(210), ROW11(252),
                            ROW11(210), ROW11(120), ROW11(45), ROW11(10),  ROW11(1)};

void nmbFilterGaussian3x3u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    if (srcWidth < 2)
        return logAssertion("src/cpu/nimbroBlurC", 79, "w6<=w_2 && w6>=w_2-5");
    smooth<3, uint16_t>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder);
}

#define SMOOTH(name, T, Taps, Sum)                                                                           \
    void name(const T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T* dst,               \
              uint32_t dstStride, int32_t blurBorder)                                                        \
    {                                                                                                        \
        smooth<Taps, Sum>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder);                  \
    }

SMOOTH(nmbFilterGaussian5x5u8C, uint8_t, 5, uint16_t)
SMOOTH(nmbFilterGaussian5x5s16C, int16_t, 5, uint32_t)
SMOOTH(nmbFilterGaussian5x5s32C, int32_t, 5, uint32_t)
SMOOTH(nmbFilterGaussian11x11u8C, uint8_t, 11, uint32_t)
