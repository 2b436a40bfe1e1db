#include "colour/functions.h"
#include "nimbro.h"
#include "tests/fakes.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>
#include <random>
#include <utility>

namespace {

using Bytes = std::vector<uint8_t>;

// An image in any of the layouts, with packed rows, filled with 7. Behind the last row of each chroma plane
// is a byte that doesn't belong to it.
struct Image {
    Image(int sampling, bool pairs, uint32_t width, uint32_t height)
        : columns(sampling == 444 ? width : (width + 1) / 2),
          rows(sampling == 420 ? (height + 1) / 2 : height), step(pairs ? 2 : 1),
          rowBytes(pairs && sampling != 444 ? width : columns * step), Y(width * height, 7),
          Cb(rowBytes * rows + 1, 7), Cr(pairs ? 0 : Cb.size(), 7)
    {
    }

    // Null for the Cr that a row of pairs lacks in an odd last column.
    uint8_t* sample(int component, uint32_t x, uint32_t y)
    {
        const uint32_t at = step * x + (step == 2 ? component : 0);
        return at >= rowBytes ? nullptr : &(component && step == 1 ? Cr : Cb)[y * rowBytes + at];
    }

    uint32_t columns, rows, step, rowBytes;
    Bytes Y, Cb, Cr;
    Bytes& C = Cb;
};

struct Conversion {
    const char* name;
    int from;
    bool fromPairs;
    int to;
    bool toPairs;
    void (*run)(Image& src, Image& dst, uint32_t srcWidth, uint32_t srcHeight);
};

constexpr bool Planar = false, PseudoPlanar = true;
#define PLANES_Planar(image) image.Y.data(), image.Cb.data(), image.Cr.data()
#define PLANES_PseudoPlanar(image) image.Y.data(), image.C.data()
#define PACKED_Planar 0, 0, 0
#define PACKED_PseudoPlanar 0, 0
const Conversion conversions[] = {
#define NMB_LAYOUT(id, function, from, fromChroma, to, toChroma)                                             \
    {#function,                                                                                              \
     from,                                                                                                   \
     fromChroma,                                                                                             \
     to,                                                                                                     \
     toChroma,                                                                                               \
     [](Image& src, Image& dst, uint32_t width, uint32_t height) {                                           \
         function(PLANES_##fromChroma(src), width, height, PACKED_##fromChroma, PLANES_##toChroma(dst),      \
                  PACKED_##toChroma);                                                                        \
     }},
#include "colour/layouts.def"
};

// Sample x of an upsampled row: 3/4 of the nearest sample and 1/4 of the next one.
int interpolated(const std::vector<int>& row, uint32_t x)
{
    const size_t left = x ? (x - 1) / 2 : 0, right = std::min<size_t>((x + 1) / 2, row.size() - 1);
    const int near = row[x / 2], far = row[x % 2 ? right : left];
    return (3 * near + far + 2) / 4;
}

TEST(YCbCrLayouts, KeepEverySampleWhereItBelongs)
{
    std::minstd_rand random;
    for (const Conversion& conversion : conversions)
        for (const auto& [width, height] :
             {std::pair{1u, 1u}, {2u, 2u}, {3u, 5u}, {8u, 3u}, {15u, 75u}, {37u, 4u}, {64u, 7u}}) {
            SCOPED_TRACE(std::string(conversion.name) + " " + std::to_string(width) + " x " +
                         std::to_string(height));
            Image src(conversion.from, conversion.fromPairs, width, height);
            Image dst(conversion.to, conversion.toPairs, width, height);
            for (Bytes* plane : {&src.Y, &src.Cb, &src.Cr})
                for (uint8_t& sample : *plane)
                    sample = random() >> 8;
            conversion.run(src, dst, width, height);
            EXPECT_EQ(dst.Y, src.Y);
            EXPECT_EQ(dst.Cb.back(), 7) << "wrote past the chroma";

            const bool same = (conversion.from == 444) == (conversion.to == 444);
            const bool nothingToSplit =
                width == 1 && same && conversion.from != 444 && conversion.fromPairs && !conversion.toPairs;
            for (int component : {0, 1})
                for (uint32_t y = 0; y < dst.rows; ++y) {
                    const uint32_t luma = conversion.to == 420 ? 2 * y : y;
                    std::vector<int> row;
                    for (uint32_t x = 0; x < src.columns; ++x) {
                        const uint8_t* sample =
                            src.sample(component, x, conversion.from == 420 ? luma / 2 : luma);
                        row.push_back(sample ? *sample : x ? row.back() : 128);
                    }
                    for (uint32_t x = 0; x < dst.columns; ++x)
                        if (const uint8_t* sample = dst.sample(component, x, y))
                            ASSERT_EQ(*sample, nothingToSplit           ? 7
                                               : same                   ? row[x]
                                               : conversion.from == 444 ? row[2 * x]
                                               : conversion.fromPairs != conversion.toPairs
                                                   ? row[x / 2]
                                                   : interpolated(row, x))
                                << "component " << component << ", column " << x << ", row " << y;
                }
        }
}

TEST(YCbCrLayouts, LeaveLumaInPlace)
{
    Bytes luma(4 * 9), cb(2 * 2), cr(2 * 2);
    const Bytes chroma = {1, 2, 3, 4, 5, 6, 7, 8};
    std::iota(luma.begin(), luma.end(), 0);
    const Bytes before = luma;
    nmbColorYCbCr420PseudoPlanarToYCbCr420Planaru8(luma.data(), chroma.data(), 4, 4, 9, 4, luma.data(),
                                                   cb.data(), cr.data(), 4, 2, 2);
    EXPECT_EQ(luma, before);
    EXPECT_EQ(cb, (Bytes{1, 3, 5, 7}));
    EXPECT_EQ(cr, (Bytes{2, 4, 6, 8}));
}

// Chroma of 4:2:0 at the end of a buffer can be converted to 4:2:2 that fills the whole buffer.
TEST(YCbCrLayouts, RepeatRowsWithinABuffer)
{
    Bytes luma(2 * 8), chroma = {0, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8};
    nmbColorYCbCr420PseudoPlanarToYCbCr422PseudoPlanaru8(luma.data(), &chroma[8], 2, 8, 0, 0, luma.data(),
                                                         chroma.data(), 0, 0);
    EXPECT_EQ(chroma, (Bytes{1, 2, 1, 2, 3, 4, 3, 4, 5, 6, 5, 6, 7, 8, 7, 8}));

    // Two planes with rows of two bytes: Cb goes to the first half, Cr to the second.
    luma.resize(4 * 8);
    chroma.assign(16, 0);
    for (uint8_t i = 0; i < 16; ++i)
        chroma.push_back(i);
    nmbColorYCbCr420PlanarToYCbCr422Planaru8(luma.data(), &chroma[16], &chroma[24], 4, 8, 0, 0, 0,
                                             luma.data(), chroma.data(), &chroma[16], 0, 0, 0);
    EXPECT_EQ(chroma, (Bytes{0, 1, 0, 1, 2,  3,  2,  3,  4,  5,  4,  5,  6,  7,  6,  7,
                             8, 9, 8, 9, 10, 11, 10, 11, 12, 13, 12, 13, 14, 15, 14, 15}));
}

// Another thread may change the operation mode while an image is converted: each row must be converted by the
// kernel to which the exported pointer points by then.
TEST(YCbCrLayouts, LookForTheKernelInEveryRow)
{
    static std::vector<uint32_t> counts;
    const auto portable = inmb_yuv_deinterleave_cbcr_;
    inmb_yuv_deinterleave_cbcr_ = [](const uint8_t*, uint32_t n, uint8_t*, uint8_t*) {
        counts.push_back(n);
        inmb_yuv_deinterleave_cbcr_ = inmb_yuv_deinterleave_cbcrC;
    };
    Bytes luma(6 * 4), chroma(6 * 2, 9), cb(3 * 2), cr(3 * 2);
    nmbColorYCbCr420PseudoPlanarToYCbCr420Planaru8(luma.data(), chroma.data(), 6, 4, 0, 0, luma.data(),
                                                   cb.data(), cr.data(), 0, 0, 0);
    EXPECT_EQ(std::exchange(counts, {}), std::vector<uint32_t>{3});
    EXPECT_EQ(cb, (Bytes{0, 0, 0, 9, 9, 9}));
    inmb_yuv_deinterleave_cbcr_ = portable;
}

struct Upsampling {
    decltype(nmbUpsample2Du8)* run;
    uint32_t components, acrossBy, downBy;
};

TEST(Upsampling, KeepsALinearRampLinear)
{
    for (const Upsampling& by : {Upsampling{nmbUpsampleHorizontalu8, 1, 2, 1},
                                 {nmbUpsampleVerticalu8, 1, 1, 2},
                                 {nmbUpsample2Du8, 1, 2, 2},
                                 {nmbUpsampleHorizontalInterleavedu8, 2, 2, 1},
                                 {nmbUpsampleVerticalInterleavedu8, 2, 1, 2},
                                 {nmbUpsample2DInterleavedu8, 2, 2, 2}})
        for (const auto& [width, height] : {std::pair{1u, 1u}, {2u, 3u}, {5u, 2u}, {19u, 4u}}) {
            // Neighbours differ by 4 across and by 16 down, so that interpolated values are whole numbers.
            // The second component falls where the first rises.
            const auto value = [width = width, height = height](int component, double x, double y) {
                const double rise = 4 * std::clamp(x, 0., width - 1.) + 16 * std::clamp(y, 0., height - 1.);
                return component ? 250 - rise : rise;
            };
            const uint32_t n = by.components;
            Bytes src, dst(n * width * by.acrossBy * height * by.downBy);
            for (uint32_t y = 0; y < height; ++y)
                for (uint32_t i = 0; i < n * width; ++i)
                    src.push_back(value(i % n, i / n, y));
            by.run(src.data(), width, height, 0, dst.data(), 0);
            // New samples lie a quarter of a step beside the old ones.
            const auto place = [](uint32_t i, uint32_t factor) { return factor == 2 ? i / 2. - 0.25 : i; };
            const uint32_t row = n * width * by.acrossBy;
            for (uint32_t i = 0; i < dst.size(); ++i)
                ASSERT_EQ(dst[i], value(i % n, place(i % row / n, by.acrossBy), place(i / row, by.downBy)))
                    << width << " x " << height << " at " << i;
        }
}

TEST(Upsampling, RoundsHalvesUp)
{
    Bytes across(4), down(4);
    const Bytes src = {1, 2};
    nmbUpsampleHorizontalu8(src.data(), 2, 1, 0, across.data(), 0);
    nmbUpsampleVerticalu8(src.data(), 1, 2, 0, down.data(), 0);
    EXPECT_EQ(across, (Bytes{1, 1, 2, 2}));
    EXPECT_EQ(down, across);
}

TEST(ChromaPlanes, SwapAndSplitPairs)
{
    const Bytes pairs = {1, 2, 3, 4, 5, 6};
    Bytes swapped(6), first(3), second(3), merged(6);
    nmbColorCbCrSwapu8(pairs.data(), 3, 1, 0, swapped.data(), 0);
    EXPECT_EQ(swapped, (Bytes{2, 1, 4, 3, 6, 5}));
    nmbDeinterleaveu8(pairs.data(), 3, 1, 0, first.data(), 0, second.data(), 0);
    nmbInterleaveu8(second.data(), first.data(), 3, 1, 0, 0, merged.data(), 0);
    EXPECT_EQ(merged, swapped);
}

TEST(ChromaPlanes, LeaveTheFourthByteOfAPixel)
{
    const Bytes pixels = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    Bytes luma(3), halfLuma(3), chroma(3);
    yuva_to_yC(pixels.data(), luma.data(), 3);
    EXPECT_EQ(luma, (Bytes{1, 5, 9}));
    yuva_to_yyuvC(pixels.data(), halfLuma.data(), chroma.data(), 3);
    EXPECT_EQ(halfLuma, (Bytes{1, 5, 0}));
    EXPECT_EQ(chroma, (Bytes{2, 3, 0}));
}

TEST(Chroma, LogsWhatItRejects)
{
    CapturedLog log("E nimbro_lib_log: Assertion failed @");
    nmbColorYCbCr444PlanarToYCbCr422Planaru8({}, {}, {}, 0, 0, 0, 0, 0, {}, {}, {}, 0, 0, 0);
    nmbColorYCbCr444PseudoPlanarToYCbCr422PseudoPlanaru8({}, {}, 0, 0, 0, 0, {}, {}, 0, 0);
    nmbColorYCbCr420PlanarToYCbCr420PseudoPlanaru8({}, {}, {}, 0, 0, 0, 0, 0, {}, {}, 0, 0);
    nmbColorCbCrSwapu8({}, 0, 0, 0, {}, 0);
    nmbUpsampleVerticalu8({}, 0, 0, 0, {}, 0);
    nmbUpsampleHorizontalu8({}, 0, 0, 0, {}, 0);
    nmbUpsample2Du8({}, 0, 0, 0, {}, 0);
    nmbUpsampleVerticalInterleavedu8({}, 0, 0, 0, {}, 0);
    nmbUpsampleHorizontalInterleavedu8({}, 0, 0, 0, {}, 0);
    nmbUpsample2DInterleavedu8({}, 0, 0, 0, {}, 0);
    nmbDeinterleaveu8({}, 0, 0, 0, {}, 0, {}, 0);
    nmbInterleaveu8({}, {}, 0, 0, 0, 0, {}, 0);
    const std::vector<std::string> lines = {
        "nmbColorYCbCr444PlanarToYCbCr422Planaru8: srcY && srcCb && srcCr && dstY && dstCb && dstCr && "
        "srcWidth && srcHeight && ( srcYStride == 0 || srcYStride >= srcWidth ) && ( srcCbStride == 0 || "
        "srcCbStride >= srcWidth ) && ( srcCrStride == 0 || srcCrStride >= srcWidth ) && ( dstYStride == 0 "
        "|| dstYStride >= srcWidth ) && ( dstCbStride == 0 || dstCbStride >= ((srcWidth+1)/2) ) && ( "
        "dstCrStride == 0 || dstCrStride >= ((srcWidth+1)/2) )\n",
        "nmbColorYCbCr444PseudoPlanarToYCbCr422PseudoPlanaru8: srcY && srcC && dstY && dstC && srcWidth && "
        "srcHeight && ( srcYStride == 0 || srcYStride >= srcWidth ) && ( srcCStride == 0 || srcCStride >= "
        "(srcWidth*2) ) && ( dstYStride == 0 || dstYStride >= srcWidth ) && ( dstCStride == 0 || dstCStride "
        ">= srcWidth )\n",
        "nmbColorYCbCr420PlanarToYCbCr420PseudoPlanaru8: srcY && srcCb && srcCr && dstY && dstC && srcWidth "
        "&& srcHeight && ( srcYStride == 0 || srcYStride >= srcWidth ) && ( srcCbStride == 0 || srcCbStride "
        ">= ((srcWidth+1)/2) ) && ( srcCrStride == 0 || srcCrStride >= ((srcWidth+1)/2) ) && ( dstYStride == "
        "0 || dstYStride >= srcWidth ) && ( dstCStride == 0 || dstCStride >= srcWidth )\n",
        "nmbColorCbCrSwapu8: src && dst && (srcStride >= srcWidth*2) && (dstStride >= srcWidth*2)\n",
        "nmbUpsampleVerticalu8: src && srcWidth && srcHeight && dst && (srcStride >= srcWidth) && (dstStride "
        ">=srcWidth)\n",
        "nmbUpsampleHorizontalu8: src && srcWidth && srcHeight && dst && (srcStride >= srcWidth) && "
        "(dstStride >= (2 * srcWidth))\n",
        "nmbUpsample2Du8: src && srcWidth && srcHeight && dst && (srcStride >= srcWidth) && (dstStride >=(2 "
        "* srcWidth))\n",
        "nmbUpsampleVerticalInterleavedu8: src && srcWidth && srcHeight && dst && (srcStride >= srcWidth * "
        "2) && (dstStride >=srcWidth * 2)\n",
        "nmbUpsampleHorizontalInterleavedu8: src && srcWidth && srcHeight && dst && (srcStride >= srcWidth * "
        "2) && (dstStride >= srcWidth * 4)\n",
        "nmbUpsample2DInterleavedu8: src && srcWidth && srcHeight && dst && (srcStride >= srcWidth * 2) && "
        "(dstStride >= srcWidth * 4)\n",
        "nmbDeinterleaveu8: src && dst0 && dst1 && srcWidth && srcHeight && (srcStride == 0 || srcStride >= "
        "srcWidth*2) && (dst0Stride == 0 || dst0Stride >= srcWidth) && (dst1Stride == 0 || dst1Stride >= "
        "srcWidth)\n",
        "nmbInterleaveu8: src0 && src1 && dst && imageWidth && imageHeight && (src0Stride >= imageWidth) && "
        "(src1Stride >= imageWidth) && (dstStride >= imageWidth*2)\n"};
    EXPECT_EQ(log.take(), lines);
}

TEST(Chroma, AcceleratorsNeedAlignedImages)
{
    constexpr uint32_t layoutId = nmb::idOf<nmbColorYCbCr420PlanarToYCbCr422Planaru8C>,
                       swapId = nmb::idOf<nmbColorCbCrSwapu8C>, dsp = NIMBRO_IMPL_DSP, gpu = NIMBRO_IMPL_GPU;
    alignas(16) uint8_t image[32];
    const auto layout = [&](const uint8_t* luma, uint32_t width, uint32_t stride) {
        return [=, &image] {
            nmbColorYCbCr420PlanarToYCbCr422Planaru8(luma, image, image, width, 0, 0, 0, stride, image, image,
                                                     image, 0, 0, 0);
        };
    };
    const auto swap = [&](const uint8_t* src, uint32_t width, uint32_t height) {
        return [=] { nmbColorCbCrSwapu8(src, width, height, 0, nullptr, 0); };
    };
    EXPECT_EQ(variantOf(layoutId, gpu, layout(image, 8, 8)), 'G');
    EXPECT_EQ(variantOf(layoutId, dsp, layout(image, 8, 8)), 'K');
    EXPECT_EQ(variantOf(layoutId, dsp, layout(image + 8, 8, 8)), 'C');
    EXPECT_EQ(variantOf(layoutId, gpu, layout(image, 12, 8)), 'C');
    EXPECT_EQ(variantOf(layoutId, gpu, layout(image, 8, 12)), 'C');
    EXPECT_EQ(variantOf(swapId, dsp, swap(image + 8, 640, 40)), 'K');
    EXPECT_EQ(variantOf(swapId, dsp, swap(image, 644, 40)), 'C') << "a width with bit 2 set";
    EXPECT_EQ(variantOf(swapId, dsp, swap(image, 720, 39)), 'C') << "too low";
    EXPECT_EQ(variantOf(swapId, gpu, swap(image + 8, 640, 40)), 'C');
}

} // namespace
