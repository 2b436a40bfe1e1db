#include "lanes/pointwise.h"
#include "statistics/functions.h"
#include "statistics/normalizeBox.h"

using namespace nmb::statistics;

namespace {

float32x4_t inverseRoot(float32x4_t x)
{
    float32x4_t root =
        vreinterpretq_f32_u32(vsubq_u32(vdupq_n_u32(0x5F3759DF), vshrq_n_u32(vreinterpretq_u32_f32(x), 1)));
    for (int i = 0; i < 2; ++i)
        root = vmulq_f32(root, vrsqrtsq_f32(root, vmulq_f32(x, root)));
    return root;
}

// Moves boxes down by a row. sums[x] is the sum of the columns 0 to x of the rows that the boxes cover: the
// row "in" is added and the row "out" subtracted. Works on eight pixels at a time, and overwrites up to seven
// sums behind the row.
template <bool WithSquares>
void moveSums(size_t n, const uint8_t* in, const uint8_t* out, uint32_t* sums, uint32_t* squares)
{
    const int16x8_t none = vdupq_n_s16(0);
    const int32x4_t noSquares = vdupq_n_s32(0);
    int32x4_t before = noSquares, squaresBefore = noSquares;
    const auto add = [](uint32_t* to, int32x4_t more) {
        vst1q_u32(to, vaddq_u32(vld1q_u32(to), vreinterpretq_u32_s32(more)));
    };
    const auto addEight = [&](size_t x, uint8x8_t in, uint8x8_t out) {
        const int16x8_t change = vreinterpretq_s16_u16(vsubl_u8(in, out));
        int16x8_t running = vaddq_s16(change, vextq_s16(none, change, 7));
        running = vaddq_s16(running, vextq_s16(none, running, 6));
        running = vaddq_s16(running, vextq_s16(none, running, 4));
        add(sums + x, vaddw_s16(before, vget_low_s16(running)));
        add(sums + x + 4, vaddw_s16(before, vget_high_s16(running)));
        before = vaddw_s16(before, vdup_lane_s16(vget_high_s16(running), 3));

        if constexpr (!WithSquares)
            return;
        const int16x8_t both = vreinterpretq_s16_u16(vaddl_u8(in, out));
        const auto addFour = [&](size_t x, int16x4_t change, int16x4_t both) {
            int32x4_t running = vmull_s16(change, both);
            running = vaddq_s32(running, vextq_s32(noSquares, running, 3));
            running = vaddq_s32(running, vextq_s32(noSquares, running, 2));
            running = vaddq_s32(running, squaresBefore);
            add(squares + x, running);
            squaresBefore = vdupq_lane_s32(vget_high_s32(running), 1);
        };
        addFour(x, vget_low_s16(change), vget_low_s16(both));
        addFour(x + 4, vget_high_s16(change), vget_high_s16(both));
    };
    size_t x = 0;
    for (; x + 8 <= n; x += 8)
        addEight(x, vld1_u8(in + x), vld1_u8(out + x));
    if (x < n) {
        uint8_t lastIn[8] = {}, lastOut[8] = {};
        copyFew(lastIn, in + x, n - x);
        copyFew(lastOut, out + x, n - x);
        addEight(x, vld1_u8(lastIn), vld1_u8(lastOut));
    }
}

// Rounds and saturates. Halves are rounded away from zero, where the portable variant rounds them upward.
Vector<int8_t, 4> rounded(float32x4_t value)
{
    const uint32x4_t sign = vandq_u32(vreinterpretq_u32_f32(value), vdupq_n_u32(0x80000000));
    const float32x4_t half = vreinterpretq_f32_u32(vorrq_u32(sign, vreinterpretq_u32_f32(vdupq_n_f32(0.5f))));
    const int32x4_t whole = vcvtq_s32_f32(vaddq_f32(value, half));
    return __builtin_convertvector(vmaxq_s32(vminq_s32(whole, vdupq_n_s32(127)), vdupq_n_s32(-128)),
                                   Vector<int8_t, 4>);
}

// The most pixels whose squares always add up to less than 2^32.
constexpr uint64_t largestBox = UINT32_MAX / 65025;

} // namespace

