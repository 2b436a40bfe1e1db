#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include "nimbro.h"
#include "resampling/exported.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace {

using Bytes = std::vector<uint8_t>;

Bytes noise(size_t size, unsigned seed = 1)
{
    std::minstd_rand random(seed);
    Bytes bytes(size);
    for (uint8_t& byte : bytes)
        byte = static_cast<uint8_t>(random() >> 8);
    return bytes;
}

class Scaling : public BothVariants {};
IN_BOTH_VARIANTS(Scaling);

TEST_P(Scaling, WholeRatiosGiveTheMeansOfBlocks)
{
    const uint32_t height = 32;
    for (const uint32_t width : {48, 1440}) {
        const Bytes src = noise(width * height);
        for (const uint32_t across : {1, 2, 3, 4, 6, 8, 16})
            for (const uint32_t down : {1, 2, 4, 8, 16, 32}) {
                const uint32_t w = width / across, h = height / down;
                Bytes expected(w * h), whole(w * h), boxes(w * h), fixed(w * h);
                for (uint32_t y = 0; y < height; ++y)
                    for (uint32_t x = 0; x < width; ++x)
                        if (x % across == 0 && y % down == 0) {
                            uint32_t sum = 0;
                            for (uint32_t i = 0; i < across * down; ++i)
                                sum += src[(y + i / across) * width + x + i % across];
                            expected[y / down * w + x / across] = static_cast<uint8_t>(sum / (across * down));
                        }
                nmbScaleDownu8(src.data(), width, height, whole.data(), w, h);
                EXPECT_EQ(whole, expected) << across << " x " << down;
                if (down < 20) {
                    nmbScaleDownMNu8(src.data(), width, height, 0, boxes.data(), w, h, 0);
                    EXPECT_EQ(boxes, expected) << across << " x " << down;
                }
                if (across == down && (down == 2 || down == 4)) {
                    EXPECT_EQ((down == 2 ? nmbScaleDownBy2u8 : nmbScaleDownBy4u8)(src.data(), width, height,
                                                                                  fixed.data()),
                              0);
                    EXPECT_EQ(fixed, expected) << down;
                }
            }
    }
}

TEST_P(Scaling, ThreeToTwoWeighsCornersMost)
{
    Bytes src(7 * 5), dst(4 * 2, 99);
    src[7 + 1] = 16;
    src[4 * 7 + 6] = 255; // right of the last whole block: ignored
    EXPECT_EQ(nmbScaleDown3To2u8(src.data(), 7, 5, 0, dst.data(), 0), 0);
    EXPECT_EQ(dst, (Bytes{1, 1, 0, 0, 1, 1, 0, 0}));
    src[0] = 16;
    nmbScaleDown3To2u8(src.data(), 7, 5, 0, dst.data(), 0);
    EXPECT_EQ(dst, (Bytes{10, 1, 0, 0, 1, 1, 0, 0}));
    EXPECT_EQ(nmbScaleDown3To2u8(src.data(), 2, 9, 0, dst.data(), 0), 1);
    EXPECT_EQ(nmbScaleDown3To2u8(src.data(), 7, 5, 6, dst.data(), 0), -1);
}

TEST_P(Scaling, BoxesShareOutEveryPixel)
{
    Bytes dst(4);
    nmbScaleDownMNu8(Bytes{10, 20, 31}.data(), 3, 1, 0, dst.data(), 2, 1, 0);
    EXPECT_EQ(dst, (Bytes{15, 31, 0, 0}));
    const Bytes white(39 * 39, 255);
    nmbScaleDownMNu8(white.data(), 39, 39, 0, dst.data(), 2, 2, 0);
    EXPECT_EQ(dst, Bytes(4, 255));
    // Reductions by up to 20, compared with means that are calculated by a division
    for (uint32_t width = 1; width < 60; ++width)
        for (uint32_t w = width / 20 + 1; w <= width; w += 1 + w / 8) {
            const Bytes src = noise(width * 3, width);
            Bytes sums(2 * w);
            std::vector<uint32_t> sum(2 * w), count(2 * w);
            for (uint32_t i = 0; i < width * 3; ++i) {
                const uint32_t at = i / width * 2 / 3 * w + i % width * w / width;
                sum[at] += src[i];
                ++count[at];
            }
            for (uint32_t i = 0; i < 2 * w; ++i)
                sum[i] /= count[i];
            nmbScaleDownMNu8(src.data(), width, 3, 0, sums.data(), w, 2, 0);
            EXPECT_EQ(sums, Bytes(sum.begin(), sum.end())) << width << " to " << w;
            Bytes inPlace = src;
            nmbScaleDownMNu8(inPlace.data(), width, 3, 0, inPlace.data(), w, 2, 0);
            inPlace.resize(sums.size());
            EXPECT_EQ(inPlace, sums) << width << " to " << w;
        }
    const Bytes wide = noise(20000);
    Bytes same(wide.size());
    nmbScaleDownMNu8(wide.data(), 20000, 1, 0, same.data(), 20000, 1, 0);
    EXPECT_EQ(same, wide);
}

