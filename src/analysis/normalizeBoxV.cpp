/*
 * Normalizes pixels by the mean, and optionally the deviation, of the box around them, four at a
 * time. The 8-bit form keeps its squares in 32 bits and hands boxes too large for that to the
 * portable function; otherwise it fills both tables, then combines the corners of four boxes at
 * once along each row. The float form shares normalizeBox() with the portable one and brings its
 * own inverseRoot() for vectors.
 */
#include "analysis/functions.h"
#include "analysis/normalizeBox.h"
#include "lanes/pointwise.h"

using namespace nmb;

namespace {

// Takes a first guess from the bits of x and refines it twice by Newton's rule, root * (1.5 - x /
// 2 * root * root): for x = 4 the exact 0.5 gives a factor of 1.5 - 2 * 0.25 = 1 and stays. An x
// of 0 gives a large but finite number, so its product with 0 is still 0.
float32x4_t inverseRoot(float32x4_t x)
{
    const float32x4_t half = vmulq_n_f32(x, 0.5f), threeHalves = vdupq_n_f32(1.5f);
    float32x4_t root =
        vreinterpretq_f32_u32(vsubq_u32(vdupq_n_u32(0x5F3759DF), vshrq_n_u32(vreinterpretq_u32_f32(x), 1)));
    for (int i = 0; i < 2; ++i)
        root = vmulq_f32(root, vsubq_f32(threeHalves, vmulq_f32(root, vmulq_f32(half, root))));
    return root;
}

// Either difference may wrap, but the addition wraps back, so the result is right as long as the
// box's own total fits in 32 bits.
uint32x4_t total(uint32x4_t topLeft, uint32x4_t topRight, uint32x4_t bottomLeft, uint32x4_t bottomRight)
{
    return vaddq_u32(vsubq_u32(bottomRight, bottomLeft), vsubq_u32(topLeft, topRight));
}

// Halves away from zero, unlike the portable form, which rounds them upward.
Vector<int8_t, 4> rounded(float32x4_t value)
{
    const uint32x4_t sign = vandq_u32(vreinterpretq_u32_f32(value), vdupq_n_u32(0x80000000));
    const float32x4_t half = vreinterpretq_f32_u32(vorrq_u32(sign, vreinterpretq_u32_f32(vdupq_n_f32(0.5f))));
    // The conversion cuts off toward zero, so adding a half with the value's own sign makes -2.5
    // into -3 and 2.5 into 3. It also turns not a number into 0.
    const int32x4_t whole = vcvtq_s32_f32(vaddq_f32(value, half));
    // Narrowing to 8 bits keeps just the low bits, so the limits have to come first: 200 would
    // turn into -56.
    return __builtin_convertvector(vmaxq_s32(vminq_s32(whole, vdupq_n_s32(127)), vdupq_n_s32(-128)),
                                   Vector<int8_t, 4>);
}

// The most pixels whose squares can't wrap in 32 bits.
constexpr uint64_t largestBox = UINT32_MAX / 65025;

} // namespace