nmbResult nmbNormalizeLocalBoxu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                  uint32_t divideByDeviation, int8_t* dst, uint32_t dstStride)
{
    if (uint64_t(std::min(boxWidth, srcWidth)) * std::min(boxHeight, srcHeight) > largestBox)
        return nmbNormalizeLocalBoxu8C(src, srcWidth, srcHeight, srcStride, boxWidth, boxHeight,
                                       divideByDeviation, dst, dstStride);
    const Boxes<uint8_t, uint32_t, uint32_t> boxes(srcWidth, srcHeight, boxWidth, boxHeight);
    if (!boxes)
        return NIMBRO_RESULT_NO_MEMORY;
    const Plane image{src, srcStride};
    const Plane result{dst, dstStride};
    const auto move = [=](const uint8_t* in, const uint8_t* out, uint32_t* sums, uint32_t* squares) {
        if (divideByDeviation)
            moveSums<true>(srcWidth, in, out, sums, squares);
        else
            moveSums<false>(srcWidth, in, out, sums, squares);
    };
    using Pixels = Vector<uint8_t, 4>;
    boxes.eachRow(image, move, [=](size_t y, const auto& box) {
        const float share = box.rowShare;
        if (!divideByDeviation) {
            const auto normalize =
                inVectors<4>([=](Pixels pixels, uint32x4_t upTo, uint32x4_t before, float32x4_t columnShare) {
                    const float32x4_t sum = vcvtq_f32_u32(vsubq_u32(upTo, before));
                    const float32x4_t mean = vmulq_f32(columnShare, vmulq_n_f32(sum, share));
                    return rounded(vsubq_f32(__builtin_convertvector(pixels, float32x4_t), mean));
                });
            return normalize(srcWidth, result.row(y), image.row(y), box.sums.upTo, box.sums.before,
                             box.shares);
        }
        const auto normalize = inVectors<4>(
            [=, rows = box.rows](Pixels pixels, uint32x4_t upTo, uint32x4_t before, uint32x4_t squaresUpTo,
                                 uint32x4_t squaresBefore, float32x4_t columnShare, uint32x4_t columns) {
                const uint32x4_t pixel = __builtin_convertvector(pixels, uint32x4_t);
                const uint32x4_t sum = vsubq_u32(upTo, before);
                const uint32x4_t ofSquares = vsubq_u32(squaresUpTo, squaresBefore);
                const uint32x4_t count = vmulq_n_u32(columns, rows);
                const float32x4_t realSum = vcvtq_f32_u32(sum);
                const float32x4_t mean = vmulq_f32(columnShare, vmulq_n_f32(realSum, share));
                const float32x4_t freedom = vcvtq_f32_u32(vsubq_u32(count, vdupq_n_u32(1)));
                const float32x4_t spread =
                    vmulq_f32(freedom, vsubq_f32(vcvtq_f32_u32(ofSquares), vmulq_f32(realSum, mean)));
                const float32x4_t scaled =
                    vmulq_f32(vsubq_f32(vcvtq_f32_u32(pixel), mean), vmulq_f32(freedom, inverseRoot(spread)));
                const uint32x4_t isFlat = vandq_u32(vceqq_u32(sum, vmulq_u32(count, pixel)),
                                                    vceqq_u32(ofSquares, vmulq_u32(sum, pixel)));
                return rounded(vreinterpretq_f32_u32(vbicq_u32(vreinterpretq_u32_f32(scaled), isFlat)));
            });
        normalize(srcWidth, result.row(y), image.row(y), box.sums.upTo, box.sums.before, box.squares.upTo,
                  box.squares.before, box.shares, box.columns);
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