TEST_P(Scaling, ChromaPairsAreReducedApartAndRoundedUp)
{
    Bytes dst(2);
    nmbScaleDownMNInterleaveu8(Bytes{10, 200, 11, 200}.data(), 2, 1, 0, dst.data(), 1, 1, 0);
    EXPECT_EQ(dst, (Bytes{11, 200}));
    nmbScaleDownMNInterleaveu8(Bytes{0, 0, 0, 1}.data(), 2, 1, 0, dst.data(), 1, 1, 0);
    EXPECT_EQ(dst, (Bytes{0, 1}));
    const Bytes white(2 * 5 * 5, 255);
    nmbScaleDownMNInterleaveu8(white.data(), 5, 5, 0, dst.data(), 1, 1, 0);
    EXPECT_EQ(dst, Bytes(2, 255));
}

// nmbScaleDownMNInterleaveu8 reduces small boxes with vector code, its two exported stages never do.
TEST(ScalingOfPairs, AgreesWithItsStages)
{
    for (uint32_t width = 1; width < 90; ++width)
        for (uint32_t w = (width + 15) / 16; w <= width; w += 1 + w / 12) {
            const uint32_t height = 1 + width % 10, h = 1 + w % height;
            const Bytes src = noise(2 * width * height, width);
            Bytes expected(2 * w * h), result(2 * w * h), row(2 * w);
            ScalingLayout layout{};
            ScalingImage from{}, into{};
            inmb_scale_mn_ctx stage{};
            scalingInitMN(&layout, &stage, &from, &into, src.data(), width, height, 2 * width, nullptr, w, h,
                          2 * w);
            for (uint32_t y = 0, to = 0; y < height; ++y) {
                inmb_scale_mn_hscale_2bytes(row.data(), w, src.data() + 2 * width * y, width);
                if (inmb_scale_mn_vscale_2bytes(&stage, expected.data() + 2 * w * to, w, row.data())) {
                    ++to;
                    std::fill_n(stage.rowSums, 2 * w, 0);
                }
            }
            nmbReleaseScratchBuffer_(stage.rowSums);
            nmbScaleDownMNInterleaveu8(src.data(), width, height, 0, result.data(), w, h, 0);
            EXPECT_EQ(result, expected) << width << " x " << height << " to " << w << " x " << h;
        }
}

TEST(ScalingSizes, ThatCannotBeServedAreRefused)
{
    CapturedLog log("E nimbro_lib_log: ");
    const Bytes src(2 * 64 * 64, 1);
    Bytes dst(2 * 64 * 64, 7);
    nmbScaleDownu8(src.data(), 10, 4, dst.data(), 3, 4);
    EXPECT_EQ(log.take(), std::vector<std::string>{"Error at nmbScaleDownu8\n"});
    nmbScaleDownu8(src.data(), 10, 4, dst.data(), 0, 4);
    nmbScaleDownMNu8(src.data(), 40, 4, 0, dst.data(), 2, 4, 0);
    nmbScaleDownMNu8(src.data(), 4, 4, 0, dst.data(), 5, 4, 0);
    nmbScaleDownMNInterleaveu8(src.data(), 34, 4, 0, dst.data(), 2, 4, 0);
    nmbScaleDownMNInterleaveu8(src.data(), 4, 4, 0, dst.data(), 4, 5, 0);
    nmbScaleUpPolyu8(src.data(), 4, 4, 0, dst.data(), 4, 3, 0);
    nmbScaleUpPolyInterleaveu8(src.data(), 4, 4, 0, dst.data(), 16384, 4, 0);
    EXPECT_EQ(log.take().size(), 7u);
    // Too large ratios and sizes are refused for heights, too.
    nmbScaleDownMNu8(src.data(), 1, 1000, 0, dst.data(), 1, 2, 0);
    nmbScaleDownMNInterleaveu8(src.data(), 1, 1000, 0, dst.data(), 1, 2, 0);
    nmbScaleUpPolyu8(src.data(), 1, 4, 0, dst.data(), 1, 20000, 0);
    EXPECT_EQ(log.take().size(), 3u);
    EXPECT_EQ(nmbScaleu8(src.data(), 2, 2, 0, dst.data(), 2, 0, 0, NIMBRO_INTERP_AREA),
              NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbScaleDownBy2u8(src.data(), 5, 4, dst.data()), -1);
    EXPECT_EQ(nmbScaleDownBy2u8_v2(src.data(), 4, 3, 0, dst.data(), 0), -1);
    EXPECT_EQ(nmbScaleDownBy4u8_v2(src.data(), 8, 8, 0, dst.data(), 1), -1);
    EXPECT_EQ(log.take().size(), 0u);
    EXPECT_EQ(dst, Bytes(dst.size(), 7));
}

// ---- To any size

using Scale = void (*)(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride);

template <nmbInterpolationType interpolation>
void scaleBy(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
             uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    EXPECT_EQ(
        nmbScaleu8(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride, interpolation),
        NIMBRO_RESULT_OK);
}

void scaleNearestSteps(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    EXPECT_EQ(nmbScaleDownNNu8(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride), 0);
}

constexpr Scale nearest = scaleBy<NIMBRO_INTERP_NEAREST>, bilinear = scaleBy<NIMBRO_INTERP_BILINEAR>,
                area = scaleBy<NIMBRO_INTERP_AREA>;

