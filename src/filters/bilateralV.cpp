#include "filters/bilateral.h"

#include "filters/functions.h"
#include "lanes/inverseV.h"
#include "lanes/lanes.h"
#include "lanes/numbers.h"

using namespace nmb::filters;

namespace {

// Two pixels have the same weight in each other's window. It is looked up once for each pair, in the row of
// the pair's first pixel: the upper one, or in the same row the left one.
template <int reach>
class RowFilter {
public:
    RowFilter(int n, const uint8_t* pixels, const float* values, const float* spatial, const float* colour)
        : n_(n), pixels_(pixels - reach * pitch), values_(values), spatial_(spatial), colour_(colour)
    {
        for (int i = 0; i < reach; ++i)
            weighPairs();
    }

    void next(uint8_t* to, EstimatedColumns estimated);

private:
    static constexpr int middle = Disc<reach>::count / 2, pitch = BilateralTile::pitch;

    // Weighs the pairs whose first pixel lies in the next row. A pixel's pair i is the one with pixel
    // middle + 1 + i of its window.
    void weighPairs()
    {
        row_ = row_ == reach ? 0 : row_ + 1;
        float(*const to)[pitch] = weights_[row_];
        const float *const colour = colour_, *const spatial = spatial_ + middle + 1;
        const uint8_t* first = pixels_ - reach;
        const int end = (n_ + 7) / 8 * 8 + 2 * reach;
        for (int x = 0; x < end; x += 4, first += 4) {
            const float* const around[] = {colour - first[0], colour - first[1], colour - first[2],
                                           colour - first[3]};
            const auto load = [=](int i) {
                uint32_t four;
                memcpy(&four, first + disc<reach>.at[middle + 1 + i], sizeof four);
                return four;
            };
            // An in-order processor would wait for each result. So pixels are loaded one pair ahead, and
            // weights stored one pair later.
            uint32_t second = load(0);
            float32x4_t last;
#pragma clang loop unroll(full)
            for (int i = 0; i < middle; ++i) {
                const float *a = around[0] + (second & 255), *b = around[1] + (second >> 8 & 255),
                            *c = around[2] + (second >> 16 & 255), *d = around[3] + (second >> 24);
                asm("" : "+r"(a), "+r"(b), "+r"(c), "+r"(d)); // all addresses before the first load
                const float32x4_t weights = {*a, *b, *c, *d};
                if (i + 1 < middle)
                    second = load(i + 1);
                if (i)
                    vst1q_f32(to[i - 1] + x, last);
                last = vmulq_n_f32(weights, spatial[i]);
            }
            vst1q_f32(to[middle - 1] + x, last);
        }
        pixels_ += pitch;
    }

    const int n_;
    const uint8_t* pixels_; // the next row for weighPairs()
    const float* values_;   // the next row for next()
    const float *const spatial_, *const colour_;
    // The weights of the pairs in the last rows, from column -reach on. row_ is the latest row.
    int row_ = 0;
    float weights_[reach + 1][middle][pitch];
};

template <int reach>
void RowFilter<reach>::next(uint8_t* to, EstimatedColumns estimated)
{
    weighPairs();
    const float* rows[reach + 1]; // rows[i] are the weights of the row i rows further up
    for (int i = 0; i <= reach; ++i)
        rows[i] = weights_[row_ >= i ? row_ - i : row_ - i + reach + 1][0] + reach;
    const float* values = values_;
    const float32x4_t own = vmulq_n_f32(vdupq_n_f32(colour_[0]), spatial_[middle]);
    const int n = n_;
    uint8_t line[BilateralTile::width];
    float allSums[BilateralTile::width], allWeights[BilateralTile::width];
    for (int x = 0; x < n; x += 8) {
        float32x4_t sums[2] = {vdupq_n_f32(0), vdupq_n_f32(0)}, weights[2] = {sums[0], sums[0]};
        // Compilers would else keep a pointer for each pixel of the window.
        for (const float*& row : rows)
            asm("" : "+r"(row));
#pragma clang loop unroll(full)
        for (int k = 0; k < Disc<reach>::count; ++k) {
            // Up to the middle, the window's pixel is the first one of the pair.
            const int at = disc<reach>.at[k], up = (reach - at) / pitch;
            const float* const from = k > middle ? rows[0] + (k - middle - 1) * pitch
                                                 : rows[up] + (middle - 1 - k) * pitch + at + up * pitch;
            for (int i = 0; i < 2; ++i) {
                const float32x4_t weight = k == middle ? own : vld1q_f32(from + 4 * i);
                weights[i] = vaddq_f32(weights[i], weight);
                sums[i] = vmlaq_f32(sums[i], vld1q_f32(values + at + 4 * i), weight);
            }
#ifdef __ARM_NEON
            // Keeps the order, in which no sum waits for the one before it, and all vectors fit the
            // registers.
            asm("" : "+w"(weights[0]), "+w"(weights[1]), "+w"(sums[0]), "+w"(sums[1]) : : "memory");
#endif
        }
        // Each sum is multiplied by an estimate of 1 / weights, which can make a pixel smaller by 1. Pixels
        // outside the columns "estimated" are divided again below, exactly.
        uint16x4_t means[2];
        for (int i = 0; i < 2; ++i) {
            vst1q_f32(allSums + x + 4 * i, sums[i]);
            vst1q_f32(allWeights + x + 4 * i, weights[i]);
            const float32x4_t inverse = estimatedInverse<1>(weights[i]);
            means[i] = truncated(vaddq_f32(vmulq_f32(sums[i], inverse), vdupq_n_f32(0.5f)));
        }
        vst1_u8(line + x, vmovn_u16(vcombine_u16(means[0], means[1])));
        for (const float*& row : rows)
            row += 8;
        values += 8;
    }
    const auto divide = [&](int begin, int end) {
        for (int x = begin; x < end; ++x)
            line[x] = uint8_t(allSums[x] / allWeights[x] + 0.5f);
    };
    divide(0, estimated.begin);
    divide(estimated.end, n);
    memcpy(to, line, size_t(n));
    values_ += pitch;
}

} // namespace

NMB_BILATERAL(nmbBilateralFilter5x5u8V, 2, spaceWeight55)
NMB_BILATERAL(nmbBilateralFilter7x7u8V, 3, spaceWeight77)
NMB_BILATERAL(nmbBilateralFilter9x9u8V, 4, spaceWeight99)
NMB_BILATERAL_OF_SIGMAS(nmbBilateralFilter5x5u8_v2V, 2, nmbBilateralFilter5x5u8, 1.0f)
NMB_BILATERAL_OF_SIGMAS(nmbBilateralFilter7x7u8_v2V, 3, nmbBilateralFilter7x7u8, 1.5f)
NMB_BILATERAL_OF_SIGMAS(nmbBilateralFilter9x9u8_v2V, 4, nmbBilateralFilter9x9u8, 2.0f)
