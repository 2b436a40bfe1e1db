/*
 * NEON kernel for the same alignment sums as the portable one, eight columns at a time. addRow
 * cuts a run of columns into parts, gathers each part in a fresh Lanes and then adds that to the
 * AlignmentSums. Runs of fewer than eight columns go through AlignmentSums::add one by one. What a
 * longer run leaves over is covered by a last step that overlaps columns already counted and masks
 * them out.
 */
#include "motion/jacobian.h"

#include "lanes/lanes.h"

using namespace nmb::motion;

namespace {

// The same sums as AlignmentSums, added up for eight columns at a time
struct Lanes {
    int64x2_t xx = vdupq_n_s64(0), xy = xx, xt = xx, yy = xx, yt = xx, tt = xx, te = xx;
    int32x4_t xe = vdupq_n_s32(0), ye = xe; // 32 bits hold the sums of up to partWidth columns
    uint32x4_t error = vdupq_n_u32(0);

    static int32x4_t products(int16x8_t a, int16x8_t b, int32x4_t sum)
    {
        return vmlal_s16(vmlal_s16(sum, vget_low_s16(a), vget_low_s16(b)), vget_high_s16(a),
                         vget_high_s16(b));
    }
    // Each product is widened before it is added: the sum of two may need more than 32 bits.
    static void addProducts(int64x2_t& sum, int16x8_t a, int16x8_t b)
    {
        sum = vpadalq_s32(sum, vmull_s16(vget_low_s16(a), vget_low_s16(b)));
        sum = vpadalq_s32(sum, vmull_s16(vget_high_s16(a), vget_high_s16(b)));
    }
    static void addProducts(int64x2_t& sum, int32x4_t a, int32x4_t b)
    {
        sum = vmlal_s32(vmlal_s32(sum, vget_low_s32(a), vget_low_s32(b)), vget_high_s32(a), vget_high_s32(b));
    }

    void addTurns(int16x4_t x, int16x4_t y, int16x4_t e, int32x4_t fromCentreX, int32_t fromCentreY)
    {
        const int32x4_t wideX = vmovl_s16(x), wideY = vmovl_s16(y);
        // The derivative for a turn about the centre: t = y * fromCentreX - x * fromCentreY. It
        // can need more than 16 bits, so its products go into 64-bit lanes.
        const int32x4_t t = vmlsq_n_s32(vmulq_s32(wideY, fromCentreX), wideX, fromCentreY);
        addProducts(xt, wideX, t);
        addProducts(yt, wideY, t);
        addProducts(tt, t, t);
        addProducts(te, vmovl_s16(e), t);
    }

    // Adds the columns i to i + 7. "used" has 255 for each column that counts, and 0 for the others.
    void add(const AlignedRow& row, size_t i, uint8x8_t used)
    {
        // Sign extension turns 255, which is -1 as a signed byte, into 16 set bits, and leaves 0
        // as it is.
        const int16x8_t mask = vmovl_s8(vreinterpret_s8_u8(used));
        // Unused columns become 0 in both images, so they add nothing to e and error.
        const uint8x8_t warped = vand_u8(vld1_u8(row.warped + i), used),
                        target = vand_u8(vld1_u8(row.target + i), used);
        const auto gradient = [=](const uint8_t* from, const uint8_t* to, const int16_t* further) {
            // The unsigned difference wraps, but reads correctly as a signed number: 3 - 5 gives
            // 65534, which is -2.
            const int16x8_t own = vreinterpretq_s16_u16(vsubl_u8(vld1_u8(to), vld1_u8(from)));
            return vandq_s16(vaddq_s16(own, vld1q_s16(further)), mask);
        };
        const int16x8_t e = vreinterpretq_s16_u16(vsubl_u8(warped, target)),
                        x = gradient(row.warped + i - 1, row.warped + i + 1, row.targetDX + i),
                        y = gradient(row.above + i, row.below + i, row.targetDY + i);
        addProducts(xx, x, x);
        addProducts(xy, x, y);
        addProducts(yy, y, y);
        xe = products(x, e, xe);
        ye = products(y, e, ye);
        error = vpadalq_u16(error, vabdl_u8(warped, target));

        static constexpr int32_t places[] = {0, 1, 2, 3};
        const int32x4_t fromCentre =
            vaddq_s32(vld1q_s32(places), vdupq_n_s32(row.fromCentreX + static_cast<int32_t>(i)));
        addTurns(vget_low_s16(x), vget_low_s16(y), vget_low_s16(e), fromCentre, row.fromCentreY);
        addTurns(vget_high_s16(x), vget_high_s16(y), vget_high_s16(e), vaddq_s32(fromCentre, vdupq_n_s32(4)),
                 row.fromCentreY);
    }

    void addTo(AlignmentSums& sums) const
    {
        sums.xx += total(xx);
        sums.xy += total(xy);
        sums.xt += total(xt);
        sums.yy += total(yy);
        sums.yt += total(yt);
        sums.tt += total(tt);
        sums.te += total(te);
        // xe and ye are widened to 64 bits before their lanes are added together, as the total may
        // not fit in 32 bits.
        sums.xe += total(vpaddlq_s32(xe));
        sums.ye += total(vpaddlq_s32(ye));
        sums.error += total(error);
    }
};

// The columns to add up in one Lanes. With more, its 32-bit sums of gradients times errors could overflow.
constexpr size_t partWidth = 1024;

void addRow(const AlignedRow& row, size_t begin, size_t end, AlignmentSums& sums)
{
    // The overlapping step below reads the eight columns that end at "part". In a shorter run it
    // would start before begin.
    if (end - begin < 8) {
        for (; begin < end; ++begin)
            sums.add(row, begin);
        return;
    }
    while (begin < end) {
        Lanes lanes;
        // A part takes at most 128 steps, and each adds two products to a lane of xe and ye. With
        // errors up to 255 and any 16-bit gradient, that is at most 256 * 255 * 32768 =
        // 2139095040, just below 2^31.
        const size_t part = std::min(end, begin + partWidth);
        for (; begin + 8 <= part; begin += 8)
            lanes.add(row, begin, vdup_n_u8(255));
        if (begin < part) {
            // With begin = 3 and end = 14, the loop above adds columns 3 to 10. This step then
            // loads columns 6 to 13 and counts just the last three.
            lanes.add(row, part - 8, lastBytes(part - begin));
            begin = part;
        }
        lanes.addTo(sums);
    }
}

} // namespace

void nmbJacobianSE2f32V(const uint8_t* warpedImage, const uint16_t* warpedBorder, const uint8_t* targetImage,
                        const int16_t* targetDX, const int16_t* targetDY, uint32_t width, uint32_t height,
                        uint32_t stride, float* sumJTJ, float* sumJTE, float* sumError, uint32_t* numPixels)
{
    sumAlignment(addRow, warpedImage, warpedBorder, targetImage, targetDX, targetDY, width, height, stride,
                 sumJTJ, sumJTE, sumError, numPixels);
}