nmbResult nmbNormalizeLocalBoxu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                  uint32_t divideByDeviation, int8_t* dst, uint32_t dstStride)
{
    // largestBox is 66051, so a box of 256 x 256 = 65536 pixels stays here, but one of 257 x 258 =
    // 66306 doesn't. A box holds no more pixels than the image, hence the minimum with the image's
    // size.
    if (uint64_t(std::min(boxWidth, srcWidth)) * std::min(boxHeight, srcHeight) > largestBox)
        return nmbNormalizeLocalBoxu8C(src, srcWidth, srcHeight, srcStride, boxWidth, boxHeight,
                                       divideByDeviation, dst, dstStride);
    const Boxes<uint32_t, uint32_t> boxes(srcWidth, srcHeight, boxWidth, boxHeight);
    if (!boxes)
        return NIMBRO_RESULT_NO_MEMORY;
    const Plane<uint32_t> sums = boxes.sums(), squares = boxes.squares();
    // The tables go in from their very first entry, border included, unlike the portable form's
    // call, which passes row 1, column 1.
    nmbIntegratePatchu8_v3V(src, srcWidth, srcHeight, srcStride, 0, 0, srcWidth, srcHeight, sums.data,
                            sums.stride, squares.data, squares.stride);

    const Plane image{src, srcStride};
    const Plane result{dst, dstStride};
    using Pixels = Vector<uint8_t, 4>;
    boxes.eachRow([=](size_t y, const auto& box) {
        const auto& s = box.sums;
        const auto& q = box.squares;
        const float share = box.rowShare;
        if (!divideByDeviation) {
            const auto normalize = inVectors<4>([=](Pixels pixels, uint32x4_t a, uint32x4_t b, uint32x4_t c,
                                                    uint32x4_t d, float32x4_t columnShare) {
                const float32x4_t mean =
                    vmulq_f32(columnShare, vmulq_n_f32(vcvtq_f32_u32(total(a, b, c, d)), share));
                return rounded(vsubq_f32(__builtin_convertvector(pixels, float32x4_t), mean));
            });
            return normalize(srcWidth, result.row(y), image.row(y), s.topLeft, s.topRight, s.bottomLeft,
                             s.bottomRight, box.shares);
        }
        const auto normalize = inVectors<4>([=](Pixels pixels, uint32x4_t a, uint32x4_t b, uint32x4_t c,
                                                uint32x4_t d, uint32x4_t e, uint32x4_t f, uint32x4_t g,
                                                uint32x4_t h, float32x4_t columnShare, uint32x4_t count) {
            const uint32x4_t pixel = __builtin_convertvector(pixels, uint32x4_t);
            const uint32x4_t sum = total(a, b, c, d), ofSquares = total(e, f, g, h);
            const float32x4_t realSum = vcvtq_f32_u32(sum);
            const float32x4_t mean = vmulq_f32(columnShare, vmulq_n_f32(realSum, share));
            const float32x4_t freedom = vcvtq_f32_u32(vsubq_u32(count, vdupq_n_u32(1)));
            // This is the variance times (count - 1) squared, so freedom * inverseRoot(spread) is
            // one over the deviation, without a division.
            const float32x4_t spread =
                vmulq_f32(freedom, vsubq_f32(vcvtq_f32_u32(ofSquares), vmulq_f32(realSum, mean)));
            const float32x4_t scaled =
                vmulq_f32(vsubq_f32(vcvtq_f32_u32(pixel), mean), vmulq_f32(freedom, inverseRoot(spread)));
            // Neither product wraps, as 66051 * 65025 still fits in 32 bits. The mask clears
            // whatever rounding left in scaled where a box's pixels are all equal, which includes
            // boxes of a single pixel.
            const uint32x4_t isFlat = vandq_u32(vceqq_u32(sum, vmulq_u32(count, pixel)),
                                                vceqq_u32(ofSquares, vmulq_u32(sum, pixel)));
            return rounded(vreinterpretq_f32_u32(vbicq_u32(vreinterpretq_u32_f32(scaled), isFlat)));
        });
        normalize(srcWidth, result.row(y), image.row(y), s.topLeft, s.topRight, s.bottomLeft, s.bottomRight,
                  q.topLeft, q.topRight, q.bottomLeft, q.bottomRight, box.shares, box.counts);
    });
    return NIMBRO_RESULT_OK;
}

nmbResult nmbNormalizeLocalBoxf32V(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                   uint32_t divideByDeviation, float* dst, uint32_t dstStride)
{
    return normalizeBox([](auto operation) { return inVectors<4>(operation); },
                        [](auto count) { return __builtin_convertvector(count, float32x4_t); }, inverseRoot,
                        {src, srcStride}, srcWidth, srcHeight, boxWidth, boxHeight, divideByDeviation,
                        {dst, dstStride});
}
