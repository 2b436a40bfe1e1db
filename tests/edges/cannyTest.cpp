/*
 * Tests two families of Canny edge detectors, which mark edge pixels with 255 and the others with
 * 0. Small images with edges at known places come first; then whole images are compared with slow
 * detectors written here from the definitions. The nmbFilterCanny3x3u8 functions smooth the image,
 * take thresholds as fractions of the strongest gradient and follow edges along a line.
 * nmbFilterCannyu8 compares Sobel derivatives with absolute thresholds and lets edges grow into
 * all eight neighbours, so each family has a definition of its own.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>

namespace {

using Canny = BothVariants;
IN_BOTH_VARIANTS(Canny);

constexpr uint32_t width = 37, height = 14;

// Makes an image of vertical stripes. Each pair gives the column where a stripe begins and its
// brightness; columns before the first pair are 0. The last pair that fits wins, so the pairs must
// be sorted: {8, 200}, {17, 80} gives 200 in columns 8 to 16 and 80 from 17 on.
Image<uint8_t> columns(uint32_t width, std::initializer_list<std::pair<int, int>> steps)
{
    return {width, height, [&](int x, int) {
                int value = 0;
                for (const auto& [from, light] : steps)
                    value = x >= from ? light : value;
                return value;
            }};
}

TEST_P(Canny, MarksTheStepsThatReachTheFraction)
{
    // The steps have contrasts of 200, 120 and 80. A threshold of 128 means half of the largest, so the last
    // isn't marked.
    const Image<uint8_t> src = columns(width, {{8, 200}, {17, 80}, {27, 0}});
    // The 7s would show through wherever the filter leaves a pixel unwritten, the border of two
    // pixels included.
    Image<uint8_t> dst(width, height, 7);
    // Smoothing scales the three steps alike, so their contrasts can be compared directly: 128 /
    // 256 of 200 is 100, which 120 reaches and 80 doesn't. An edge is marked at the first column
    // of the new brightness, because a pixel is compared with the one to its left.
    nmbFilterCanny3x3u8(src.data(), width, height, dst.data(), 128, 128);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x)
            ASSERT_EQ(dst.at(x, y), (x == 8 || x == 17) && y >= 2 && y < height - 2 ? 255 : 0)
                << x << ", " << y;
}

TEST_P(Canny, FollowsWeakPixelsAlongALine)
{
    // The contrast of this vertical edge falls from 240 to 84 at the bottom.
    const Image<uint8_t> src(width, height, [](int x, int y) { return x < 12 ? 0 : 240 - 12 * y; });
    Image<uint8_t> linked(width, height), strong = linked;
    // Row 2, the first that can be marked, has a contrast of 216, and row 11 has 108, which is
    // half of it. That lies between 60 / 256 and 200 / 256, so row 11 is weak and is marked only
    // through its link to the strong rows. With equal thresholds, as in the next call, there are
    // no weak pixels.
    nmbFilterCanny3x3u8_v2(src.data(), width, height, 0, linked.data(), 0, 60, 200);
    nmbFilterCanny3x3u8_v2(src.data(), width, height, 0, strong.data(), 0, 200, 200);
    EXPECT_EQ(linked.at(12, 11), 255);
    EXPECT_EQ(strong.at(12, 2), 255);
    EXPECT_EQ(strong.at(12, 11), 0);
}

TEST_P(Canny, SmoothsNarrowImagesToo)
{
    for (const uint32_t narrow : {3u, 4u, 5u, 6u, 7u}) {
        const Image<uint8_t> src = columns(narrow, {{2, 200}});
        Image<uint8_t> dst(narrow, height, 7);
        CapturedLog log;
        nmbFilterCanny3x3u8_v2(src.data(), narrow, height, 0, dst.data(), 0, 10, 100);
        EXPECT_EQ(log.take(), std::vector<std::string>());
        // Column 2 is outside the border of two pixels only if the image has at least 5 columns.
        // Narrower ones give an empty result, but no error.
        EXPECT_EQ(dst.at(2, 2), narrow > 4 ? 255 : 0) << narrow;
        EXPECT_EQ(dst.at(1, 2), 0);
    }
}

TEST_P(Canny, GivesTheGradientsItCompares)
{
    // Smoothing leaves an even slope as it is, so the differences to the left and upper neighbours
    // are exactly 2 and 3.
    const Image<uint8_t> src(width, height, [](int x, int y) { return 2 * x + 3 * y; });
    Image<uint8_t> edges(width, height), alone = edges;
    // The planes end with their last pixel: there is no gap after their last row.
    constexpr uint32_t pitch = width + 3, size = pitch * (height - 1) + width;
    std::vector<int16_t> gx(size + 1, 99), gy = gx;
    nmbFilterCanny3x3u8_v3(src.data(), width, height, 0, edges.data(), 0, gx.data(), gy.data(), 2 * pitch, 9,
                           9);
    // This walks over the gaps of three elements between the rows too: they are expected to be
    // cleared like the border. The element after the last pixel has to keep its 99.
    for (uint32_t i = 0; i < size; ++i) {
        const uint32_t x = i % pitch, y = i / pitch;
        const bool isInside = x >= 2 && y >= 2 && x < width - 2 && y < height - 2;
        ASSERT_EQ(gx[i], isInside ? 2 : 0) << x << ", " << y;
        ASSERT_EQ(gy[i], isInside ? 3 : 0) << x << ", " << y;
    }
    EXPECT_EQ(gx[size], 99);
    nmbFilterCanny3x3u8_v3(src.data(), width, height, 0, alone.data(), 0, gx.data(), nullptr, 0, 9, 9);
    EXPECT_EQ(alone, edges);
    EXPECT_EQ(gx[2 * pitch + 2], 2);

    CapturedLog log("E nimbro_lib_log: ");
    // A negative threshold and a low one above the high one are reported as errors of the called
    // function; an image of two columns fails the assertion instead.
    nmbFilterCanny3x3u8(src.data(), width, height, alone.data(), -1, 9);
    nmbFilterCanny3x3u8_v2(src.data(), width, height, 0, alone.data(), 0, 10, 5);
    nmbFilterCanny3x3u8(src.data(), 2, height, alone.data(), 5, 5);
    EXPECT_EQ(log.take(),
              (std::vector<std::string>{
                  "Error at nmbFilterCanny3x3u8\n", "Error at nmbFilterCanny3x3u8_v2\n",
                  "Assertion failed @nmbFilterCanny3x3u8: src && width && height && dst && (low <= high) "
                  "&& width > 2 && height > 2\n"}));
}

// Noise, noise with many equal neighbours, a disc whose contrast varies, and an edge whose contrast drops to
// half.
std::vector<Image<uint8_t>> unevenImages()
{
    // The disc has a brightness of 40 up to a squared distance of 80. Outside, the light rises
    // from 40 until it meets a limit that grows from 90 at the left to 250 at the right, which
    // still fits a byte.
    const auto disc = [](int x, int y) {
        const int fromMiddle = (x - 20) * (x - 20) + (y - 16) * (y - 16);
        return fromMiddle < 80 ? 40 : std::min(fromMiddle / 2, 90 + 4 * x);
    };
    const auto half = [](int x, int y) { return x < 9 ? 0 : y < 15 ? 128 : 64; };
    return {noise<uint8_t>(41, 33), noise<uint8_t>(41, 33, 0, 3), {41, 33, disc}, {41, 33, half}};
}

TEST_P(Canny, FollowsItsDefinition)
{
    constexpr int w = 41, h = 33, weak = 1, strong = 2;
    // The offset to a pixel's neighbour across the edge (in the gradient's direction) and to the one along
    // the edge, for each direction in "ways".
    constexpr int across[] = {0, 1, w, w + 1, w - 1}, along[] = {0, w, 1, w - 1, w + 1};
    for (const Image<uint8_t>& src : unevenImages())
        for (const auto& [low, high] : {std::pair(0, 0), {16, 64}, {32, 128}, {128, 255}, {255, 255}}) {
            Image<uint8_t> smooth(w, h), edges(w, h), dst(w, h);
            nmbFilterGaussian3x3u8(src.data(), w, h, smooth.data(), 0);
            // Only the pixels in "inside" get a strength or a mark. The zeros in the border of two
            // pixels stop the walks below, so these need no check of their own for the image's
            // bounds.
            std::vector<int> strengths(w * h), ways(w * h), marks(w * h), inside;
            for (int y = 2; y < h - 2; ++y)
                for (int x = 2; x < w - 2; ++x)
                    inside.push_back(y * w + x);
            for (const int i : inside) {
                const uint8_t* const at = smooth.data() + i;
                const int dx = at[0] - at[-1], dy = at[0] - at[-w];
                strengths[i] = dx * dx + dy * dy;
                // A direction is level or upright if one difference is more than twice the other:
                // (5, 2) gives 1, but (4, 2) gives 3, a diagonal. If neither prevails, both differ
                // from 0, so comparing their signs is enough.
                ways[i] = !strengths[i]                     ? 0
                          : std::abs(dx) > 2 * std::abs(dy) ? 1
                          : std::abs(dy) > 2 * std::abs(dx) ? 2
                          : (dx > 0) == (dy > 0)            ? 3
                                                            : 4;
            }
            // 64 bits are needed: 255 * 255 times a strength of up to 130050 exceeds an int.
            // Strengths are squares, hence the squared thresholds and the shift by 16: for a
            // strongest of 10000 and a threshold of 128, the limit is 2500, or 50 of 100.
            const int64_t strongest = *std::max_element(strengths.begin(), strengths.end());
            for (const int i : inside) {
                const int strength = strengths[i], step = across[ways[i]];
                // Of two equal neighbours across the edge, just the one with the smaller index
                // stays, as the comparison is strict on one side only.
                if (step && strength >= strengths[i + step] && strength > strengths[i - step])
                    marks[i] = strength >= high * high * strongest >> 16 ? strong
                               : strength >= low * low * strongest >> 16 ? weak
                                                                         : 0;
            }
            // From each strong pixel, edges are followed both ways in a straight line, in the
            // direction of the seed and not of the pixels on the way. Since a walk ends where it
            // meets an earlier one, the result depends on the order of the seeds, row by row.
            for (const int seed : inside)
                for (const int step : {along[ways[seed]], -along[ways[seed]]})
                    for (int i = seed; marks[seed] == strong && marks[i]; i += step) {
                        // The seed itself may already be marked, by its first walk or by another
                        // seed's, and must not end the walk.
                        if (i != seed && edges.pixels[i])
                            break;
                        edges.pixels[i] = 255;
                    }
            nmbFilterCanny3x3u8(src.data(), w, h, dst.data(), low, high);
            EXPECT_EQ(dst, edges) << low << ", " << high;
            // Two empty images would agree as well, so something must have been found.
            EXPECT_NE(dst, Image<uint8_t>(w, h)) << low << ", " << high;
        }
}

TEST_P(Canny, SmoothsRowByRowWhenTraced)
{
    const Image<uint8_t> src = noise<uint8_t>(41, 33);
    Image<uint8_t> dst(41, 33), traced = dst;
    nmbFilterCanny3x3u8(src.data(), 41, 33, dst.data(), 32, 128);
    for (const uint32_t rows : {3u, 33u}) {
        CapturedLog log;
        libLogPrint = 1;
        nmbFilterCanny3x3u8(src.data(), 41, rows, traced.data(), 32, 128);
        libLogPrint = 0;
        // One line comes from the Canny filter itself and the others from smoothing: 30 calls for
        // 33 rows, but a single one for 3 rows. The 33 rows come last, so "traced" ends up with
        // the whole image.
        std::vector<std::string> lines(rows < 5 ? 2 : rows - 2,
                                       "D nimbro_lib_log: nmbFilterGaussian3x3u8_v2_C");
        lines[0] = "D nimbro_lib_log: nmbFilterCanny3x3u8_C";
        EXPECT_EQ(log.take(), lines);
    }
    EXPECT_EQ(traced, dst);
}

TEST_P(Canny, RunsOnAcceleratorsByItsRules)
{
    // The DSP takes images of more than 176 x 144 pixels. "from", toDst and toGy shift a pointer by one
    // element, which misaligns it.
    constexpr uint32_t w = 176, h = 145;
    constexpr uint32_t canny = 200, cannyWithGradients = 201; // ids of the functions
    alignas(16) static uint8_t src[w * h + 1], dst[w * h + 1];
    alignas(16) static int16_t gx[w * h + 1], gy[w * h + 1];
    // The returned lambda copies its arguments, as it runs after this one has returned.
    const auto first = [](uint32_t width, uint32_t height, int from) {
        return [=] { nmbFilterCanny3x3u8(src + from, width, height, dst, 10, 20); };
    };
    const auto third = [](int toDst, int toGy) {
        return [=] { nmbFilterCanny3x3u8_v3(src, w, h, 0, dst + toDst, 0, gx, gy + toGy, 0, 10, 20); };
    };
    constexpr uint32_t dsp = NIMBRO_IMPL_DSP, gpu = NIMBRO_IMPL_GPU;
    // The letter tells which variant ran: 'K' on the DSP, 'G' on the GPU, and 'C' if the
    // accelerator was turned down. Here 145 rows are just enough, and 144 in the next line are
    // not.
    EXPECT_EQ(variantOf(canny, dsp, first(w, h, 0)), 'K');
    EXPECT_EQ(variantOf(canny, dsp, first(w, h - 1, 0)), 'C');
    EXPECT_EQ(variantOf(canny, dsp, first(w, h, 1)), 'C');
    EXPECT_EQ(variantOf(canny, gpu, first(w, 5, 0)), 'G');
    EXPECT_EQ(variantOf(canny, gpu, first(w - 4, 5, 0)), 'C');
    EXPECT_EQ(variantOf(cannyWithGradients, dsp, third(1, 0)), 'K') << "dst counts only for the GPU";
    EXPECT_EQ(variantOf(cannyWithGradients, dsp, third(0, 1)), 'C');
    EXPECT_EQ(variantOf(cannyWithGradients, gpu, third(1, 0)), 'C');
    EXPECT_EQ(variantOf(cannyWithGradients, gpu, third(0, 1)), 'G') << "the gradients count only for the DSP";
}

// ---- Canny edges from Sobel derivatives

nmbResult detect(const Image<uint8_t>& src, int32_t kernelSize, int32_t low, int32_t high, uint32_t norm,
                 Image<uint8_t>& dst)
{
    Image<int16_t> gx(src.width, src.height), gy = gx;
    return nmbFilterCannyu8(src.data(), src.width, src.height, 0, kernelSize, low, high, norm, dst.data(), 0,
                            gx.data(), gy.data(), 0);
}

TEST_P(Canny, OfDerivativesMarksAStepInAllRows)
{
    // The derivative is 800 in columns 11 and 12 alike. A pixel must exceed its left neighbour but
    // may equal its right one, so column 11 is marked. Unlike in the other family, the first and
    // last rows count too.
    const Image<uint8_t> src = columns(width, {{12, 200}});
    for (const uint32_t norm : {0u, 1u}) {
        Image<uint8_t> dst(width, height, 7);
        ASSERT_EQ(detect(src, 3, 100, 100, norm, dst), NIMBRO_RESULT_OK);
        EXPECT_EQ(dst, Image<uint8_t>(width, height, [](int x, int) { return x == 11 ? 255 : 0; }));
        // No strength reaches this threshold. For norm 1 it is squared to 10^10, which doesn't fit
        // 32 bits.
        ASSERT_EQ(detect(src, 3, 100000, 100000, norm, dst), NIMBRO_RESULT_OK);
        EXPECT_EQ(dst, Image<uint8_t>(width, height));
    }
    Image<uint8_t> dst(width, height, 7);
    EXPECT_EQ(detect(src, 4, 1, 1, 0, dst), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(detect(src, 3, 2, 1, 0, dst), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(detect(src, 3, 1, 1, 2, dst), NIMBRO_RESULT_BAD_ARGUMENT);
    // Refused calls must leave the output alone.
    EXPECT_EQ(dst, Image<uint8_t>(width, height, 7));
}

TEST_P(Canny, OfDerivativesSeesNegativesAlike)
{
    // Inverting an image flips the signs of both derivatives, which changes neither their strength
    // nor the diagonal they lie on. Where -32768 turns into 32767, the strengths differ slightly,
    // but the edges must not.
    const auto expectSame = [](const Image<uint8_t>& src, int32_t kernelSize, uint32_t norm) {
        const Image<uint8_t> negative(src.width, src.height,
                                      [&](int x, int y) { return 255 - src.at(uint32_t(x), uint32_t(y)); });
        Image<uint8_t> dst(src.width, src.height), other = dst;
        detect(src, kernelSize, 200, 700, norm, dst);
        detect(negative, kernelSize, 200, 700, norm, other);
        EXPECT_EQ(dst, other) << kernelSize << ", norm " << norm;
        EXPECT_NE(dst, Image<uint8_t>(src.width, src.height));
    };
    for (const uint32_t norm : {0u, 1u})
        for (const int32_t kernelSize : {3, 5})
            expectSame(noise<uint8_t>(width, height), kernelSize, norm);
    // These derivatives saturate: the sum of their squares is 2^31.
    expectSame({width, height, [](int x, int y) { return x + y < 24 ? 80 : 0; }}, 7, 1);
}

TEST_P(Canny, OfDerivativesGrowsEdgesThroughWeakNeighbours)
{
    // The edge at x = 9 is strong above and weak below; the one at x = 26 is weak everywhere.
    const Image<uint8_t> src(width, height, [](int x, int y) {
        // The derivative is four times the contrast: 800 in the upper part exceeds 700, while 240
        // below it and 120 at column 26 only exceed 100. Row 13 is thus reached from row to row,
        // and column 26 has no strong pixel to start from.
        return x < 10 ? 0 : x < 18 ? (y < 7 ? 200 : 60) : x < 27 ? 0 : 30;
    });
    Image<uint8_t> dst(width, height);
    ASSERT_EQ(detect(src, 3, 100, 700, 0, dst), NIMBRO_RESULT_OK);
    EXPECT_EQ(dst.at(9, 2), 255);
    EXPECT_EQ(dst.at(9, 13), 255);
    EXPECT_EQ(dst.at(26, 1), 0);
}

TEST_P(Canny, OfDerivativesFollowsItsDefinition)
{
    constexpr int w = 41, h = 33;
    const auto check = [](const Image<uint8_t>& src, int size, int low, int high, uint32_t norm) {
        const auto derive = size == 3   ? nmbFilterSobel3x3u8s16
                            : size == 5 ? nmbFilterSobel5x5u8s16
                                        : nmbFilterSobel7x7u8s16;
        Image<int16_t> dx(w, h), dy = dx, gx = dx, gy = dx;
        ASSERT_EQ(derive(src.data(), w, h, 0, dx.data(), dy.data(), 0, NIMBRO_BORDER_CLAMP, 0), 0);
        // Norm 1 compares squared lengths, which saves the root, so the thresholds must be squared
        // too.
        const auto scaled = [=](int64_t length) { return norm ? length * length : length; };
        // Pixels beyond the image have no strength, which lets edges run up to its border.
        const auto strength = [&](int x, int y) -> int64_t {
            if (x < 0 || y < 0 || x >= w || y >= h)
                return 0;
            const int64_t across = dx.at(x, y), down = dy.at(x, y);
            return norm ? across * across + down * down : std::abs(across) + std::abs(down);
        };
        const auto isLargest = [&](int x, int y) {
            const int64_t here = strength(x, y), across = dx.at(x, y), down = dy.at(x, y);
            // The factors split the directions at slopes of about 0.414 and 2.414, the tangents of
            // 22.5 and 67.5 degrees. Derivatives of 100 and 30 are compared with the left and
            // right neighbours, 100 and 50 with diagonal ones.
            if (std::abs(down) * 32768 < std::abs(across) * 13573)
                return here > strength(x - 1, y) && here >= strength(x + 1, y);
            if (std::abs(down) * 32768 > std::abs(across) * 79109)
                return here > strength(x, y - 1) && here >= strength(x, y + 1);
            const int right = across * down < 0 ? 1 : -1;
            // Both comparisons are strict here, so two equal neighbours on a diagonal rule each
            // other out.
            return here > strength(x + right, y - 1) && here > strength(x - right, y + 1);
        };
        // Finds the edges by their definition: adds pixels until nothing changes.
        Image<uint8_t> edges(w, h), dst(w, h);
        // Pixels are only ever added, so the loop ends, and the order in which they are visited
        // doesn't affect the result.
        for (bool grows = true; grows;) {
            grows = false;
            for (int y = 0; y < h; ++y)
                for (int x = 0; x < w; ++x) {
                    if (edges.at(x, y) || strength(x, y) <= scaled(std::abs(low)) || !isLargest(x, y))
                        continue;
                    bool isEdge = strength(x, y) > scaled(std::abs(high));
                    for (int v = std::max(y - 1, 0); v <= std::min(y + 1, h - 1); ++v)
                        for (int u = std::max(x - 1, 0); u <= std::min(x + 1, w - 1); ++u)
                            isEdge |= edges.at(u, v) != 0;
                    edges.at(x, y) = isEdge ? 255 : 0;
                    grows |= isEdge;
                }
        }
        ASSERT_EQ(nmbFilterCannyu8(src.data(), w, h, 0, size, low, high, norm, dst.data(), 0, gx.data(),
                                   gy.data(), 0),
                  0);
        EXPECT_EQ(dst, edges) << size << ", norm " << norm << ", " << low << " to " << high;
        EXPECT_EQ(gx, dx);
        EXPECT_EQ(gy, dy);
    };
    for (const uint32_t norm : {0u, 1u}) {
        for (const Image<uint8_t>& src : unevenImages())
            for (const int size : {3, 5, 7})
                check(src, size, 3 << size, 10 << size, norm);
        // The sign of a threshold is ignored. A strength that equals a threshold isn't above it.
        const Image<uint8_t> step(w, h, [](int x, int) { return x > 1; });
        // The step of 1 gives a strength of 4: above 3 but not above 4, so there is no strong
        // pixel. The next call lowers the high threshold to 3 and finds the edge. Taken with its
        // sign, -20 would let the edge through as well.
        check(step, 3, 3, 4, norm);
        check(step, 3, 3, 3, norm);
        check(step, 3, -20, -20, norm);
    }
}

} // namespace