Bytes scaled(Scale scale, const Bytes& src, uint32_t srcWidth, uint32_t dstWidth, uint32_t dstHeight)
{
    Bytes dst(dstWidth * dstHeight);
    scale(src.data(), srcWidth, uint32_t(src.size()) / srcWidth, 0, dst.data(), dstWidth, dstHeight, 0);
    return dst;
}

// The source column that each column of the result is copied from
std::vector<uint32_t> columns(Scale scale, uint32_t srcWidth, uint32_t dstWidth)
{
    std::vector<uint32_t> taken(dstWidth);
    for (uint32_t shift = 0; shift < 24; shift += 8) {
        Bytes part(srcWidth);
        for (uint32_t x = 0; x < srcWidth; ++x)
            part[x] = static_cast<uint8_t>(x >> shift);
        part = scaled(scale, part, srcWidth, dstWidth, 1);
        for (uint32_t x = 0; x < dstWidth; ++x)
            taken[x] += part[x] << shift;
    }
    return taken;
}

TEST_P(Scaling, NearestTakesThePixelsThatItShould)
{
    using Columns = std::vector<uint32_t>;
    EXPECT_EQ(columns(scaleNearestSteps, 6, 3), (Columns{0, 1, 3}));
    EXPECT_EQ(columns(scaleNearestSteps, 10, 5), (Columns{0, 2, 4, 6, 8}));
    EXPECT_EQ(columns(scaleNearestSteps, 3, 5), (Columns{0, 0, 1, 1, 2}));
    EXPECT_EQ(columns(nearest, 10, 3), (Columns{1, 5, 8}));
    // The centre of column 10 lies at (10 + 1/2) * 2/3 = 7. The sum of the rounded steps is slightly less, so
    // the column is taken from column 6.
    EXPECT_EQ(columns(nearest, 8, 12), (Columns{0, 1, 1, 2, 3, 3, 4, 5, 5, 6, 6, 7}));
    // Here the sum is too large and ends past 65535: the last columns must still come from the right border.
    EXPECT_EQ(columns(nearest, 65482, 74330).back(), 65481u);
    EXPECT_EQ(columns(scaleNearestSteps, 65, 441)[440], 64u);
    EXPECT_EQ(columns(scaleNearestSteps, 129, 257)[129], 64u);
    for (const uint32_t ratio : {2, 3, 4}) {
        const Columns taken = columns(scaleNearestSteps, 160 * ratio, 160);
        EXPECT_EQ(taken[0], 0u);
        for (uint32_t x = 1; x < 160; ++x)
            EXPECT_EQ(taken[x], ratio * x - 1);
    }
    // The step 2 / 28672 is rounded down, so the middle column, at 14336 steps, lies just below source column
    // 1. A height that needs many bits makes the steps along both axes finer: then it lies at 1.
    EXPECT_EQ(columns(scaleNearestSteps, 2, 28672)[14336], 0u);
    Bytes tall(2 * 65535);
    tall[1] = 1;
    EXPECT_EQ(scaled(scaleNearestSteps, tall, 2, 28672, 1)[14336], 1);
    // Here the step is too small by 81 / 2^14, which adds up to more than one column.
    EXPECT_EQ(columns(scaleNearestSteps, 988, 247)[246], 4 * 246u - 2);
    // With these sizes, the step from one source column to the next can't be used in its rounded form: its
    // error would add up to many columns, or it wouldn't fit its type.
    for (const auto& [from, to] :
         {std::pair{4187u, 3279u}, {3840u, 3743u}, {5042u, 3684u}, {70000u, 33u}, {7u, 66000u}}) {
        const Columns taken = columns(scaleNearestSteps, from, to);
        for (uint32_t x = 0; x < to; ++x)
            ASSERT_NEAR(double(taken[x]), double(x) * from / to, 5) << from;
    }
    uint8_t pixel;
    EXPECT_EQ(nmbScaleDownNNu8(Bytes(65535 * 2).data(), 65535, 2, 0, &pixel, 32767, 1, 0), 1);
    EXPECT_EQ(nmbScaleu8(&pixel, 1, 1, 0, &pixel, 1, 1, 0, 3), NIMBRO_RESULT_BAD_ARGUMENT);
}

TEST_P(Scaling, BilinearMixesNeighbours)
{
    const Bytes wide{0, 25, 75, 100}, ends{0, 100};
    for (const Scale scale : {bilinear, Scale(nmbScaleDownBLu8)}) {
        EXPECT_EQ(scaled(scale, ends, 2, 4, 1), wide);
        EXPECT_EQ(scaled(scale, {77}, 1, 5, 5), Bytes(25, 77));
        EXPECT_EQ(scaled(scale, {1, 1, 0, 0, 1, 0, 1, 1}, 4, 2, 1),
                  (Bytes{1, 1})); // 0.75 and 0.5, both rounded up
        const Bytes src = noise(37 * 23);
        EXPECT_EQ(scaled(scale, src, 37, 37, 23), src);
    }
}

