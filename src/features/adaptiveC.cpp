#include "features/adaptive.h"

using namespace nmb::features;

namespace {

struct PortableKernels {
    static void filterColumns(const uint8_t* const (&rows)[5], uint32_t width, int32_t* smooth,
                              int32_t* slope)
    {
        for (uint32_t x = 0; x < width; ++x) {
            smooth[x] = slope[x] = 0;
            for (int i = 0; i < 5; ++i) {
                smooth[x] += smoothing[i] * rows[i][x];
                slope[x] += derivative[i] * rows[i][x];
            }
        }
    }

    static void filterRows(const int32_t* smooth, const int32_t* slope, uint32_t n, const Products& products)
    {
        const auto product = [](int32_t a, int32_t b) { return int16_t((a * b + 8192) >> 14); };
        for (uint32_t x = 0; x < n; ++x) {
            int32_t right = 4096, down = 4096;
            for (int i = 0; i < 5; ++i) {
                right += derivative[i] * smooth[ptrdiff_t(x) + i - 2];
                down += smoothing[i] * slope[ptrdiff_t(x) + i - 2];
            }
            right >>= 13;
            down >>= 13;
            products[0][x] = product(right, right);
            products[1][x] = product(down, down);
            products[2][x] = product(right, down);
        }
    }

    static void setScores(const Products& narrow, const Products& wide, uint32_t n, int32_t* scores)
    {
        for (uint32_t x = 0; x < n; ++x) {
            const int32_t xx = narrow[0][x], yy = narrow[1][x], xy = narrow[2][x],
                          trace = wide[0][x] + wide[1][x];
            scores[x] = (xx * yy - xy * xy - (xx + yy) * (xx + yy) / 25) / std::max(trace * trace / 40000, 1);
        }
    }

    template <class Found>
    static void eachPeak(const int32_t* scores, uint32_t width, int32_t threshold, InnerRange columns,
                         Found found)
    {
        for (uint32_t x = columns.begin; x < columns.end; ++x)
            if (isAdaptivePeak(scores + x, width, threshold))
                found(x);
    }
};

} // namespace

void nmbCornerHarrisAdaptiveu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint32_t, float* xy, uint32_t nCornersMax, uint32_t* nCorners,
                                int32_t threshold)
{
    *nCorners =
        findAdaptive<PortableKernels>(src, srcWidth, srcHeight, srcStride, xy, nCornersMax, threshold);
}
