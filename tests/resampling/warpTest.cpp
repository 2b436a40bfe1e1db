#include "tests/bothVariants.h"

#include "nimbro/resampling.h"
#include "resampling/exported.h"

#include <cmath>
#include <numeric>
#include <random>
#include <sys/mman.h>

namespace {

using Bytes = std::vector<uint8_t>;

// An image that ends where memory does.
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

// A quarter turn: (x, y) of the result comes from (y, last - x).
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

TEST_P(Warps, ClippedRowsTellTheirSpans)
{
    // Wide steps, whose points leave 32 bits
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
    // Half a pixel outside is nearest to the first; nothing of the last rows is.
    const float shifted[] = {1, 0, -0.5f, 0, 1, 1};
    nmbTransformAffineClippedu8_v2(src.data, 640, 4, 0, shifted, dst.data(), 1000, 4, 0, border.data(), 0);
    EXPECT_EQ(border, (std::vector<uint32_t>{0, 640, 0, 640, 0, 640, 1000, 1000}));
    EXPECT_EQ(nmbTransformAffineClippedu8_v2(src.data, 640, 4, 0, shifted, dst.data(), 1000, 4, 0,
                                             border.data(), 3),
              NIMBRO_RESULT_BAD_ARGUMENT);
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

    // A single column, and values that are rounded down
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

    // In a wide patch, the summed positions end behind the last column.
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
    // The last column and row too
    for (const int32_t x : {4, 10, 16})
        for (const int32_t y : {4, 12}) {
            EXPECT_EQ(take(x << 16, y << 16, identity), 0);
            for (int32_t i = 0; i < 64; ++i)
                EXPECT_EQ(patch[i], src.data[(y - 4 + i / 8) * 20 + x - 4 + i % 8]);
        }
    EXPECT_EQ(take((4 << 16) - 1, 4 << 16, identity), 1);
    // Corners whose sums wrap to the inside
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
    // Half-way between two pixels, rounded down
    const float half[] = {0.5f, 0, 0, 0, 1, 0, 0, 0, 1};
    nmbWarpPerspectiveu8(Bytes{100, 101, 102, 100, 101, 102}.data(), 3, 2, dst.data(), 5, 1, half);
    EXPECT_EQ(Bytes(dst.begin(), dst.begin() + 5), (Bytes{100, 100, 101, 101, 0}));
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
    EXPECT_EQ(nmbRemapu8(src.data(), 12, 2, 0, dst.data(), 11, 1, 0, x, y, 0, 2), NIMBRO_RESULT_UNSUPPORTED);
    EXPECT_EQ(nmbRemapu8(src.data(), 12, 2, 0, dst.data(), 11, 1, 0, x, y, 0, 3), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbRemapu8(src.data(), 0, 0, 0, dst.data(), 11, 1, 0, x, y, 0, 1), 0);
    EXPECT_EQ(dst, Bytes(11));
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
    EXPECT_EQ(dst[57], vector ? 99 : 100); // the first pixel, between four or three columns
    EXPECT_EQ(dst[0], 100);
    EXPECT_EQ(dst[60], 99);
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