TEST_P(Scaling, AreasCountPartsOfPixels)
{
    EXPECT_EQ(scaled(area, {0, 30, 90}, 3, 2, 1), (Bytes{10, 70}));
    EXPECT_EQ(scaled(area, {1, 2, 3, 4}, 2, 6, 4),
              (Bytes{1, 1, 1, 2, 2, 2, 1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4, 4, 3, 3, 3, 4, 4, 4}));
    EXPECT_EQ(scaled(area, {1, 2, 5, 7, 9, 1}, 2, 1, 3), (Bytes{2, 6, 5}));
}

// All threads share a pool of 32 scratch buffers, so a call may take only one.
TEST_P(Scaling, EveryInterpolationTakesOneScratchBuffer)
{
    nmbMemInit();
    const Bytes src = noise(200 * 30);
    for (const Scale scale : {nearest, bilinear, area})
        for (const auto& [width, height] : {std::pair(170u, 20u), {210u, 40u}}) {
            const Bytes expected = scaled(scale, src, 200, width, height);
            std::vector<void*> held(31);
            for (void*& buffer : held)
                buffer = nmbGetScratchBufferAligned_(1, 16);
            EXPECT_EQ(scaled(scale, src, 200, width, height), expected);
            for (void* buffer : held)
                nmbReleaseScratchBuffer_(buffer);
        }
    nmbMemDeInit();
}

TEST(ScalingSizes, PixelsMayCoverMillions)
{
    // The sum of 17 million white pixels doesn't fit 32 bits.
    EXPECT_EQ(scaled(area, Bytes(8401 * 4101, 255), 8401, 2, 1), (Bytes{255, 255}));
}

TEST_P(Scaling, WhiteStaysWhite)
{
    const std::pair<uint32_t, uint32_t> sizes[] = {{1920, 1000}, {4000, 3001}, {1080, 1077},  {720, 719},
                                                   {64, 5921},   {97, 96},     {5, 7},        {8, 3},
                                                   {1, 9},       {31, 1},      {20000, 15400}};
    for (const Scale scale : {nearest, bilinear, area, Scale(nmbScaleDownBLu8)})
        for (const auto& [from, to] : sizes) {
            EXPECT_EQ(scaled(scale, Bytes(from * 7, 255), from, to, 5), Bytes(to * 5, 255))
                << from << " to " << to;
            EXPECT_EQ(scaled(scale, Bytes(from * 7, 255), 7, 9, to), Bytes(to * 9, 255))
                << from << " to " << to;
        }
    EXPECT_EQ(scaled(area, Bytes(128 * 17, 255), 128, 16, 1), Bytes(16, 255)) << "sums of 16 bits";
    EXPECT_EQ(scaled(area, Bytes(1024 * 256, 255), 1024, 1024, 1), Bytes(1024, 255)) << "only high blocks";
    // In larger images, rounded weights add up to more or less than 1. White may become darker by a level,
    // but mustn't wrap around to black.
    const Bytes wide = scaled(area, Bytes(70001 * 3, 255), 70001, 70701, 2);
    EXPECT_GE(*std::min_element(wide.begin(), wide.end()), 254);
    // Positions are added up in floats. Rounding errors let the last column of the result cover 17/256 of
    // source column 33521, which gives it the weight 17/256 * 516846 / 33616 = 1.021. The next source column
    // gets the difference to 1: -0.021.
    Bytes edge(33616);
    edge[33521] = 100;
    EXPECT_EQ(scaled(area, edge, 33616, 516846, 1).back(), 102);
    edge[33521] = 0;
    edge[33522] = 255;
    EXPECT_EQ(scaled(area, edge, 33616, 516846, 1).back(), 0);
    // With so many columns, a float can't hold the index of the last one and rounds it up past the end.
    EXPECT_EQ(scaled(nmbScaleDownBLu8, Bytes(16777220, 255), 16777220, 15099498, 1).back(), 255);
}

TEST_P(Scaling, PolyphaseIsCubicConvolution)
{
    const Scale sharp = nmbScaleUpPolyu8;
    EXPECT_EQ(scaled(sharp, {0, 100}, 2, 4, 1), (Bytes{0, 20, 80, 107}));
    EXPECT_EQ(scaled(sharp, {0, 0, 255, 255}, 4, 8, 1), (Bytes{0, 0, 0, 52, 203, 255, 255, 255}));
    EXPECT_EQ(scaled(sharp, {0, 100, 100, 200}, 2, 4, 4),
              (Bytes{0, 19, 74, 100, 13, 40, 100, 127, 73, 100, 160, 187, 100, 127, 187, 214}));
    const Bytes src = noise(37 * 23);
    EXPECT_EQ(scaled(sharp, src, 37, 37, 23), src);
    for (const uint32_t size : {7, 8, 22, 700})
        EXPECT_EQ(scaled(sharp, Bytes(7 * 7, 255), 7, size, size), Bytes(size * size, 255));
    Bytes pairs(12);
    nmbScaleUpPolyInterleaveu8(Bytes{10, 200, 20, 210, 30, 220}.data(), 3, 1, 0, pairs.data(), 6, 1, 0);
    EXPECT_EQ(pairs, (Bytes{9, 199, 12, 202, 17, 207, 23, 213, 28, 218, 31, 221}));
}

