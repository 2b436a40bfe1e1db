#include "core/convert.h"
#include "features/harris.h"
#include "features/marks.h"
#include "lanes/lanes.h"

#include <array>

using namespace nmb::features;

namespace {

constexpr uint32_t rowsAtOnce = 4;
// Values for four columns of four rows.
using FourRows = std::array<int16x4_t, rowsAtOnce>;

// Writes the scores of a formula in the columns x to x + 3 of four rows.
template <class Scoring>
struct ScoreWriter;

// The smallest whole number whose square is above the threshold.
uint16x8_t rootAbove(double threshold)
{
    return vdupq_n_u16(threshold >= 0 ? uint16_t(std::sqrt(std::min(threshold, 1e9))) + 1 : 0);
}

template <>
struct ScoreWriter<HarrisScore> {
    explicit ScoreWriter(HarrisScore scoring) : low(scoring.threshold), limit_(rootAbove(scoring.threshold))
    {
    }

    const int32_t low; // a score that isn't above the threshold

    // Whether scores may be above the threshold where these are the largest gradients: none is above xx * yy.
    uint16x8_t mayBeHigh(uint8x8_t right, uint8x8_t down) const
    {
        return vcgeq_u16(vmull_u8(right, down), limit_);
    }

    void write(const FourRows& xx, const FourRows& yy, const FourRows& xy, int32_t* const* to, size_t x) const
    {
        for (uint32_t i = 0; i < rowsAtOnce; ++i) {
            const uint16x4_t trace = vreinterpret_u16_s16(vadd_s16(xx[i], yy[i]));
            const uint32x4_t sixteenth = vshrq_n_u32(vmull_u16(trace, trace), 4);
            const int32x4_t determinant = vmlsl_s16(vmull_s16(xx[i], yy[i]), xy[i], xy[i]);
            vst1q_s32(to[i] + x, vsubq_s32(determinant, vreinterpretq_s32_u32(sixteenth)));
        }
    }

private:
    uint16x8_t limit_;
};

// Calculates only the scores that may be above the threshold.
//
// Integer arithmetic shows whether one may be. Let "limit" be the threshold, rounded down, minus 1. If the
// score of the matrix (xx xy, xy yy) is above the threshold, both eigenvalues of the matrix (xx - limit xy,
// xy yy - limit) are above 1. So the numbers on its diagonal are positive, and its determinant is at least 2.
// Scores that were rounded up are no exception: where the determinant is 1, the smaller eigenvalue is exactly
// 1, or below 0.4.
template <>
struct ScoreWriter<EigenvalueScore> {
    // All scores are between -2 and 2^14, so thresholds beyond can be clamped to fit 16 bits.
    explicit ScoreWriter(EigenvalueScore scoring)
        : smallestGradient_(rootAbove(double(scoring.threshold))),
          limit_(vdupq_n_s16(
              int16_t(nmb::toInteger<int32_t>(std::floor(std::clamp(scoring.threshold, -3.f, 16385.f))) - 1)))
    {
    }

    static constexpr float low = EigenvalueScore::none;

    // As above. No score is above xx or yy.
    uint16x8_t mayBeHigh(uint8x8_t right, uint8x8_t down) const
    {
        return vcgeq_u16(vmovl_u8(vmin_u8(right, down)), smallestGradient_);
    }

