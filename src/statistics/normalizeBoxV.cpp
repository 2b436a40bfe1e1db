#include "lanes/pointwise.h"
#include "statistics/functions.h"
#include "statistics/normalizeBox.h"

using namespace nmb::statistics;

// -Wpsabi warns that code with and without AVX passes vectors of 32 bytes differently. All of the library is
// built for the same processor.
#pragma clang diagnostic ignored "-Wpsabi"

namespace {

// Eight numbers fill two vectors.
using Reals = Vector<float, 8>;
using Counts = Vector<uint32_t, 8>;
struct Halves {
    float32x4_t low, high;
};

template <class To, class From>
To as(const From& from)
{
    static_assert(sizeof(To) == sizeof(From));
    To to;
    memcpy(&to, &from, sizeof to);
    return to;
}

// Makes compilers compute both halves before the operations that follow: else they finish one half first, and
// an in-order processor waits for each result.
template <class Numbers>
Numbers together(Numbers numbers)
{
    auto halves = as<Halves>(numbers);
    computeFirst(halves.low, halves.high);
    return as<Numbers>(halves);
}

Reals toReals(Counts numbers)
{
    return together(__builtin_convertvector(numbers, Reals));
}

// (3 - a * b) / 2, which Newton's method multiplies an estimated inverse root by
float32x4_t correction(float32x4_t a, float32x4_t b)
{
#ifdef __aarch64__ // its vrsqrts rounds only once: the last digit would differ from other processors
    return (vdupq_n_f32(3) - a * b) * vdupq_n_f32(0.5f);
#else
    return vrsqrtsq_f32(a, b);
#endif
}

Reals inverseRoot(Reals x)
{
    Reals root = together(as<Reals>(0x5F3759DF - (as<Counts>(x) >> 1)));
    for (int i = 0; i < 2; ++i) {
        const auto a = as<Halves>(root), b = as<Halves>(together(x * root));
        root = together(root *
                        together(as<Reals>(Halves{correction(a.low, b.low), correction(a.high, b.high)})));
    }
    return root;
}

// Applies an operation to all elements of a row. Operations that need most of the registers get only eight
// elements at a time.
template <class Operation>
auto inEights(Operation operation)
{
    return [=](size_t n, auto* to, const auto*... from) {
        const auto eight = [=](size_t x) { store<8>(to + x, operation(load<8>(from + x)...)); };
        if (!coverBlocks<8>(0, n, eight))
            inEnds<8>(n, operation, to, from...);
    };
}

// Moves boxes down by a row. sums[x] is the sum of the columns 0 to x of the rows that the boxes cover: the
// row "in" is added and the row "out" subtracted. Works on eight pixels at a time, and overwrites up to seven
// sums past the row.
template <bool WithSquares>
void moveSums(size_t n, const uint8_t* __restrict in, const uint8_t* __restrict out,
              uint32_t* __restrict sums, uint32_t* __restrict squares)
{
    const int16x8_t none = vdupq_n_s16(0);
    const int32x4_t noSquares = vdupq_n_s32(0);
    int32x4_t before = noSquares, squaresBefore = noSquares;
    const auto add = [](uint32_t* to, int32x4_t more) {
        vst1q_u32(to, vaddq_u32(vld1q_u32(to), vreinterpretq_u32_s32(more)));
    };
    const auto addRunning = [&](size_t x, int16x8_t running) {
        add(sums + x, vaddw_s16(before, vget_low_s16(running)));
        add(sums + x + 4, vaddw_s16(before, vget_high_s16(running)));
        before = vaddw_s16(before, vdup_lane_s16(vget_high_s16(running), 3));
    };
    const auto addEight = [&](size_t x, uint8x8_t in, uint8x8_t out) {
        const int16x8_t change = vreinterpretq_s16_u16(vsubl_u8(in, out));
        int16x8_t running = vaddq_s16(change, vextq_s16(none, change, 7));
        running = vaddq_s16(running, vextq_s16(none, running, 6));
        running = vaddq_s16(running, vextq_s16(none, running, 4));
        addRunning(x, running);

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
    // Each step of a running sum waits for the one before it. Sums of squares fill that time; without them
    // two blocks are summed up side by side.
    if constexpr (!WithSquares)
        for (; x + 16 <= n; x += 16) {
            const auto change = [=](size_t x) {
                return vreinterpretq_s16_u16(vsubl_u8(load<8>(in + x), load<8>(out + x)));
            };
            int16x8_t a = change(x), b = change(x + 8);
            const auto addMoved = [&](int16x8_t movedA, int16x8_t movedB) {
                a = vaddq_s16(a, movedA);
                b = vaddq_s16(b, movedB);
                computeFirst(a, b);
            };
            addMoved(vextq_s16(none, a, 7), vextq_s16(none, b, 7));
            addMoved(vextq_s16(none, a, 6), vextq_s16(none, b, 6));
            addMoved(vextq_s16(none, a, 4), vextq_s16(none, b, 4));
            addRunning(x, a);
            addRunning(x + 8, b);
        }
    for (; x + 8 <= n; x += 8)
        addEight(x, load<8>(in + x), load<8>(out + x));
    if (x < n) {
        uint8_t lastIn[8] = {}, lastOut[8] = {};
        copyFew(lastIn, in + x, n - x);
        copyFew(lastOut, out + x, n - x);
        addEight(x, vld1_u8(lastIn), vld1_u8(lastOut));
    }
}

Counts widened(uint8x8_t pixels)
{
    struct {
        uint32x4_t low, high;
    } words = {vmovl_u16(vget_low_u16(vmovl_u8(pixels))), vmovl_u16(vget_high_u16(vmovl_u8(pixels)))};
    return as<Counts>(words);
}

// Rounds and saturates. Halves are rounded away from zero, where the portable variant rounds them upward.
int8x8_t rounded(Reals values)
{
    const auto half = as<Reals>((as<Counts>(values) & 0x80000000) | as<uint32_t>(0.5f));
    const auto sums = as<Halves>(values + half);
    return vqmovn_s16(
        vcombine_s16(vqmovn_s32(vcvtq_s32_f32(sums.low)), vqmovn_s32(vcvtq_s32_f32(sums.high))));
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
    using Pixels = Vector<uint8_t, 8>;
    boxes.eachRow(image, move, [=](size_t y, const auto& box) {
        const float share = box.rowShare;
        if (!divideByDeviation) {
            const auto normalize =
                inVectors<8, 1, 1>([=](Pixels pixels, Counts upTo, Counts before, Reals columnShare) {
                    const Reals mean = together(columnShare * together(toReals(upTo - before) * share));
                    return rounded(toReals(widened(pixels)) - mean);
                });
            return normalize(srcWidth, result.row(y), image.row(y), box.sums.upTo, box.sums.before,
                             box.shares);
        }
        const auto normalize =
            inEights([=, rows = box.rows](Pixels pixels, Counts upTo, Counts before, Counts squaresUpTo,
                                          Counts squaresBefore, Reals columnShare, Counts columns) {
                const Counts pixel = widened(pixels);
                const Counts sum = upTo - before, ofSquares = squaresUpTo - squaresBefore;
                const Counts count = together(columns * rows);
                const Reals realSum = toReals(sum), mean = together(columnShare * together(realSum * share)),
                            freedom = toReals(count - 1),
                            spread = together(freedom * together(toReals(ofSquares) - realSum * mean)),
                            scaled = (toReals(pixel) - mean) * (freedom * inverseRoot(spread));
                const auto isFlat = (sum == count * pixel) & (ofSquares == sum * pixel);
                return rounded(as<Reals>(as<Counts>(scaled) & ~as<Counts>(isFlat)));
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
    return normalizeBox([](auto operation) { return inEights(operation); }, toReals, inverseRoot,
                        {src, srcStride}, srcWidth, srcHeight, boxWidth, boxHeight, divideByDeviation,
                        {dst, dstStride});
}