TEST(ScalingVariants, AgreeForAnySizes)
{
    std::minstd_rand random;
    const auto size = [&] { return uint32_t(1 + random() % (random() % 4 ? 60 : 300)); };
    for (int round = 0; round < 400; ++round) {
        const uint32_t wide = round % 20 ? 1 : 16; // some rows are long enough for rounding errors to add up
        uint32_t fromWidth = wide * size(), fromHeight = size();
        const bool isWhole = round % 20 == 1; // enlarges by whole factors
        uint32_t width = isWhole ? fromWidth * (1 + random() % 5) : wide * size(),
                 height = isWhole ? fromHeight * (1 + random() % 5) : size();
        const uint32_t times = 2 + round / 10 % 2 * 2;
        if (round % 10 == 2) { // enlarges to exactly 2 or 4 times the size
            width = times * fromWidth;
            height = times * fromHeight;
        } else if (round % 10 == 3) { // reduces to exactly 1/2 or 1/4 of the size
            fromWidth = times * width;
            fromHeight = times * height;
        } else if (round % 10 == 0) { // reduces to exactly 3/4 or 3/8
            const uint32_t across = wide * size(), down = size();
            fromWidth = 2 * times * across;
            fromHeight = 2 * times * down;
            width = 3 * across;
            height = 3 * down;
        }
        const Bytes src = noise(fromWidth * fromHeight, round);
        for (const Scale scale :
             {nearest, bilinear, area, Scale(nmbScaleDownBLu8), Scale(scaleNearestSteps)}) {
            nmbSetOperationMode(nmbModePortable);
            const Bytes expected = scaled(scale, src, fromWidth, width, height);
            nmbSetOperationMode(nmbModeVector);
            const Bytes result = scaled(scale, src, fromWidth, width, height);
            // If only one axis is reduced, the variants add up the covered areas in a different order.
            const int tolerance = scale == area && (fromWidth > width) != (fromHeight > height);
            for (size_t i = 0; i < result.size(); ++i)
                ASSERT_NEAR(result[i], expected[i], tolerance)
                    << fromWidth << " x " << fromHeight << " to " << width << " x " << height;
        }
    }
    nmbSetOperationMode(nmbModePortable);
}

// ---- The Gaussian kernel

TEST_P(Scaling, GaussiansKeepConstantsAndRamps)
{
    for (const uint32_t width : {2, 4, 6, 18, 20, 22, 38, 40, 64, 600})
        for (const uint32_t height : {2, 4, 10}) {
            SCOPED_TRACE(std::to_string(width) + " x " + std::to_string(height));
            Bytes half(width * height / 4), twice(width * height * 4);
            for (const uint8_t value : {1, 200, 255}) {
                const Bytes flat(width * height, value);
                nmbScaleDownBy2Gaussian5x5u8(flat.data(), width, height, half.data());
                EXPECT_EQ(half, Bytes(half.size(), value));
                nmbScaleUpBy2Gaussian5x5u8(flat.data(), width, height, twice.data());
                EXPECT_EQ(twice, Bytes(twice.size(), value));
            }
            if (width > 64)
                continue;
            Bytes ramp(width * height);
            for (uint32_t i = 0; i < ramp.size(); ++i)
                ramp[i] = static_cast<uint8_t>(i % width * 4);
            nmbScaleDownBy2Gaussian5x5u8(ramp.data(), width, height, half.data());
            for (uint32_t x = 1; x + 1 < width / 2; ++x)
                EXPECT_EQ(half[(height / 2 - 1) * width / 2 + x], 8 * x);
            nmbScaleUpBy2Gaussian5x5u8(ramp.data(), width, height, twice.data());
            for (uint32_t x = 2; x + 2 < 2 * width; ++x)
                EXPECT_EQ(twice[(2 * height - 1) * 2 * width + x], 2 * x);
        }
}

TEST_P(Scaling, GaussiansMeetTheirBordersAsTheyShould)
{
    // One bright pixel in the corner shows how weights outside the image are left out. Along an axis its
    // weight is 6 of 6 + 4 + 1 for the first pixel of the result, and 1 of 1 + 4 + 6 + 4 for the second.
    Bytes src(4 * 4), half(4), twice(16);
    src[0] = 121;
    nmbScaleDownBy2Gaussian5x5u8(src.data(), 4, 4, half.data());
    EXPECT_EQ(half, (Bytes{36, 4, 4, 1}));
    nmbScaleUpBy2Gaussian5x5u8(Bytes{10, 20, 30, 40}.data(), 2, 2, twice.data());
    EXPECT_EQ(twice[0], 18);
    EXPECT_EQ(twice[15], 40);
    // A single pixel is its own neighbour.
    nmbScaleUpBy2Gaussian5x5u8(Bytes{77}.data(), 1, 1, twice.data());
    EXPECT_EQ(Bytes(twice.begin(), twice.begin() + 4), Bytes(4, 77));

    // Floats are added in a fixed order: in 6 + (2^24 + 1) the 1 is rounded away, in (6 + 2^24) + 1 it isn't.
    std::vector<float> column(16 * 8), sums(8 * 4);
    column[2 * 16 + 2] = column[4 * 16 + 2] = 1;
    column[3 * 16 + 2] = 1 << 22;
    nmbScaleDownBy2Gaussian5x5f32(column.data(), 16, 8, sums.data());
    EXPECT_EQ(sums[8 + 2] * 256, (1 << 24) + 6);
}