    void write(const FourRows& xx, const FourRows& yy, const FourRows& xy, float* const* to, size_t x) const
    {
        // For each row, a byte for each column: negative where the score may be above the threshold.
        uint32_t signs[rowsAtOnce];
#pragma clang loop unroll(full)
        for (uint32_t i = 0; i < rowsAtOnce; i += 2) {
            const auto aboveLimit = [&](const FourRows& from) {
                return vmaxq_s16(vsubq_s16(vcombine_s16(from[i], from[i + 1]), limit_), vdupq_n_s16(0));
            };
            const int16x8_t a = aboveLimit(xx), b = aboveLimit(yy);
            const auto oneMinusDeterminant = [](int16x4_t a, int16x4_t b, int16x4_t mixed) {
                return vmlsl_s16(vmlal_s16(vdupq_n_s32(1), mixed, mixed), a, b);
            };
            const int32x4_t first = oneMinusDeterminant(vget_low_s16(a), vget_low_s16(b), xy[i]),
                            second = oneMinusDeterminant(vget_high_s16(a), vget_high_s16(b), xy[i + 1]);
            const uint32x2_t two = vreinterpret_u32_s8(
                vshrn_n_s16(vcombine_s16(vshrn_n_s32(first, 16), vshrn_n_s32(second, 16)), 8));
            signs[i] = vget_lane_u32(two, 0);
            signs[i + 1] = vget_lane_u32(two, 1);
        }
        for (uint32_t i = 0; i < rowsAtOnce; ++i)
            vst1q_f32(to[i] + x, vdupq_n_f32(EigenvalueScore::none));
        for (uint32_t i = 0; i < rowsAtOnce; ++i) {
            uint32_t bits = signs[i] & 0x80808080;
            if (!bits)
                continue;
            const float32x4_t difference = vcvtq_n_f32_s32(vsubl_s16(xx[i], yy[i]), 1),
                              mixed = vcvtq_f32_s32(vmovl_s16(xy[i]));
            float means[4], squares[4];
            vst1q_f32(means, vcvtq_n_f32_s32(vaddl_s16(xx[i], yy[i]), 1));
            vst1q_f32(squares, mixed * mixed + difference * difference);
            for (; bits; bits &= bits - 1) {
                const uint32_t lane = uint32_t(__builtin_ctz(bits)) / 8;
                to[i][x + lane] = EigenvalueScore::smaller(means[lane], squares[lane]);
            }
        }
    }

private:
    uint16x8_t smallestGradient_;
    int16x8_t limit_;
};

int32x4_t larger(int32x4_t a, int32x4_t b)
{
    return vmaxq_s32(a, b);
}

float32x4_t larger(float32x4_t a, float32x4_t b)
{
    return vmaxq_f32(a, b);
}

struct VectorKernels {
    static constexpr uint32_t rowsAtOnce = ::rowsAtOnce;

    // Smooths one of the products of gradients, with the weights 1 4 6 4 1 in both directions, in four
    // columns of four rows. "products" has eight columns, of which the first is two columns before the first
    // result. "sums" keeps the vertical smoothing's last sums for the next rows.
    static FourRows smooth(int16x8_t (&products)[rowsAtOnce], int32_t* sums)
    {
        nmb::computeFirst(products);
        int32x4_t rows[rowsAtOnce];
        const auto eachRow = [&](auto work) {
#pragma clang loop unroll(full)
            for (uint32_t y = 0; y < rowsAtOnce; ++y)
                rows[y] = work(rows[y], vget_low_s16(products[y]), vget_high_s16(products[y]));
            nmb::computeFirst(rows);
        };
        eachRow([](int32x4_t, int16x4_t low, int16x4_t high) { return vaddl_s16(low, high); });
        eachRow([](int32x4_t sum, int16x4_t low, int16x4_t high) {
            return vmlal_n_s16(sum, vext_s16(low, high, 2), 6);
        });
        eachRow([](int32x4_t sum, int16x4_t low, int16x4_t high) {
            return vmlal_n_s16(sum, vext_s16(low, high, 1), 4);
        });
        eachRow([](int32x4_t sum, int16x4_t low, int16x4_t high) {
            return vmlal_n_s16(sum, vext_s16(low, high, 3), 4);
        });
        for (int i = 0; i < 4; ++i, sums += 4) {
            const int32x4_t last = vld1q_s32(sums);
            vst1q_s32(sums, rows[3]);
            for (uint32_t y = rowsAtOnce; --y > 0;)
                rows[y] = vaddq_s32(rows[y], rows[y - 1]);
            rows[0] = vaddq_s32(rows[0], last);
            nmb::computeFirst(rows);
        }
        return {vshrn_n_s32(rows[0], 8), vshrn_n_s32(rows[1], 8), vshrn_n_s32(rows[2], 8),
                vshrn_n_s32(rows[3], 8)};
    }

