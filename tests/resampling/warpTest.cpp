#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include "nimbro.h"
#include "resampling/exported.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>
#include <sys/mman.h>
#include <tuple>

namespace {

using Bytes = std::vector<uint8_t>;

// Random pixels that end at a page without access, so that reading beyond them crashes
class Image {
public:
    Image(uint32_t width, uint32_t height, uint32_t channels = 1)
        : width(width), height(height), size(width * height * channels)
    {
        const size_t whole = (size + page - 1) / page * page;
        start = static_cast<uint8_t*>(
            mmap(nullptr, whole + page, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
        mprotect(start + whole, page, PROT_NONE);
        data = start + whole - size;
        std::minstd_rand random(width + height);
        for (size_t i = 0; i < size; ++i)
            data[i] = static_cast<uint8_t>(random() >> 8);
    }
    ~Image() { munmap(start, (size + page - 1) / page * page + page); }
    Image(const Image&) = delete;

    Bytes bytes() const { return Bytes(data, data + size); }

    const uint32_t width, height;
    const size_t size;
    uint8_t* data;

private:
    static constexpr size_t page = 65536;
    uint8_t* start;
};

class Warps : public BothVariants {};
IN_BOTH_VARIANTS(Warps);

// A quarter turn: pixel (x, y) of the result is source pixel (y, height - 1 - x).
Bytes turned(const Image& src)
{
    Bytes result(src.size);
    for (uint32_t y = 0; y < src.width; ++y)
        for (uint32_t x = 0; x < src.height; ++x)
            result[y * src.height + x] = src.data[(src.height - 1 - x) * src.width + y];
    return result;
}

TEST_P(Warps, QuarterTurnsMoveWholePixels)
{
    const Image src(53, 37);
    const float last = 36, matrix[] = {0, 1, 0, -1, 0, last}, projection[] = {0, 1, 0, -1, 0, last, 0, 0, 1};
    const Bytes expected = turned(src);
    for (const nmbInterpolationType interpolation : {NIMBRO_INTERP_NEAREST, NIMBRO_INTERP_BILINEAR}) {
        Bytes dst(src.size);
        std::vector<uint32_t> border(2 * 53);
        EXPECT_EQ(nmbTransformAffineClippedu8_v2(src.data, 53, 37, 0, matrix, dst.data(), 37, 53, 0,
                                                 border.data(), interpolation),
                  0);
        EXPECT_EQ(dst, expected);
        for (uint32_t y = 0; y < 53; ++y)
            EXPECT_EQ(std::make_pair(border[2 * y], border[2 * y + 1]), std::make_pair(0u, 37u));

        std::vector<float> mapX(src.size), mapY(src.size);
        for (uint32_t i = 0; i < src.size; ++i) {
            mapX[i] = static_cast<float>(i / 37);
            mapY[i] = last - static_cast<float>(i % 37);
        }
        std::fill(dst.begin(), dst.end(), 7);
        EXPECT_EQ(nmbRemapu8(src.data, 53, 37, 0, dst.data(), 37, 53, 0, mapX.data(), mapY.data(), 0,
                             interpolation),
                  0);
        EXPECT_EQ(dst, expected);
    }
    Bytes dst(src.size);
    EXPECT_EQ(nmbWarpPerspectiveu8_v3(src.data, 53, 37, 0, dst.data(), 37, 53, 0, projection,
                                      NIMBRO_INTERP_NEAREST),
              0);
    EXPECT_EQ(dst, expected);
}

// ---- All functions with one turned and slanted picture, compared with positions in double precision

using Warp = void (*)(const uint8_t* src, const float* matrix, uint8_t* dst);
constexpr uint32_t srcWidth = 40, srcHeight = 25, dstWidth = 27, dstHeight = 34;

std::pair<double, double> placeOf(const float* m, double x, double y)
{
    const double w = m[6] * x + m[7] * y + m[8];
    return {(m[0] * x + m[1] * y + m[2]) / w, (m[3] * x + m[4] * y + m[5]) / w};
}

template <nmbInterpolationType interpolation>
void affine(const uint8_t* src, const float* matrix, uint8_t* dst)
{
    uint32_t border[2 * dstHeight];
    nmbTransformAffineClippedu8_v2(src, srcWidth, srcHeight, 0, matrix, dst, dstWidth, dstHeight, 0, border,
                                   interpolation);
}

template <nmbInterpolationType interpolation>
void perspective(const uint8_t* src, const float* matrix, uint8_t* dst)
{
    nmbWarpPerspectiveu8_v3(src, srcWidth, srcHeight, 0, dst, dstWidth, dstHeight, 0, matrix, interpolation);
}

template <class Remap>
void remap(const float* matrix, Remap&& call)
{
    std::vector<float> x(dstWidth * dstHeight), y(x.size());
    for (uint32_t i = 0; i < x.size(); ++i)
        std::tie(x[i], y[i]) = placeOf(matrix, i % dstWidth, i / dstWidth);
    call(x.data(), y.data());
}

template <nmbInterpolationType interpolation>
void remapped(const uint8_t* src, const float* matrix, uint8_t* dst)
{
    remap(matrix, [=](const float* x, const float* y) {
        nmbRemapu8(src, srcWidth, srcHeight, 0, dst, dstWidth, dstHeight, 0, x, y, 0, interpolation);
    });
}

template <auto function>
void remappedRgba(const uint8_t* src, const float* matrix, uint8_t* dst)
{
    remap(matrix, [=](const float* x, const float* y) {
        function(src, srcWidth, srcHeight, 0, dst, dstWidth, dstHeight, 0, x, y, 0);
    });
}

void perspectiveOfThree(const uint8_t* src, const float* matrix, uint8_t* dst)
{
    nmb3ChannelWarpPerspectiveu8(src, srcWidth, srcHeight, dst, dstWidth, dstHeight, matrix);
}

TEST_P(Warps, EveryPixelComesFromItsPlace)
{
    constexpr float turn[] = {0.9f, -0.6f, 11, 0.5f, 0.8f, -6, 0, 0, 1},
                    slant[] = {0.9f, -0.4f, 9, 0.5f, 0.8f, -5, 0.004f, 0.009f, 0.8f};
    const struct {
        const char* name;
        Warp warp;
        const float* matrix;
        bool isNearest;
        uint32_t channels = 1;
    } rows[] = {
        {"affine", affine<NIMBRO_INTERP_BILINEAR>, turn, false},
        {"affine, nearest", affine<NIMBRO_INTERP_NEAREST>, turn, true},
        {"perspective", perspective<NIMBRO_INTERP_BILINEAR>, slant, false},
        {"perspective, nearest", perspective<NIMBRO_INTERP_NEAREST>, slant, true},
        {"perspective of three channels", perspectiveOfThree, slant, false, 3},
        {"remap", remapped<NIMBRO_INTERP_BILINEAR>, slant, false},
        {"remap, nearest", remapped<NIMBRO_INTERP_NEAREST>, slant, true},
        {"remap of four channels", remappedRgba<nmbRemapRGBA8888BLu8>, slant, false, 4},
        {"remap of four channels, nearest", remappedRgba<nmbRemapRGBA8888NNu8>, slant, true, 4},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        const Image src(srcWidth, srcHeight, row.channels);
        Bytes dst(dstWidth * dstHeight * row.channels, 7);
        row.warp(src.data, row.matrix, dst.data());
        uint32_t inside = 0, outside = 0;
        for (uint32_t i = 0; i < dst.size(); ++i) {
            const uint32_t pixel = i / row.channels;
            const auto [x, y] = placeOf(row.matrix, pixel % dstWidth, pixel / dstWidth);
            const auto at = [&](double column, double line) {
                const auto place = uint32_t(line) * srcWidth + uint32_t(column);
                return double(src.data[place * row.channels + i % row.channels]);
            };
            // Points at the border or halfway between two pixels are left out here: they have tests of their
            // own.
            if (x < -1.5 || y < -1.5 || x > srcWidth || y > srcHeight) {
                ++outside;
                ASSERT_EQ(dst[i], 0) << i;
            } else if (x > 0.01 && y > 0.01 && x < srcWidth - 1.01 && y < srcHeight - 1.01) {
                const double right = x - std::floor(x), down = y - std::floor(y);
                if (row.isNearest) {
                    if (std::abs(right - 0.5) > 0.01 && std::abs(down - 0.5) > 0.01)
                        ASSERT_EQ(dst[i], at(x + 0.5, y + 0.5)) << i;
                } else {
                    ASSERT_NEAR(dst[i],
                                (1 - down) * ((1 - right) * at(x, y) + right * at(x + 1, y)) +
                                    down * ((1 - right) * at(x, y + 1) + right * at(x + 1, y + 1)),
                                2.01)
                        << i;
                }
                ++inside;
            }
        }
        EXPECT_GT(inside, dst.size() / 3);
        EXPECT_GT(outside, dst.size() / 20);
    }
}

TEST(WarpSizes, ThatCannotBeServedAreRefused)
{
    const float identity[] = {1, 0, 0, 0, 1, 0, 0, 0, 1}, map[16] = {};
    const Bytes src(64);
    Bytes dst(64, 7);
    CapturedLog log("E nimbro_lib_log: ");
    EXPECT_EQ(nmbRemapu8(src.data(), 4, 4, 0, dst.data(), 4, 4, 0, map, map, 4, NIMBRO_INTERP_NEAREST),
              NIMBRO_RESULT_BAD_ARGUMENT);
    // An image so wide that its rows of 3 * width bytes don't fit 32 bits
    nmb3ChannelWarpPerspectiveu8_v2(src.data(), 0x55555556, 2, 2, dst.data(), 2, 2, 0, identity);
    EXPECT_EQ(log.take().size(), 1u);
    EXPECT_EQ(dst, Bytes(64, 7));
}

TEST_P(Warps, ClippedRowsTellTheirSpans)
{
    // With steps of 40 pixels, positions from column 820 on don't fit 32 bits in Q16.
    const Image src(640, 4);
    Bytes dst(1000 * 4);
    std::vector<uint32_t> border(8);
    const float wide[] = {40, 0, 0, 0, 1, 0};
    nmbTransformAffineClippedu8(src.data, 640, 4, 0, wide, dst.data(), 1000, 4, 0, border.data());
    for (uint32_t y = 0; y < 4; ++y) {
        EXPECT_EQ(std::make_pair(border[2 * y], border[2 * y + 1]), std::make_pair(0u, 16u));
        EXPECT_EQ(dst[1000 * y + 15], src.data[640 * y + 600]);
        EXPECT_EQ(dst[1000 * y + 16], 0);
    }
    // The first column lies half a pixel outside, where the source's first column is still the nearest. The
    // last row lies too far outside.
    const float shifted[] = {1, 0, -0.5f, 0, 1, 1};
    nmbTransformAffineClippedu8_v2(src.data, 640, 4, 0, shifted, dst.data(), 1000, 4, 0, border.data(), 0);
    EXPECT_EQ(border, (std::vector<uint32_t>{0, 640, 0, 640, 0, 640, 1000, 1000}));
    EXPECT_EQ(nmbTransformAffineClippedu8_v2(src.data, 640, 4, 0, shifted, dst.data(), 1000, 4, 0,
                                             border.data(), 3),
              NIMBRO_RESULT_BAD_ARGUMENT);
    // A span's end is rounded once, its points with every step: the last one lies 1/65536 of a pixel to the
    // lower right of the source's last pixel, and gets its value.
    const Image square(1001, 1001);
    const float step = 65539 / 65536.f, start = 62540 / 65536.f,
                diagonal[] = {step, 0, start, step, 0, start};
    nmbTransformAffineClippedu8_v2(square.data, 1001, 1001, 0, diagonal, dst.data(), 1000, 1, 0,
                                   border.data(), NIMBRO_INTERP_BILINEAR);
    EXPECT_EQ(border[1], 1000u);
    EXPECT_EQ(dst[999], square.data[square.size - 1]);
}

TEST_P(Warps, PatchesMustLieInside)
{
    const Image src(21, 18);
    const float identity[] = {1, 0, 0, 1}, middle[] = {10.5f, 9};
    Bytes patch(src.size);
    EXPECT_EQ(nmbTransformAffineu8(src.data, 21, 18, middle, identity, patch.data(), 21, 18), 0);
    EXPECT_EQ(patch, src.bytes());
    const float beyond[] = {10.501f, 9}, nowhere[] = {NAN, 9};
    std::fill(patch.begin(), patch.end(), 7);
    EXPECT_EQ(nmbTransformAffineu8(src.data, 21, 18, beyond, identity, patch.data(), 21, 18), 1);
    EXPECT_EQ(nmbTransformAffineu8(src.data, 21, 18, nowhere, identity, patch.data(), 21, 18), 1);
    EXPECT_EQ(patch, Bytes(src.size, 7));

    // All but the last of these turned patches have a corner outside the source.
    const Image square(40, 40);
    const float turn[] = {0.7f, -0.7f, 0.7f, 0.7f};
    const int32_t fixedTurn[] = {45875, -45875, 45875, 45875};
    for (const auto& [x, y] : {std::pair(2, 20), {38, 20}, {20, 2}, {20, 39}, {20, 20}}) {
        const float centre[] = {float(x), float(y)};
        const int32_t fixedCentre[] = {x << 16, y << 16}, isOutside = x != y;
        EXPECT_EQ(nmbTransformAffineu8(square.data, 40, 40, centre, turn, patch.data(), 8, 8), isOutside)
            << x << ", " << y;
        EXPECT_EQ(nmbTransformAffine8x8u8(square.data, 40, 40, fixedCentre, fixedTurn, patch.data()),
                  isOutside)
            << x << ", " << y;
    }

    // A source with a single column can be sampled, too. Results are rounded down.
    const Image column(1, 5);
    const float centre[] = {0.5f, 2.5f};
    patch.resize(5);
    EXPECT_EQ(nmbTransformAffineu8(column.data, 1, 5, centre, identity, patch.data(), 1, 5), 0);
    EXPECT_EQ(patch, column.bytes());
    const Bytes four{100, 200, 50, 150};
    const float quarter[] = {0.75f, 0.5f}, down[] = {0.5f, 1.25f};
    nmbTransformAffineu8(four.data(), 2, 2, quarter, identity, patch.data(), 1, 1);
    EXPECT_EQ(patch[0], 125);
    nmbTransformAffineu8(four.data(), 2, 2, down, identity, patch.data(), 1, 1);
    EXPECT_EQ(patch[0], 62);

    // Positions are sums of steps, rounded after each one. So the last of ten columns lies slightly before
    // 36.4, and is 101 instead of 0.4 * 255 = 102.
    Bytes stripes(64 * 2);
    for (size_t i = 1; i < stripes.size(); i += 2)
        stripes[i] = 255;
    const float wide[] = {2.05f, 0, 0, 1}, between[] = {28.2f, 0.5f};
    patch.resize(10);
    nmbTransformAffineu8(stripes.data(), 64, 2, between, wide, patch.data(), 10, 1);
    EXPECT_EQ(patch[9], 101);

    // In a wide patch, the rounding errors of the steps take the last position beyond the source.
    Bytes edge(1920 * 2);
    edge[1919] = edge[3839] = 255;
    const float shrinking[] = {0.9996f, 0, 0, 1}, right[] = {960.3836f, 1};
    patch.resize(edge.size());
    ASSERT_EQ(nmbTransformAffineu8(edge.data(), 1920, 2, right, shrinking, patch.data(), 1920, 2), 0);
    EXPECT_EQ(patch[1919], 255);
}

TEST_P(Warps, EightByEightPatchesAreIntegers)
{
    const Image src(20, 16);
    const int32_t identity[] = {65536, 0, 0, 65536};
    Bytes patch(64);
    const auto take = [&](int32_t x, int32_t y, const int32_t* affine) {
        const int32_t centre[] = {x, y};
        return nmbTransformAffine8x8u8(src.data, 20, 16, centre, affine, patch.data());
    };
    // At (4, 4) the patch begins in the source's first column and row, at (16, 12) it ends in the last ones.
    for (const int32_t x : {4, 10, 16})
        for (const int32_t y : {4, 12}) {
            EXPECT_EQ(take(x << 16, y << 16, identity), 0);
            for (int32_t i = 0; i < 64; ++i)
                EXPECT_EQ(patch[i], src.data[(y - 4 + i / 8) * 20 + x - 4 + i % 8]);
        }
    EXPECT_EQ(take((4 << 16) - 1, 4 << 16, identity), 1);
    // Only 8 bits of a position's fraction are used: the others would change the result here.
    Bytes stripes(20 * 16);
    for (size_t i = 1; i < stripes.size(); i += 2)
        stripes[i] = 255;
    const int32_t between[] = {0x881FF, 8 << 16};
    EXPECT_EQ(nmbTransformAffine8x8u8(stripes.data(), 20, 16, between, identity, patch.data()), 0);
    EXPECT_EQ(patch[0], 128);
    // In 32 bits, the positions of these corners would wrap around to the inside.
    const int32_t wrapping[] = {613566757, 0, 0, 65536};
    EXPECT_EQ(take(10 << 16, 8 << 16, wrapping), 1);
}

TEST_P(Warps, PerspectiveEndsBeforeTheLastPixels)
{
    const Image src(40, 9);
    Bytes dst(src.size), expected = src.bytes();
    const float identity[] = {-2, 0, 0, 0, -2, 0, 0, 0, -2};
    for (uint32_t i = 0; i < src.size; ++i)
        if (i % 40 == 39 || i / 40 == 8)
            expected[i] = 0;
    nmbWarpPerspectiveu8(src.data, 40, 9, dst.data(), 40, 9, identity);
    EXPECT_EQ(dst, expected);
    const Image colour(40, 9, 3);
    Bytes three(colour.size);
    nmb3ChannelWarpPerspectiveu8(colour.data, 40, 9, three.data(), 40, 9, identity);
    for (uint32_t i = 0; i < colour.size; ++i)
        EXPECT_EQ(three[i], i / 3 % 40 == 39 || i / 120 == 8 ? 0 : colour.data[i]);
    // A position halfway between two pixels gives their mean, rounded down.
    const float half[] = {0.5f, 0, 0, 0, 1, 0, 0, 0, 1};
    const Bytes rows = {100, 101, 102, 100, 101, 102};
    nmbWarpPerspectiveu8(rows.data(), 3, 2, dst.data(), 5, 1, half);
    EXPECT_EQ(Bytes(dst.begin(), dst.begin() + 5), (Bytes{100, 100, 101, 101, 0}));
    // Nearest pixels need no neighbours: the last ones are taken too, but nothing to the right of them.
    nmbWarpPerspectiveu8_v3(rows.data(), 3, 2, 0, dst.data(), 5, 1, 0, identity, NIMBRO_INTERP_NEAREST);
    EXPECT_EQ(Bytes(dst.begin(), dst.begin() + 5), (Bytes{100, 101, 102, 0, 0}));
}

TEST_P(Warps, RemappedEdgesFade)
{
    const Bytes src(12 * 2, 255);
    const float x[] = {0, -0.5f, -1, 11, 11.5f, 12, NAN, 3e10f, -3e10f, 2.25f, 5}, y[11] = {};
    Bytes dst(11);
    EXPECT_EQ(nmbRemapu8(src.data(), 12, 2, 0, dst.data(), 11, 1, 0, x, y, 0, NIMBRO_INTERP_BILINEAR), 0);
    EXPECT_EQ(dst, (Bytes{255, 128, 0, 255, 128, 0, 0, 0, 0, 255, 255}));
    EXPECT_EQ(nmbRemapu8(src.data(), 12, 2, 0, dst.data(), 6, 1, 0, x, y, 0, NIMBRO_INTERP_NEAREST), 0);
    EXPECT_EQ(Bytes(dst.begin(), dst.begin() + 6), (Bytes{255, 0, 0, 255, 0, 0}));
    EXPECT_EQ(nmbRemapu8(src.data(), 12, 2, 0, dst.data(), 11, 1, 0, x, y, 0, 2),
              vector ? NIMBRO_RESULT_BAD_ARGUMENT : NIMBRO_RESULT_UNSUPPORTED);
    EXPECT_EQ(nmbRemapu8(src.data(), 12, 2, 0, dst.data(), 11, 1, 0, x, y, 0, 3), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbRemapu8(src.data(), 0, 0, 0, dst.data(), 11, 1, 0, x, y, 0, 1), 0);
    EXPECT_EQ(dst, Bytes(11));
}

// The vector variant rounds positions and results in single precision, in rows of any width.
TEST_P(Warps, RemappedPlacesAreRoundedAlikeInAnySize)
{
    const float belowHalf = 0x1.fffffep-2f;
    for (const uint32_t width : {1, 4, 5, 8, 9}) {
        SCOPED_TRACE(width);
        Bytes dst(4 * width);
        std::vector<float> x(width, belowHalf), y(width);
        const Bytes column = {10, 20};
        nmbRemapu8(column.data(), 1, 2, 0, dst.data(), width, 1, 0, y.data(), x.data(), 0,
                   NIMBRO_INTERP_NEAREST);
        EXPECT_EQ(dst[width - 1], vector ? 20 : 10);

        x[width - 1] = NAN;
        nmbRemapu8(column.data(), 1, 2, 0, dst.data(), width, 1, 0, x.data(), y.data(), 0,
                   NIMBRO_INTERP_NEAREST);
        EXPECT_EQ(dst[width - 1], vector && width % 4 == 0 ? 0 : 10);

        std::fill(x.begin(), x.end(), 0x1p-24f);
        std::fill(y.begin(), y.end(), 0.5f);
        Bytes one(2 * 2 * 4);
        std::fill_n(one.begin(), 4, uint8_t(1));
        nmbRemapRGBA8888BLu8(one.data(), 2, 2, 0, dst.data(), width, 1, 0, x.data(), y.data(), 0);
        EXPECT_EQ(dst, Bytes(4 * width, vector));
    }
}

TEST_P(Warps, RemappedColoursKeepTheirChannels)
{
    const Image src(30, 7, 4);
    std::vector<float> x(src.size / 4), y(src.size / 4);
    Bytes expected(src.size), dst(src.size);
    for (uint32_t i = 0; i < x.size(); ++i) {
        x[i] = 29 - static_cast<float>(i % 30);
        y[i] = static_cast<float>(i / 30);
        std::copy_n(src.data + 4 * (i / 30 * 30 + 29 - i % 30), 4, &expected[4 * i]);
    }
    for (const auto remap : {nmbRemapRGBA8888NNu8, nmbRemapRGBA8888BLu8}) {
        remap(src.data, 30, 7, 0, dst.data(), 30, 7, 0, x.data(), y.data(), 0);
        EXPECT_EQ(dst, expected);
        std::fill(dst.begin(), dst.end(), 7);
    }
}

TEST_P(Warps, BicubicKeepsWholePixels)
{
    const Image src(19, 12, 3);
    Bytes dst(src.size), expected = src.bytes();
    std::vector<uint32_t> border(24);
    const float identity[] = {1, 0, 0, 0, 1, 0}, shifted[] = {1, 0, 2.5f, 0, 1, 0};
    nmb3ChannelTransformAffineClippedBCu8(src.data, 19, 12, 0, identity, dst.data(), 19, 12, 0,
                                          border.data());
    for (uint32_t i = 0; i < src.size; ++i)
        if (i / 3 % 19 == 18 || (i / 57 == 11 && i / 3 % 19))
            expected[i] = 0;
    EXPECT_EQ(dst, expected);
    EXPECT_EQ(border[1], 18u);
    EXPECT_EQ(border[23], 1u);

    const Bytes grey(src.size, 100);
    nmb3ChannelTransformAffineClippedBCu8(grey.data(), 19, 12, 0, shifted, dst.data(), 19, 12, 0,
                                          border.data());
    // For the first pixel of a row, the portable variant adds up 4 x 4 taps and the vector variant 3 x 3,
    // which round differently.
    EXPECT_EQ(dst[57], vector ? 99 : 100);
    EXPECT_EQ(dst[0], 100);
    EXPECT_EQ(dst[60], 99);

    // Between black and white, the results show the weights of the kernel.
    Bytes edge(8 * 4 * 3);
    for (size_t i = 0; i < edge.size(); ++i)
        edge[i] = i / 3 % 8 < 4 ? 0 : 200;
    const float half[] = {1, 0, 0.5f, 0, 1, 0};
    nmb3ChannelTransformAffineClippedBCu8(edge.data(), 8, 4, 0, half, dst.data(), 8, 4, 0, border.data());
    const uint8_t edgeRow[] = {0, 0, 0, 107, 215, 199, 199, 0};
    for (size_t x = 0; x < 8; ++x)
        EXPECT_EQ(dst[(8 + x) * 3 + 1], edgeRow[x]) << x;
}

TEST(PatchSampler, ReadsNoNeighbourWithoutWeight)
{
    const Image src(9, 6);
    const float start[] = {0, 0}, right[] = {1, 0}, down[] = {0, 1};
    Bytes patch(src.size);
    nmbVHa1(src.data, 9, patch.data(), 9, 6, 9, start, right, down);
    EXPECT_EQ(patch, src.bytes());
}

} // namespace