// ---- All functions with one noisy picture, compared with weighted sums in double precision

// The weight of source pixel k in pixel i of the result, along one axis. Beyond the border, k < 0 and k >=
// src stand for the repeated outermost pixel.
using Weight = double (*)(double i, double k, double src, double dst);

double cubic(double distance)
{
    const double d = std::abs(distance);
    return d < 1 ? 1 + d * d * (1.5 * d - 2.5) : d < 2 ? 2 + d * (-4 + d * (2.5 - 0.5 * d)) : 0;
}

constexpr Weight boxes = [](double i, double k, double src, double dst) {
    return double(k >= 0 && k < src && std::floor(k * dst / src) == i);
};
constexpr Weight centres = [](double i, double k, double src, double dst) {
    return double(std::floor((i + 0.5) * src / dst) == k);
};
constexpr Weight corners = [](double i, double k, double src, double dst) {
    return double(std::floor(i * src / dst) == k);
};
constexpr Weight neighbours = [](double i, double k, double src, double dst) {
    return std::max(0., 1 - std::abs((i + 0.5) * src / dst - 0.5 - k));
};
constexpr Weight covered = [](double i, double k, double src, double dst) {
    return std::max(0., std::min(k + 1, (i + 1) * src / dst) - std::max(k, i * src / dst));
};
constexpr Weight sharp = [](double i, double k, double src, double dst) {
    return cubic(k - std::round(((i + 0.5) * src / dst - 0.5) * 32) / 32);
};
constexpr Weight threeToTwo = [](double i, double k, double, double) {
    const int block = int(i) / 2, corner = 3 * block + int(i) % 2 * 2;
    return k == corner ? 3. : double(k == 3 * block + 1);
};
constexpr Weight halving = [](double i, double k, double src, double) {
    const double weights[] = {6, 4, 1}, distance = std::abs(k - 2 * i);
    return k < 0 || k >= src || distance > 2 ? 0 : weights[int(distance)];
};
constexpr Weight doubling = [](double i, double k, double, double) {
    const double distance = std::abs(2 * k - i);
    if (k < 0) // mirrored, which doubles the weight of pixel 1 where i == 0
        return 0.;
    return distance == 0 ? 6. : distance == 1 ? 4. : distance == 2 ? 1. + (i == 0) : 0.;
};