    // Adds four rows to the sums of the blocks from "begin" to "end" - 1, and writes the scores that result.
    // A block has four columns. The first one begins in column 3, the last one, which may overlap the one
    // before it, in lastColumn.
    template <class Writer, class Score>
    [[gnu::noinline]] static void addBlocks(const Writer& writer, const uint8_t* const* lines, uint32_t begin,
                                            uint32_t end, uint32_t lastColumn, int32_t* sums,
                                            Score* const* scores)
    {
        sums += size_t(48) * begin;
        for (uint32_t i = begin; i < end; ++i) {
            const uint32_t x = std::min(3 + 4 * i, lastColumn);
            const auto half = [](const uint8_t* higher, const uint8_t* lower) {
                return vreinterpret_s8_u8(vhsub_u8(vld1_u8(higher), vld1_u8(lower)));
            };
            int8x8_t right[rowsAtOnce], down[rowsAtOnce];
            for (uint32_t i = 0; i < rowsAtOnce; ++i) {
                right[i] = half(lines[i + 1] + x - 1, lines[i + 1] + x - 3);
                down[i] = half(lines[i + 2] + x - 2, lines[i] + x - 2);
            }
            const auto smoothed = [&](const auto& a, const auto& b) {
                int16x8_t products[rowsAtOnce];
                for (uint32_t i = 0; i < rowsAtOnce; ++i)
                    products[i] = vmull_s8(a[i], b[i]);
                const FourRows result = smooth(products, sums);
                sums += 16;
                return result;
            };
            const FourRows xx = smoothed(right, right), yy = smoothed(down, down), xy = smoothed(right, down);
            writer.write(xx, yy, xy, scores, x);
        }
    }

    // Most scores of a photograph are far below the threshold, because gradients are small. For each block of
    // addBlocks() this sets the lower byte of a state if it may have a score above the threshold; the upper
    // one gets what the lower one was four rows ago. "memory" begins with bytes of 255. The last columns,
    // which the first loop doesn't reach, keep them: their blocks count as high.
    template <class Writer>
    static const uint16_t* findHigh(const Writer& writer, const uint8_t* const* lines, uint32_t width,
                                    uint8_t* memory, size_t size)
    {
        // The largest gradients of every four columns, the first of which is column 1: in the last four rows
        // four to the right, then four down; in eight rows those to the right, and those down, halved. The
        // scores of block i depend on those of i and i + 1.
        uint8_t *const last = memory, *const right = last + size, *const down = right + size;
        uint16_t* const states = reinterpret_cast<uint16_t*>(down + size);
        for (size_t x = 1, i = 0; x + 16 < width; x += 16, i += 4) {
            const auto difference = [](const uint8_t* a, const uint8_t* b) {
                return vabdq_u8(vld1q_u8(a), vld1q_u8(b));
            };
            uint8x16_t horizontal = {}, vertical = {};
            for (uint32_t k = 0; k < rowsAtOnce; ++k) {
                if (x % 32 == 1)
                    prefetchAhead<32, 96>(lines[k + 2] + x);
                horizontal = vmaxq_u8(horizontal, difference(lines[k + 1] + x - 1, lines[k + 1] + x + 1));
                vertical = vmaxq_u8(vertical, difference(lines[k] + x, lines[k + 2] + x));
            }
            const auto pairs = [](uint8x16_t v) { return vpmax_u8(vget_low_u8(v), vget_high_u8(v)); };
            const uint8x8_t largest = vpmax_u8(pairs(horizontal), pairs(vertical)),
                            both = vrshr_n_u8(vmax_u8(largest, vld1_u8(last + 2 * i)), 1);
            vst1_u8(last + 2 * i, largest);
            vst1_lane_u32(reinterpret_cast<uint32_t*>(right + i), vreinterpret_u32_u8(both), 0);
            vst1_lane_u32(reinterpret_cast<uint32_t*>(down + i), vreinterpret_u32_u8(both), 1);
        }
        for (size_t i = 0; 4 * i < width; i += 8) {
            const auto around = [=](const uint8_t* from) {
                return vmax_u8(vld1_u8(from + i), vld1_u8(from + i + 1));
            };
            const uint16x8_t mayBeHigh = writer.mayBeHigh(around(right), around(down));
            vst1q_u16(states + i, vsliq_n_u16(mayBeHigh, vld1q_u16(states + i), 8));
        }
        return states;
    }

