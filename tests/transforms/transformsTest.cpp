#include "tests/bothVariants.h"

#include "nimbro.h"
#include "transforms/exported.h"
#include "transforms/functions.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numeric>
#include <random>

namespace {

using Bytes = std::vector<uint8_t>;
using Shorts = std::vector<int16_t>;

Bytes noise(size_t size, unsigned seed = 1)
{
    std::minstd_rand random(seed);
    Bytes bytes(size);
    for (uint8_t& byte : bytes)
        byte = static_cast<uint8_t>(random() >> 8);
    return bytes;
}

template <class A, class B>
int largestDifference(const A& a, const B& b)
{
    EXPECT_EQ(a.size(), b.size());
    int largest = 0;
    for (size_t i = 0; i < a.size(); ++i)
        largest = std::max(largest, std::abs(a[i] - b[i]));
    return largest;
}

class Transforms : public BothVariants {};
IN_BOTH_VARIANTS(Transforms);

// ---- Cosine transforms

double basis(size_t frequency, size_t place)
{
    return (frequency ? 1 : std::sqrt(0.5)) / 2 *
           std::cos(double(2 * place + 1) * double(frequency) * M_PI / 16);
}

TEST_P(Transforms, CosineTransformFollowsItsDefinition)
{
    Bytes image = noise(24 * 16);
    for (size_t i = 0; i < image.size(); ++i) // the lower three blocks: flat, smooth, and a checkerboard
        if (const size_t x = i % 24, y = i / 24; y >= 8)
            image[i] = static_cast<uint8_t>(x < 8 ? 77 : x < 16 ? x * y : (x + y) % 2 * 255);
    Shorts coefficients(image.size());
    nmbDCTu8(image.data(), 24, 16, 0, coefficients.data(), 0);
    for (size_t i = 0; i < image.size(); ++i) {
        const size_t u = i % 8, left = i % 24 - u, v = i / 24 % 8, top = i / 24 - v;
        double sum = 0;
        for (size_t p = 0; p < 64; ++p)
            sum += (image[(top + p / 8) * 24 + left + p % 8] - 128) * basis(v, p / 8) * basis(u, p % 8);
        ASSERT_NEAR(coefficients[i], sum - (vector ? 0.6 : 0), vector ? 0.8 : 0.65) << i;
    }
    Bytes back(image.size());
    nmbIDCTs16(coefficients.data(), 24, 16, 0, back.data(), 0);
    EXPECT_LE(largestDifference(back, image), vector ? 5 : 1); // the vector variant rounds down twice
}

TEST_P(Transforms, CosineTransformRoundsAsItsBlocksTell)
{
    const auto block = [](auto sample) {
        Bytes samples(64);
        for (size_t i = 0; i < 64; ++i)
            samples[i] = static_cast<uint8_t>(sample(i / 8, i % 8));
        Shorts out(64);
        nmbDCTu8(samples.data(), 8, 8, 0, out.data(), 0);
        return out;
    };
    Shorts expected(64);
    expected[0] = vector ? -225 : -224;
    EXPECT_EQ(block([](auto, auto) { return 100; }), expected);
    if (vector) {
        const int sequence[] = {0, 37, 74, 111, 148, 185, 222, 3};
        EXPECT_EQ(block([&](size_t, size_t x) { return sequence[x]; })[5], 179);
        EXPECT_EQ(block([&](size_t y, size_t) { return sequence[y]; })[40], 180);
        const Shorts corner = block([](size_t y, size_t x) { return y + x ? 0 : 255; });
        EXPECT_EQ((Shorts{corner[0], corner[1], corner[8], corner[9], corner[63]}),
                  (Shorts{-993, 44, 44, 61, 2}));
    } else {
        const Shorts ramp = block([](size_t, size_t x) { return x * 16; });
        EXPECT_EQ(Shorts(ramp.begin(), ramp.begin() + 8), (Shorts{-576, -291, 0, -30, 0, -9, 0, -2}));
    }

    const auto rowOf = [](int16_t coefficient, size_t place) {
        Shorts coefficients(64);
        coefficients[place] = coefficient;
        Bytes out(64);
        nmbIDCTs16(coefficients.data(), 8, 8, 0, out.data(), 0);
        return Bytes(out.begin(), out.begin() + 8);
    };
    EXPECT_EQ(rowOf(30000, 0), Bytes(8, 255));
    EXPECT_EQ(rowOf(-1024, 0), Bytes(8, 0));
    EXPECT_EQ(rowOf(4, 0), vector ? (Bytes{128, 129, 128, 129, 128, 129, 128, 129}) : Bytes(8, 129));
    EXPECT_EQ(rowOf(200, 1), (Bytes{163, 157, 148, 135, 121, 108, 99, 93}));
}

TEST_P(Transforms, CosineTransformCompletesBlocksWithTheLastPixels)
{
    const uint32_t width = 13, height = 11;
    const Bytes image = noise(width * height);
    Bytes whole(16 * 16);
    for (uint32_t i = 0; i < whole.size(); ++i)
        whole[i] = image[std::min(i / 16, height - 1) * width + std::min(i % 16, width - 1)];
    Shorts expected(16 * 16), coefficients(16 * 16);
    nmbDCTu8(whole.data(), 16, 16, 0, expected.data(), 0);
    std::fill(expected.begin() + 16 * height, expected.end(), int16_t(0));
    nmbDCTu8(image.data(), width, height, 0, coefficients.data(), 0);
    EXPECT_EQ(coefficients, expected);

    std::fill(coefficients.begin(), coefficients.end(), int16_t(0));
    nmbDCTu8(image.data(), width, height, 0, coefficients.data(), 26);
    EXPECT_EQ(coefficients, Shorts(16 * 16)); // a row of 26 bytes has no room for whole blocks

    Bytes back(16 * 16, 7);
    nmbIDCTs16(coefficients.data(), 12, 8, 0, back.data(), 0); // incomplete blocks are refused
    nmbIDCTs16(coefficients.data(), 8, 12, 0, back.data(), 0);
    EXPECT_EQ(back, Bytes(16 * 16, 7));
}

// ---- Wavelets

template <class To, class From>
using Transform = void (*)(const From*, uint32_t, uint32_t, uint32_t, To*, uint32_t);

template <class To, class From>
std::vector<To> run(Transform<To, From> transform, const std::vector<From>& from, uint32_t width)
{
    std::vector<To> to(from.size());
    transform(from.data(), width, uint32_t(from.size()) / width, 0, to.data(), 0);
    return to;
}

template <class T>
std::vector<T> turned(const std::vector<T>& image, uint32_t width)
{
    const size_t height = image.size() / width;
    std::vector<T> out(image.size());
    for (size_t i = 0; i < image.size(); ++i)
        out[i % width * height + i / width] = image[i];
    return out;
}

TEST_P(Transforms, WaveletsHaveTheirWeights)
{
    const Bytes four = {10, 20, 30, 40};
    EXPECT_EQ(run(nmbDWTHaaru8, four, 2), (Shorts{49, -10, -20, 0}));
    EXPECT_EQ(run(nmbIDWTHaars16, Shorts{49, -10, -20, 0}, 2), four);
    EXPECT_EQ(run(nmbDWTHaaru8, Bytes{255, 255, 255}, 3), (Shorts{511, 511, 0}));

    // Transforms samples as two equal rows: the transform of the columns then only multiplies by sqrt(2).
    const auto line = [](const Shorts& samples) {
        Shorts rows = samples;
        rows.insert(rows.end(), samples.begin(), samples.end());
        return run(nmbDWT53Tabs16, rows, uint32_t(samples.size()));
    };
    const Shorts ramp = line({100, 200, 300, 400, 500, 600, 700, 800});
    const Shorts expected = {141, 424, 707, 1025, 0, 0, 0, 71};
    for (size_t i = 0; i < 8; ++i)
        EXPECT_NEAR(ramp[i], expected[i] * M_SQRT2, 1.5) << i;
    EXPECT_EQ(run(nmbDWT53Tabs16, Shorts(35, 100), 7)[0], 199);

    // Where results overflow, the vector variant saturates and the portable one wraps.
    EXPECT_EQ(run(nmbDWT53Tabs16, Shorts(16, 32767), 4)[0] == 32767, vector);
    EXPECT_EQ(run(nmbIDWTHaars16, Shorts{600, 0, 0, 0}, 2), Bytes(4, 255));
    EXPECT_EQ(run(nmbIDWTHaars16, Shorts{-600, 0, 0, 0}, 2), Bytes(4, 0));
    // Sums of two coefficients wrap in the vector variant, however narrow the image is.
    for (const uint32_t width : {2u, 15u, 16u, 33u})
        for (const auto transform : {nmbIDWTHaars16, nmbIDWTHaarTransposes16})
            EXPECT_EQ(run(transform, Shorts(width, 20000), width)[0], vector ? 0 : 255) << width;
}

TEST_P(Transforms, WaveletsOfAnySizeLeadBack)
{
    for (const uint32_t width : {1, 2, 3, 4, 5, 6, 7, 16, 17, 35, 64, 75})
        for (const uint32_t height : {1, 2, 3, 4, 5, 6, 7, 16, 17, 34}) {
            SCOPED_TRACE(testing::Message() << width << " x " << height);
            const Bytes image = noise(width * height);
            const Shorts haar = run(nmbDWTHaaru8, image, width);
            EXPECT_EQ(run(nmbDWTHaarTransposeu8, image, width), turned(haar, width));
            EXPECT_EQ(run(nmbDWTHarrTransposeu8, image, width), turned(haar, width));
            const Bytes back = run(nmbIDWTHaars16, haar, width);
            EXPECT_LE(largestDifference(back, image), 2);
            EXPECT_EQ(run(nmbIDWTHaarTransposes16, haar, width), turned(back, width));
            EXPECT_EQ(run(nmbIDWTHarrTransposes16, haar, width), turned(back, width));

            Shorts deep(image.begin(), image.end());
            for (int16_t& sample : deep)
                sample = static_cast<int16_t>(sample * 50 - 6000);
            const Shorts bands = run(nmbDWT53Tabs16, deep, width);
            const Shorts samples = run(nmbIDWT53Tabs16, bands, width);
            EXPECT_LE(largestDifference(samples, deep), 3);
            if (height > 1) {
                EXPECT_EQ(run(nmbDWT53TabTransposes16, deep, width), turned(bands, width));
                EXPECT_EQ(run(nmbIDWT53TabTransposes16, bands, width), turned(samples, width));
            }
            Shorts place = deep;
            nmbDWT53Tabs16(place.data(), width, height, 0, place.data(), 0);
            EXPECT_EQ(place, bands) << "in place";
            nmbIDWT53Tabs16(place.data(), width, height, 0, place.data(), 0);
            EXPECT_EQ(place, samples) << "in place";
        }
}

// If another library has replaced the routine interleaves16, it is called for each row and column, and the
// result stays the same.
TEST_P(Transforms, WaveletLinesAreMergedByTheKernel)
{
    static std::vector<uint32_t> merged;
    Shorts bands(15);
    for (size_t i = 0; i < 15; ++i)
        bands[i] = static_cast<int16_t>(i < 2 ? 300 : 60 - int(i) * 7);
    const auto haar = run(nmbIDWTHaars16, bands, 5);
    const auto leGall = run(nmbIDWT53TabTransposes16, bands, 5);

    auto* const kernel = interleaves16_;
    interleaves16_ = [](const int16_t* a, const int16_t* b, uint32_t n, int16_t* out) {
        merged.push_back(n);
        interleaves16C(a, b, n, out);
    };
    // The pairs of coefficients in each of 3 rows, then in each of 5 columns.
    const std::vector<uint32_t> expected = {2, 2, 2, 1, 1, 1, 1, 1};
    EXPECT_EQ(run(nmbIDWTHaars16, bands, 5), haar);
    EXPECT_EQ(std::exchange(merged, {}), expected);
    EXPECT_EQ(run(nmbIDWT53TabTransposes16, bands, 5), leGall);
    EXPECT_EQ(std::exchange(merged, {}), expected);
    interleaves16_ = kernel;
}

// ---- Fourier transforms

TEST_P(Transforms, FourierTransformFollowsItsDefinition)
{
    for (const uint32_t width : {1, 2, 4, 8, 16, 32, 64})
        for (const uint32_t height : {1, 2, 4, 8, 16}) {
            SCOPED_TRACE(testing::Message() << width << " x " << height);
            const Bytes image = noise(width * height, width + height);
            std::vector<std::complex<float>> spectrum(image.size());
            const auto floats = reinterpret_cast<float*>(spectrum.data());
            ASSERT_EQ(nmbFFTu8(image.data(), width, height, 0, floats, 0), NIMBRO_RESULT_OK);
            for (uint32_t i = 0; i < image.size(); ++i) {
                std::complex<double> sum = 0;
                for (uint32_t p = 0; p < image.size(); ++p) {
                    const double turns = double(i % width * (p % width)) / width +
                                         double(i / width) * double(p / width) / height;
                    sum += std::polar(double(image[p]), -2 * M_PI * turns);
                }
                ASSERT_LE(std::abs(sum - std::complex<double>(spectrum[i])), 2.5) << i;
            }
            Bytes back(image.size());
            ASSERT_EQ(nmbIFFTf32(floats, 2 * width, height, 0, back.data(), 0), NIMBRO_RESULT_OK);
            EXPECT_LE(largestDifference(back, image), 1);
        }
}

TEST_P(Transforms, FourierTransformLeadsBackFromAnySize)
{
    for (const auto& [width, height] : {std::pair(4096, 2), {2, 4096}, {512, 64}, {64, 256}, {1024, 1}}) {
        const Bytes image = noise(size_t(width * height));
        std::vector<float> spectrum(image.size() * 2);
        Bytes back(image.size());
        ASSERT_EQ(nmbFFTu8(image.data(), width, height, 0, spectrum.data(), 0), NIMBRO_RESULT_OK);
        EXPECT_NEAR(spectrum[0], std::accumulate(image.begin(), image.end(), 0.),
                    double(image.size()) / 2e5 + 1);
        ASSERT_EQ(nmbIFFTf32(spectrum.data(), 2 * width, height, 0, back.data(), 0), NIMBRO_RESULT_OK);
        EXPECT_LE(largestDifference(back, image), 1) << width << " x " << height;
    }
    float spectrum[64];
    uint8_t image[64] = {};
    EXPECT_EQ(nmbFFTu8(image, 8192, 1, 0, spectrum, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbFFTu8(image, 1, 8192, 0, spectrum, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbFFTu8(image, 3, 2, 0, spectrum, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbIFFTf32(spectrum, 16384, 1, 0, image, 0), NIMBRO_RESULT_BAD_ARGUMENT);
}

TEST_P(Transforms, SpectrumMayHoldAnyNumbers)
{
    const auto levels = [](float first, float second) {
        const float spectrum[] = {first, 0, second, 0};
        Bytes out(2);
        nmbIFFTf32(spectrum, 4, 1, 0, out.data(), 0);
        return out;
    };
    EXPECT_EQ(levels(200.9f, 100.9f), (Bytes{150, 50}));
    EXPECT_EQ(levels(201, 0), (Bytes{101, 101}));
    EXPECT_EQ(levels(1e30f, 0), (Bytes{255, 255}));
    EXPECT_EQ(levels(-1e30f, -1e30f), (Bytes{0, 0}));
    EXPECT_EQ(levels(NAN, 100), (Bytes{50, 0}));
}

TEST(Fft, VariantsAgreeToTheBit)
{
    for (const uint32_t width : {4, 8, 16, 32, 64, 128, 256}) {
        const uint32_t height = 2048 / width;
        SCOPED_TRACE(testing::Message() << width << " x " << height);
        const Bytes image = noise(2048);
        std::vector<float> spectrum(2 * 2048), other(2 * 2048);
        nmbFFTu8C(image.data(), width, height, width, spectrum.data(), 8 * width);
        nmbFFTu8V(image.data(), width, height, width, other.data(), 8 * width);
        EXPECT_EQ(spectrum, other);

        std::minstd_rand random(1);
        for (const float largest : {40.f, 400.f, 4000.f, 40000.f, 4e6f}) { // the last ones saturate
            for (float& part : spectrum)
                part = (float(random() % 2001) / 1000 - 1) * largest;
            Bytes portable(2048), vector(2048);
            nmbIFFTf32C(spectrum.data(), 2 * width, height, 8 * width, portable.data(), width);
            nmbIFFTf32V(spectrum.data(), 2 * width, height, 8 * width, vector.data(), width);
            EXPECT_EQ(portable, vector) << largest;
        }
    }
}

#ifndef __ARM_NEON // the emulator takes 11 s, and the processor makes no difference
// With more than 2^23 pixels, sums don't fit in 31 bits: values are scaled down on the way. The variants
// share that code, so one is enough.
TEST(Fft, LeadsBackFromTheLargestImage)
{
    constexpr uint32_t size = 4096;
    Bytes image(size * size), back(image.size());
    for (size_t i = 0; i < image.size(); ++i)
        image[i] = uint8_t(i % size / 16);
    std::vector<float> spectrum(2 * image.size());
    ASSERT_EQ(nmbFFTu8V(image.data(), size, size, size, spectrum.data(), 8 * size), NIMBRO_RESULT_OK);
    EXPECT_NEAR(spectrum[0], 127.5 * size * size, 1000);
    ASSERT_EQ(nmbIFFTf32V(spectrum.data(), 2 * size, size, 8 * size, back.data(), size), NIMBRO_RESULT_OK);
    EXPECT_LE(largestDifference(back, image), 1);
}
#endif

TEST(Fft, TablesTurnAsTheyShould)
{
    const std::vector<uint32_t> first(Wtwiddles, Wtwiddles + 6);
    EXPECT_EQ(first, (std::vector<uint32_t>{0x00007fff, 0x80000000, 0x80000000, 0x80000000, 0xa57ea57e,
                                            0x5a82a57e}));
    EXPECT_EQ(Wtwiddles2[0], 0x7fff0000u);
    EXPECT_EQ(Wtwiddles2[512], 0x5a825a82u);
    EXPECT_EQ(Wtwiddles2[1024], 0x00007fffu);
    EXPECT_EQ(COSSINTABLE[128], 0x7fff0000u);
    EXPECT_EQ(COSSINTABLE[256], 0x00008000u);
    EXPECT_EQ(bitrev(6, 3), 3u);
    EXPECT_EQ(fix2float(-3, 1), -1.5f);
    EXPECT_EQ(min1(-3, 1), -3);
    EXPECT_EQ(max1(-3, 1), 1);

    const std::vector<int32_t> values = {1, 2, 30, 40, 500, 600, 7000, 8000};
    std::vector<int32_t> p = values;
    Radix4BTFLYsc32(p.data());
    EXPECT_EQ(p, (std::vector<int32_t>{7531, 8642, -7429, 6462, -7469, -8558, 7371, -6538}));
    p = values;
    Radix4BTFLYqv3sc32(p.data());
    EXPECT_EQ(p, (std::vector<int32_t>{7531, 8642, -6462, -7429, -7469, -8558, 6538, 7371}));
    Radix2BTFLYsc32(p.data());
    EXPECT_EQ((std::vector<int32_t>(p.begin(), p.begin() + 4)),
              (std::vector<int32_t>{1069, 1213, 13993, 16071}));
}

// ---- Edges in wavelet bands

TEST_P(Transforms, EdgesKeepTheirHighFrequencies)
{
    Shorts map(36, 400);
    for (size_t i = 0; i < 9; ++i)
        map[i / 3 * 6 + i % 3] = i % 3 == 2 ? 100 : 0;
    const Shorts untouched = map;
    nmbEdgeWeightings16(map.data(), 6, 6, 0, 8192, 0, 1000, 1000, 20);
    EXPECT_EQ(map, untouched);
    nmbEdgeWeightings16(map.data(), 6, 6, 0, 8192, 1000, 1000, 1000, 20);
    const Shorts upper = {0, 0, 100, 100, 198, 100}, lower = {100, 100, 100, 100, 149, 100};
    for (size_t y = 0; y < 6; ++y)
        EXPECT_EQ(Shorts(map.begin() + y * 6, map.begin() + (y + 1) * 6), y < 3 ? upper : lower) << y;

    // With low frequencies of 16384, the smoothed ones (above + 2 * low + below) need more than 16 bits.
    map.assign(16, 400);
    for (size_t y = 0; y < 2; ++y)
        map[4 * y] = 0, map[4 * y + 1] = 16384;
    nmbEdgeWeightings16(map.data(), 4, 4, 0, 8192, 1000, 1000, 1000, 20);
    EXPECT_EQ(Shorts(map.begin(), map.begin() + 4), (Shorts{0, 16384, 344, 100}));
}

TEST_P(Transforms, FlatPartsLoseHighFrequenciesUpToALimit)
{
    // In odd sizes, the bands at the right and below have a row or column more than the diagonal one. It
    // stays as it is.
    for (const uint32_t size : {2, 3, 7, 38}) {
        const uint32_t low = size - size / 2;
        Shorts map(size * size, 5), expected = map;
        for (uint32_t i = 0; i < map.size(); ++i) {
            const uint32_t x = i % size, y = i / size;
            if (x < low && y < low)
                continue;
            map[i] = x % 2 ? -100 : 7;
            const bool isWeighted = x % low < size / 2 && y % low < size / 2;
            const int lost = x >= low && y >= low ? 20 : 10;
            expected[i] = static_cast<int16_t>(!isWeighted ? map[i] : x % 2 ? lost - 100 : 4);
        }
        nmbEdgeWeightings16(map.data(), size, size, 0, 16384, 1, 10, 20, 0);
        EXPECT_EQ(map, expected) << size;
    }
}

TEST_P(Transforms, EdgesBetweenUnevenRowsAreWeighted)
{
    Shorts map(4 * 5, 500);
    const int16_t low[] = {0, 0, 40, 40, 200, 200};
    for (size_t i = 0; i < 6; ++i)
        map[i / 2 * 4 + i % 2] = low[i];
    nmbEdgeWeightings16(map.data(), 4, 5, 0, 8192, 1000, 1000, 1000, 20);
    EXPECT_EQ(Shorts(map.end() - 8, map.end()), (Shorts{174, 174, 149, 149, 320, 320, 223, 223}));
}

TEST_P(Transforms, WeightsMayBeAnyNumbers)
{
    struct Arguments {
        uint32_t base;
        int32_t cap;
        uint32_t limit, gain;
        int16_t positive; // the result for a high frequency of 300 at an edge of strength 400
    };
    for (const auto& [base, cap, limit, gain, positive] : {Arguments{32768, 1000, 1000, 0, 300},
                                                           {40000, 1000, 1000, 0, 366},
                                                           {8192, INT32_MAX, 1000, 100, 441},
                                                           {32768, -100, 1000, 100, 208},
                                                           {8192, 100, 70000, 0, 75}})
        for (const uint32_t width : {4, 20}) {
            Shorts map(width * 4, 300);
            for (uint32_t i = 0; i < width; ++i)
                map[i / (width / 2) * width + i % (width / 2)] = i % (width / 2) ? 100 : 0;
            map[width / 2 + 1] = -300;
            nmbEdgeWeightings16(map.data(), width, 4, 0, base, cap, limit, limit, gain);
            EXPECT_EQ(map[width / 2], positive) << base << ", " << width;
            EXPECT_LT(map[width / 2 + 1], 0) << base << ", " << width;
        }
}

} // namespace