template <auto scale>
void toFixedSize(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                 uint32_t, uint32_t, uint32_t dstStride)
{
    scale(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void halveFloats(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t, uint8_t* dst,
                 uint32_t dstWidth, uint32_t dstHeight, uint32_t)
{
    const std::vector<float> from(src, src + srcWidth * srcHeight);
    std::vector<float> to(dstWidth * dstHeight);
    nmbScaleDownBy2Gaussian5x5f32(from.data(), srcWidth, srcHeight, to.data());
    std::transform(to.begin(), to.end(), dst, [](float x) { return uint8_t(x + 0.5f); });
}

TEST_P(Scaling, EveryPixelIsMadeOfTheRightOnes)
{
    const struct {
        const char* name;
        Scale scale;
        Weight weight;
        uint32_t width, height, channels = 1;
        double tolerance = 1;
    } rows[] = {
        {"by 2", toFixedSize<nmbScaleDownBy2u8_v2>, boxes, 12, 6},
        {"by 4", toFixedSize<nmbScaleDownBy4u8_v2>, boxes, 6, 3},
        {"3 to 2", toFixedSize<nmbScaleDown3To2u8>, threeToTwo, 16, 8},
        {"whole ratios", nmbScaleDownu8_v2, boxes, 8, 2},
        {"boxes", nmbScaleDownMNu8, boxes, 7, 5},
        {"boxes of pairs", nmbScaleDownMNInterleaveu8, boxes, 7, 5, 2, 2.5},
        {"nearest", nearest, centres, 7, 17},
        {"nearest from the corner", scaleNearestSteps, corners, 17, 7},
        {"bilinear", bilinear, neighbours, 17, 5},
        {"bilinear in integers", nmbScaleDownBLu8, neighbours, 7, 19},
        {"area", area, covered, 7, 5},
        {"area, wider", area, covered, 31, 5},
        {"area, higher", area, covered, 7, 17},
        {"sharp", nmbScaleUpPolyu8, sharp, 31, 41, 1, 2},
        {"Gaussian halving", toFixedSize<nmbScaleDownBy2Gaussian5x5u8_v2>, halving, 12, 6},
        {"of floats", halveFloats, halving, 12, 6},
        {"Gaussian doubling", toFixedSize<nmbScaleUpBy2Gaussian5x5u8_v2>, doubling, 48, 24},
    };
    constexpr int srcWidth = 24, srcHeight = 12;
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        Bytes src = noise(srcWidth * srcHeight * row.channels), dst(row.width * row.height * row.channels);
        for (uint8_t& pixel : src)
            pixel = uint8_t(64 + pixel / 2); // 64 to 191: cubic filters overshoot
        row.scale(src.data(), srcWidth, srcHeight, 0, dst.data(), row.width, row.height, 0);
        for (uint32_t i = 0; i < dst.size(); ++i) {
            const uint32_t x = i / row.channels % row.width, y = i / row.channels / row.width;
            double sum = 0, weights = 0;
            for (int v = -3; v < srcHeight + 3; ++v)
                for (int u = -3; u < srcWidth + 3; ++u) {
                    const double weight =
                        row.weight(x, u, srcWidth, row.width) * row.weight(y, v, srcHeight, row.height);
                    const int at =
                        std::clamp(v, 0, srcHeight - 1) * srcWidth + std::clamp(u, 0, srcWidth - 1);
                    sum += weight * src[uint32_t(at) * row.channels + i % row.channels];
                    weights += weight;
                }
            ASSERT_NEAR(dst[i], sum / weights, row.tolerance) << x << ", " << y;
        }
    }
}

// Results that depend on the order of calculation and on rounding
TEST_P(Scaling, RoundingFollowsTheRules)
{
    const struct {
        const char* name;
        Scale scale;
        Bytes src;
        struct {
            uint32_t srcWidth, srcHeight, width, height;
        } size;
        Bytes expected;
    } rows[] = {
        {"chroma sums start at 0 for each row of the result",
         nmbScaleDownMNInterleaveu8,
         {10, 100, 20, 110, 40, 130, 60, 150, 80, 170},
         {1, 5, 1, 2},
         {24, 114, 70, 160}},
        {"enlarged chroma lies lower",
         nmbScaleUpPolyInterleaveu8,
         {0, 0, 100, 200, 100, 200},
         {1, 3, 1, 6},
         {0, 0, 0, 0, 8, 17, 65, 131, 105, 209, 104, 209}},
        {"a position just before a pixel is rounded to it",
         nmbScaleUpPolyu8,
         {0, 100, 200},
         {3, 1, 5, 1},
         {0, 33, 100, 167, 206}},
        {"only half the size in both directions is the mean of blocks",
         bilinear,
         {0, 100, 200, 40, 10, 20, 30, 40, 250, 0, 0, 250},
         {4, 3, 2, 2},
         {41, 99, 98, 103}},
        {"pixels between four others are rounded",
         toFixedSize<nmbScaleUpBy2Gaussian5x5u8_v2>,
         {0, 10, 30, 61},
         {2, 2, 4, 4},
         {11, 15, 21, 23, 20, 25, 33, 36, 33, 40, 51, 55, 38, 46, 57, 61}},
        {"only columns reduced",
         area,
         {65, 7, 19, 45, 89, 10, 1, 10, 54, 17},
         {5, 2, 2, 3},
         {33, 57, uint8_t(vector ? 19 : 20), 44, 6, 30}},
        {"only rows reduced",
         area,
         {80, 29, 47, 20, 57, 42},
         {2, 3, 3, 2},
         {69, uint8_t(vector ? 48 : 47), 26, 54, 44, 35}},
        {"borders have their own weights", halveFloats, Bytes(8, 100), {4, 2, 2, 1}, {100, 100}},
    };
    for (const auto& row : rows) {
        const auto [srcWidth, srcHeight, width, height] = row.size;
        Bytes dst(row.expected.size());
        row.scale(row.src.data(), srcWidth, srcHeight, 0, dst.data(), width, height, 0);
        EXPECT_EQ(dst, row.expected) << row.name;
    }

    // The positions of rows are calculated in double precision, unlike those of columns.
    Bytes stripes(409);
    for (size_t i = 1; i < stripes.size(); i += 2)
        stripes[i] = 255;
    EXPECT_EQ(scaled(nmbScaleDownBLu8, stripes, 1, 1, 815)[32], 48);
}

// ---- Pyramids

TEST_P(Scaling, PyramidsHalveLevelByLevel)
{
    const Bytes base = noise(64 * 48);
    nmbPyramidLevel_v2 levels[4] = {};
    ASSERT_EQ(nmbPyramidAllocate_v2(levels, 64, 48, 64, 1, 4, 0), 0);
    EXPECT_EQ(levels[0].data, nullptr);
    ASSERT_EQ(nmbPyramidCreateu8_v2(base.data(), 64, 48, 0, 4, levels), 0);
    EXPECT_EQ(levels[0].data, base.data());
    EXPECT_EQ(levels[0].stride, 64u);
    for (uint32_t i = 1; i < 4; ++i) {
        EXPECT_EQ(levels[i].width, 64u >> i);
        EXPECT_EQ(levels[i].height, 48u >> i);
        Bytes expected(levels[i].width * levels[i].height);
        nmbScaleDownBy2Gaussian5x5u8(static_cast<uint8_t*>(levels[i - 1].data), 128u >> i, 96u >> i,
                                     expected.data());
        EXPECT_EQ(memcmp(levels[i].data, expected.data(), expected.size()), 0);
    }
    EXPECT_EQ(nmbPyramidCreateu8_v2(base.data(), 64, 40, 0, 5, levels), -1); // 40 can't be halved so often
    EXPECT_EQ(nmbPyramidCreateu8_v2(base.data(), 64, 48, 0, 40, levels), -1);
    nmbPyramidDelete_v2(levels, 4, 1);

    // Pyramids of floats: the function with strides, which are in bytes, and the one without
    const std::vector<float> floats(base.begin(), base.end());
    std::vector<float> half(32 * 24);
    nmbScaleDownBy2Gaussian5x5f32(floats.data(), 64, 48, half.data());
    ASSERT_EQ(nmbPyramidAllocate_v2(levels, 64, 48, 0, 4, 2, 0), 0);
    ASSERT_EQ(nmbPyramidCreatef32_v2(floats.data(), 64, 48, 0, 2, levels), 0);
    EXPECT_EQ(levels[1].stride, 128u);
    EXPECT_EQ(memcmp(levels[1].data, half.data(), 4 * half.size()), 0);
    nmbPyramidLevel packed[2] = {{}, {levels[1].data, 0, 0}};
    Bytes expected(32 * 24);
    nmbScaleDownBy2Gaussian5x5u8(base.data(), 64, 48, expected.data());
    ASSERT_EQ(nmbPyramidCreateu8(base.data(), 64, 48, 2, packed), 0);
    EXPECT_EQ(memcmp(packed[1].data, expected.data(), expected.size()), 0);
    nmbPyramidDelete_v2(levels, 2, 1);
}

// Levels that are too small for a gradient aren't written. The first level without memory ends the pyramid.
template <class T>
void expectGradientsOfLevels(int32_t (*create)(const nmbPyramidLevel*, nmbPyramidLevel*, nmbPyramidLevel*,
                                               uint32_t))
{
    std::vector<uint8_t> image(17 * 9);
    for (uint32_t i = 0; i < image.size(); ++i)
        image[i] = uint8_t(i % 17 * 2 + i / 17 * 3);
    std::vector<uint8_t> half(8 * 4, 7);
    std::vector<T> dx(17 * 9, 99), dy(17 * 9, 99), halfDx(8 * 4, 99), halfDy(8 * 4, 99), last(4 * 2, 99);
    const nmbPyramidLevel images[4] = {{image.data(), 17, 9}, {half.data(), 0, 0}, {half.data(), 0, 0}, {}};
    nmbPyramidLevel dxs[4] = {{dx.data(), 0, 0}, {halfDx.data(), 0, 0}, {last.data(), 0, 0}, {}};
    nmbPyramidLevel dys[4] = {{dy.data(), 0, 0}, {halfDy.data(), 0, 0}, {last.data(), 0, 0}, {}};
    EXPECT_EQ(create(images, dxs, dys, 0), 0);
    EXPECT_EQ(dxs[0].width, 0u);
    EXPECT_EQ(create(images, dxs, dys, 4), -1);
    EXPECT_EQ(dx[17 + 1], T(2));
    EXPECT_EQ(dy[7 * 17 + 15], T(3));
    EXPECT_EQ(dy[7 * 17 + 16], T(99));
    EXPECT_EQ(halfDx[8 + 1], T(0));
    EXPECT_EQ(last, std::vector<T>(4 * 2, 99));
    EXPECT_EQ(dxs[2].width, 4u);
    EXPECT_EQ(dys[3].height, 1u);
    EXPECT_EQ(create(images, nullptr, dys, 1), -1);
}

TEST_P(Scaling, GradientPyramidsDifferentiateEveryLevel)
{
    expectGradientsOfLevels<int8_t>(nmbPyramidSobelGradientCreatei8);
    expectGradientsOfLevels<int16_t>(nmbPyramidSobelGradientCreatei16);
    expectGradientsOfLevels<float>(nmbPyramidSobelGradientCreatef32);
}

TEST(Pyramids, ThatGetNoMemoryCanStillBeDeleted)
{
    void* const wild = reinterpret_cast<void*>(8);
    nmbPyramidLevel levels[4] = {{wild, 1, 1}, {wild, 1, 1}, {wild, 1, 1}, {wild, 1, 1}};
    EXPECT_EQ(nmbPyramidAllocate(levels, 1 << 17, 1 << 17, 4, 4, 0), -1); // level 1 alone would take 16 GB
    EXPECT_EQ(levels[0].data, wild);
    nmbPyramidDelete(levels, 4, 1);
    EXPECT_EQ(nmbPyramidAllocate(levels, 10, 6, 4, 3, 1), 0);
    EXPECT_EQ(levels[2].width, 2u);
    EXPECT_EQ(levels[2].height, 1u);
    nmbPyramidDelete(levels, 3, 0);
    CapturedLog log("E nimbro_lib_log: ");
    nmbPyramidDelete(levels, 3, 4);
    EXPECT_EQ(log.take().size(), 1u);
}

TEST(Pyramids, HaveRoomForTheStrideOfTheirBase)
{
    nmbPyramidLevel_v2 level = {};
    ASSERT_EQ(nmbPyramidAllocate_v2(&level, 64, 4000, 4096, 1, 1, 1), 0);
    memset(level.data, 1, 4096 * 4000);
    nmbPyramidDelete_v2(&level, 1, 0);
}

} // namespace