    template <class Scoring, class Rows>
    static void addRows(const Scoring& scoring, const uint8_t* src, uint32_t width, uint32_t stride,
                        uint32_t y, uint32_t n, const Rows& rows)
    {
        // Where fewer than four rows are left, the last one is repeated, and what results isn't used.
        const uint8_t *lines[rowsAtOnce + 2], *linesBefore[rowsAtOnce + 2];
        for (uint32_t i = 0; i < rowsAtOnce + 2; ++i) {
            lines[i] = src - stride + size_t(std::min(i, n + 1)) * stride;
            linesBefore[i] = src - (rowsAtOnce + 1) * size_t(stride) + size_t(i) * stride;
        }
        typename Scoring::Type* scores[rowsAtOnce];
        for (uint32_t i = 0; i < rowsAtOnce; ++i) // of row y + i - 2, which may be negative
            scores[i] = rows.scoresOf(y + i + rows.count - 2);
        const ScoreWriter<Scoring> writer(scoring);
        // There are at least 11 columns, as corners aren't near the border.
        const uint32_t lastColumn = width - 7, blocks = lastColumn / 4 + 1;
        if (width < 18) // too narrow for findHigh()
            return addBlocks(writer, lines, 0, blocks, lastColumn, rows.sums, scores);
        const uint16_t* const states =
            findHigh(writer, lines, width, reinterpret_cast<uint8_t*>(rows.products), rows.pitch / 4 * 4);
        for (uint32_t begin = 0, end; begin < blocks; begin = end) {
            const uint16_t state = states[begin];
            for (end = begin + 1; end < blocks && states[end] == state;)
                ++end;
            if (!(state & 255)) {
                for (auto* const row : scores)
                    std::fill(row + 3 + 4 * begin, row + 3 + 4 * end, writer.low);
                continue;
            }
            if (state <= 255) // the sums lack the last four rows
                addBlocks(writer, linesBefore, begin, end, lastColumn, rows.sums, scores);
            addBlocks(writer, lines, begin, end, lastColumn, rows.sums, scores);
        }
    }

    // Calls found(x) for each score that is higher than the threshold and than its four neighbours.
    template <class Score, class Found>
    static void eachCandidate(Score threshold, const Score* row, const Score* above, const Score* below,
                              InnerRange columns, Found found)
    {
        const Vector<Score, 4> thresholds = threshold - Vector<Score, 4>{};
        const auto isCandidate = [=](size_t x) {
            const auto beside = larger(load<4>(row + x - 1), load<4>(row + x + 1)),
                       others = larger(load<4>(above + x), load<4>(below + x));
            return vmovn_u32((uint32x4_t)(load<4>(row + x) > larger(larger(beside, others), thresholds)));
        };
        const auto areCandidates = [=](size_t x) {
            return vmovn_u16(vcombine_u16(isCandidate(x), isCandidate(x + 4)));
        };
        const auto mark = [=](uint32_t begin, uint32_t n, uint8_t* marks) {
            uint64_t areAbove[columnsPerPart / 16]; // for each 16 scores: whether any is above the threshold
            for (uint32_t i = 0; i < n; i += 16) {
                const auto isAbove = [=](uint32_t k) {
                    return (uint32x4_t)(load<4>(row + begin + i + 4 * k) > thresholds);
                };
                areAbove[i / 16] = (uint64_t)vmovn_u32(isAbove(0) | isAbove(1) | isAbove(2) | isAbove(3));
            }
            for (uint32_t i = 0; i < n; i += 16)
                vst1q_u8(marks + i, areAbove[i / 16]
                                        ? vcombine_u8(areCandidates(begin + i), areCandidates(begin + i + 8))
                                        : uint8x16_t());
        };
        eachMarkedColumn(columns.begin, columns.end, mark, found);
    }
};

} // namespace

NMB_HARRIS(V, VectorKernels)
