/*
 * Casts the Hough votes of a tile for 64 angles with vector instructions, into the same
 * accumulator layout as houghCPUAccumInAreaC. For each edge pixel it first computes the numbers of
 * all 64 cells into a local array, then raises these cells one by one with scalar code. Other
 * numbers of angles, and accumulators too large for 16-bit cell numbers, go to the portable
 * routine.
 */
#include "lanes/lanes.h"
#include "shapes/findOther.h"
#include "shapes/functions.h"

using namespace nmb::shapes;

// Rounds eight distances to whole pixels.
static uint16x8_t rounded(float32x4_t a, float32x4_t b)
{
    // The conversion keeps one fractional bit and cuts off the rest; the narrowing shift then
    // rounds. 3.5 becomes 7 and then 4, 3.4 becomes 6 and then 3, as in the portable routine.
    const int32x4_t twiceA = vcvtq_n_s32_f32(a, 1), twiceB = vcvtq_n_s32_f32(b, 1);
    return vreinterpretq_u16_s16(vcombine_s16(vrshrn_n_s32(twiceA, 1), vrshrn_n_s32(twiceB, 1)));
}

void houghCPUAccumInAreaV(const uint8_t* src, uint32_t srcStride, uint16_t* accum, int32_t x0, int32_t y0,
                          int32_t w, int32_t h, int32_t numAngles, int32_t numDists, const float* cosTab,
                          const float* sinTab)
{
    constexpr int32_t angles = 64;
    const size_t pitch = size_t(numDists) + 2;
    if (numAngles != angles || (angles + 2) * pitch > UINT16_MAX) // the numbers of cells have 16 bits
        return houghCPUAccumInAreaC(src, srcStride, accum, x0, y0, w, h, numAngles, numDists, cosTab, sinTab);
    uint16_t rows[angles], cells[angles]; // where each angle's row begins, and the cells that get a vote
    // The empty border and the empty row between the halves are included here: with 48 cells in a
    // row, angle 0 begins at cell 49 and angle 32 at 34 * 48 + 1 = 1633.
    for (int32_t k = 0; k < angles; ++k)
        rows[k] = uint16_t(size_t(k + (k < angles / 2 ? 1 : 2)) * pitch + 1);
    for (int32_t y = 0; y < h; ++y) {
        const uint8_t* const row = src + size_t(y0 + y) * srcStride + x0;
        const float32x4_t down = vdupq_n_f32(float(y));
        // Jumps from one edge pixel to the next; a result of w or more ends the row.
        for (uint32_t x = 0; (x = findOtherValue(row, x, uint32_t(w), 0)) < uint32_t(w); ++x) {
            const float32x4_t right = vdupq_n_f32(float(x)), left = vdupq_n_f32(float(uint32_t(w) - x));
            const auto fromLeft = [=](int32_t k) {
                return vaddq_f32(vmulq_f32(right, vld1q_f32(cosTab + k)),
                                 vmulq_f32(down, vld1q_f32(sinTab + k)));
            };
            const auto fromRight = [=](int32_t k) {
                return vsubq_f32(vmulq_f32(down, vld1q_f32(sinTab + k)),
                                 vmulq_f32(left, vld1q_f32(cosTab + k)));
            };
            // Each pass handles eight angles below pi / 2 and the eight that lie 32 further, which
            // are measured from the right corner.
            for (int32_t k = 0; k < angles / 2; k += 8) {
                float32x4_t distances[4] = {fromLeft(k), fromLeft(k + 4), fromRight(k + angles / 2),
                                            fromRight(k + angles / 2 + 4)};
                nmb::computeFirst(distances);
                vst1q_u16(cells + k, vaddq_u16(rounded(distances[0], distances[1]), vld1q_u16(rows + k)));
                vst1q_u16(cells + k + angles / 2,
                          vaddq_u16(rounded(distances[2], distances[3]), vld1q_u16(rows + k + angles / 2)));
            }
            // The four cells lie in different rows. All are read before the first is written, so that no vote
            // waits for another one.
            for (int32_t k = 0; k < angles / 2; k += 2) {
                uint16_t *const a = accum + cells[k], *const b = accum + cells[k + 1],
                                *const c = accum + cells[k + angles / 2],
                                *const d = accum + cells[k + angles / 2 + 1];
                const uint16_t votesA = *a, votesB = *b, votesC = *c, votesD = *d;
                *a = uint16_t(votesA + 1);
                *b = uint16_t(votesB + 1);
                *c = uint16_t(votesC + 1);
                *d = uint16_t(votesD + 1);
            }
        }
    }
}
