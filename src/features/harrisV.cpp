#include "features/harris.h"
#include "features/marks.h"
#include "lanes/lanes.h"

using namespace nmb::features;

namespace {

int32x4_t scoresOf(HarrisScore, int16x4_t xx, int16x4_t yy, int16x4_t xy)
{
    const uint16x4_t trace = vreinterpret_u16_s16(vadd_s16(xx, yy));
    const uint32x4_t sixteenth = vshrq_n_u32(vmull_u16(trace, trace), 4);
    return vsubq_s32(vmlsl_s16(vmull_s16(xx, yy), xy, xy), vreinterpretq_s32_u32(sixteenth));
}

float32x4_t scoresOf(EigenvalueScore scoring, int16x4_t xx, int16x4_t yy, int16x4_t xy)
{
    const auto floats = [](int16x4_t from) { return vcvtq_f32_s32(vmovl_s16(from)); };
    const float32x4_t halfX = floats(xx) * 0.5f, halfY = floats(yy) * 0.5f, mixed = floats(xy);
    const float32x4_t mean = halfX + halfY, difference = halfX - halfY;
    const float32x4_t square = mixed * mixed + difference * difference, left = mean - scoring.threshold;
    const uint32x4_t high = vandq_u32(vcgtq_f32(left, vdupq_n_f32(0)),
                                      vcgtq_f32(left * left, square * EigenvalueScore::nearlyOne));
    float32x4_t scores = vdupq_n_f32(EigenvalueScore::none);
    if (isAny(high))
        for (int i = 0; i < 4; ++i)
            if (high[i])
                scores[i] = EigenvalueScore::smaller(mean[i], square[i]);
    return scores;
}

struct VectorKernels {
    template <class Rows>
    static void setProducts(const uint8_t* row, uint32_t width, uint32_t stride, const Rows& rows)
    {
        int16_t *const xx = rows.productRow(0), *const yy = rows.productRow(1),
                       *const xy = rows.productRow(2);
        coverBlocks<8>(1, width - 1, [=](size_t x) {
            const auto half = [](const uint8_t* higher, const uint8_t* lower) {
                return vreinterpret_s8_u8(vhsub_u8(vld1_u8(higher), vld1_u8(lower)));
            };
            const int8x8_t right = half(row + x + 1, row + x - 1),
                           down = half(row + x + stride, row + x - stride);
            vst1q_s16(xx + x, vmull_s8(right, right));
            vst1q_s16(yy + x, vmull_s8(down, down));
            vst1q_s16(xy + x, vmull_s8(right, down));
        });
    }

    static int32x4_t smoothRow(const int16_t* products)
    {
        const int32x4_t outer = vaddl_s16(vld1_s16(products - 2), vld1_s16(products + 2)),
                        inner = vaddl_s16(vld1_s16(products - 1), vld1_s16(products + 1));
        const int32x4_t centre = vmull_s16(vld1_s16(products), vdup_n_s16(6));
        return vaddq_s32(vaddq_s32(outer, centre), vshlq_n_s32(inner, 2));
    }

    static int16x4_t smoothColumns(int32x4_t sum, int32_t* sums)
    {
        for (int i = 0; i < 4; ++i, sums += 4) {
            const int32x4_t both = vaddq_s32(sum, vld1q_s32(sums));
            vst1q_s32(sums, sum);
            sum = both;
        }
        return vshrn_n_s32(sum, 8);
    }

    template <class Scoring, class Rows>
    static void setScores(const Scoring& scoring, uint32_t width, const Rows& rows,
                          typename Scoring::Type* scores)
    {
        const int16_t *xx = rows.productRow(0) + 3, *yy = rows.productRow(1) + 3,
                      *xy = rows.productRow(2) + 3;
        int32_t* sums = rows.sums;
        for (uint32_t x = 3; x < width - 3; x += 4, xx += 4, yy += 4, xy += 4, sums += 48) {
            const int32x4_t rowXX = smoothRow(xx), rowYY = smoothRow(yy), rowXY = smoothRow(xy);
            const int16x4_t smoothXX = smoothColumns(rowXX, sums), smoothYY = smoothColumns(rowYY, sums + 16),
                            smoothXY = smoothColumns(rowXY, sums + 32);
            store<4>(scores + x, scoresOf(scoring, smoothXX, smoothYY, smoothXY));
        }
    }

    // Calls found(x) for the scores that are higher than the threshold and than their four neighbours.
    template <class Score, class Found>
    static void eachCandidate(Score threshold, const Score* row, const Score* above, const Score* below,
                              InnerRange columns, Found found)
    {
        const Vector<Score, 4> thresholds = threshold - Vector<Score, 4>{};
        const auto isCandidate = [=](size_t x) {
            const auto score = load<4>(row + x);
            return vmovn_u32((uint32x4_t)((score > thresholds) & (score > load<4>(row + x - 1)) &
                                          (score > load<4>(row + x + 1)) & (score > load<4>(above + x)) &
                                          (score > load<4>(below + x))));
        };
        const auto mark = [=](uint32_t begin, uint32_t n, uint8_t* marks) {
            for (uint32_t i = 0; i < n; i += 8)
                vst1_u8(marks + i,
                        vmovn_u16(vcombine_u16(isCandidate(begin + i), isCandidate(begin + i + 4))));
        };
        eachMarked(columns.begin, columns.end, mark, found);
    }
};

} // namespace

void nmbCornerHarrisu8V(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint32_t border,
                        uint32_t* xy, uint32_t nCornersMax, uint32_t* numcorners, int32_t threshold)
{
    findHarris<VectorKernels>(188, src, width, height, stride, border, {xy, nCornersMax, numcorners},
                              threshold, {});
}

void nmbCornerHarrisInMasku8V(const uint8_t* srcImg, uint32_t width, uint32_t height, uint32_t stride,
                              uint32_t border, uint32_t* xy, uint32_t nCornersMax, uint32_t* numcorners,
                              int32_t threshold, const uint8_t* bitMask, uint32_t maskWidth,
                              uint32_t maskHeight)
{
    findHarris<VectorKernels>(922, srcImg, width, height, stride, border, {xy, nCornersMax, numcorners},
                              threshold, {bitMask, maskWidth, maskHeight, width, height});
}

uint32_t nmbLocalHarrisMaxu8V(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                              uint32_t posX, uint32_t posY, uint32_t* maxX, uint32_t* maxY,
                              uint32_t* maxScore)
{
    return findLocalMaximum<VectorKernels>(src, width, height, stride, posX, posY, maxX, maxY, maxScore);
}

nmbResult nmbGoodFeatureToTracku8V(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                   float minDistance, uint32_t border, float threshold, uint32_t* xy,
                                   uint32_t nCornersMax, uint32_t* numcorners)
{
    return findGoodFeatures<VectorKernels>(src, width, height, stride, minDistance, border, threshold,
                                           {xy, nCornersMax, numcorners});
}
