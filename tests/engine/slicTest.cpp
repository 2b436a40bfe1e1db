#include "engine/segmentation/slic.h"
#include "engine/segmentation/colourModel.h"
#include "engine/segmentation/kMeans.h"

#include <algorithm>
#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <set>

using namespace TARU;

namespace {

std::vector<uint8_t> noise(size_t size)
{
    std::mt19937 random(3);
    std::vector<uint8_t> bytes(size);
    for (uint8_t& byte : bytes)
        byte = uint8_t(random());
    return bytes;
}

SlicState prepared(int32_t width, int32_t height, int32_t area, const std::vector<uint8_t>& pixels)
{
    SlicState state;
    slicSetGrid(width, height, uint32_t(4 * width), area, state);
    slicConvertToLab(pixels.data(), state.l.get(), state.a.get(), state.b.get(), state);
    return state;
}

} // namespace

TEST(Slic, ConvertsToLab)
{
    const std::vector<uint8_t> pixels = noise(4 * 40 * 30);
    const SlicState state = prepared(40, 30, 16, pixels);
    for (size_t i = 0; i < state.size(); ++i) {
        double linear[3];
        for (int c = 0; c < 3; ++c) {
            const double v = pixels[4 * i + c] / 255.0;
            linear[c] = v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4);
        }
        const auto [b, g, r] = linear;
        const auto f = [](double t) { return t > 0.008856 ? std::cbrt(t) : 7.787 * t + 16.0 / 116; };
        const double x = f((0.4124564 * r + 0.3575761 * g + 0.1804375 * b) / 0.95047);
        const double y = f(0.2126729 * r + 0.7151522 * g + 0.0721750 * b);
        const double z = f((0.0193339 * r + 0.1191920 * g + 0.9503041 * b) / 1.08883);
        ASSERT_NEAR(state.l[i], 116 * y - 16, 0.3);
        ASSERT_NEAR(state.a[i], 500 * (x - y), 0.3);
        ASSERT_NEAR(state.b[i], 200 * (y - z), 0.3);
    }
}

TEST(Slic, LaysOutItsGrid)
{
    const struct {
        int32_t width, height, area, step, columns, rows;
    } cases[] = {{640, 480, 64, 8, 80, 60},
                 {1920, 1080, 196, 14, 137, 77},
                 {100, 100, 64, 8, 12, 12},
                 {100, 100, 9, 4, 25, 25},
                 {3, 1, 16, 4, 0, 0}};
    for (const auto& [width, height, area, step, columns, rows] : cases) {
        SlicState state;
        slicSetGrid(width, height, 0, area, state);
        EXPECT_EQ((std::array{state.step, state.columns, state.rows}), (std::array{step, columns, rows}));
    }
    SlicState state;
    slicSetGrid(1920, 1080, 0, 196, state);
    std::fill_n(state.l.get(), state.size(), 0.0f);
    std::fill_n(state.a.get(), state.size(), 0.0f);
    std::fill_n(state.b.get(), state.size(), 0.0f);
    slicInitSeeds(state);
    EXPECT_EQ(state.centres[136].x, 1912);
}

// In some of the sizes the grid leaves pixels that no cluster reaches.
TEST(Slic, GivesConnectedSuperpixelsInRowOrder)
{
    const struct {
        int32_t width, height, area;
    } sizes[] = {{120, 90, 16}, {7, 200, 16}, {200, 7, 16}, {27, 50, 196},
                 {22, 22, 196}, {3, 3, 16},   {1, 1, 16}};
    for (const auto& [width, height, area] : sizes) {
        SCOPED_TRACE(std::to_string(width) + " x " + std::to_string(height));
        SlicState state = prepared(width, height, area, noise(size_t(4) * width * height));
        std::unique_ptr<int32_t[]> labels;
        const int32_t count = slicRun(state, 16, labels);
        std::vector<int32_t> pieces(count);
        std::vector<bool> seen(state.size());
        for (int32_t start = 0; start < int32_t(state.size()); ++start) {
            ASSERT_GE(labels[start], 0);
            ASSERT_LT(labels[start], count);
            if (seen[start])
                continue;
            ++pieces[labels[start]];
            std::vector<int32_t> stack{start};
            seen[start] = true;
            while (!stack.empty()) {
                const int32_t at = stack.back(), x = at % width;
                stack.pop_back();
                const auto visit = [&](bool inside, int32_t other) {
                    if (inside && !seen[other] && labels[other] == labels[at]) {
                        seen[other] = true;
                        stack.push_back(other);
                    }
                };
                visit(x > 0, at - 1);
                visit(x + 1 < width, at + 1);
                visit(at >= width, at - width);
                visit(at + width < int32_t(state.size()), at + width);
            }
        }
        EXPECT_EQ(pieces, std::vector<int32_t>(count, 1));
    }
}

TEST(Slic, FollowsEdges)
{
    // A disc on black: no superpixel may have pixels of both.
    constexpr int32_t size = 200;
    std::vector<uint8_t> pixels(4 * size * size);
    const auto inside = [](int32_t i) { return std::hypot(i % size - 90.5, i / size - 105.5) < 60; };
    for (int32_t i = 0; i < size * size; ++i)
        pixels[4 * size_t(i) + (inside(i) ? 2 : 0)] = 200;
    SlicState state = prepared(size, size, 16, pixels);
    std::unique_ptr<int32_t[]> labels;
    std::vector<int> sides(slicRun(state, 16, labels));
    for (int32_t i = 0; i < size * size; ++i)
        sides[labels[i]] |= inside(i) ? 1 : 2;
    EXPECT_EQ(std::count(sides.begin(), sides.end(), 3), 0);
}

// A device computes a part of the distances. The result stays the same, also when it fails in one of the
// iterations.
TEST(Slic, SharesItsWorkWithADevice)
{
    const std::unique_ptr<SlicGpu> gpu = slicGpuInit();
    if (!gpu)
        GTEST_SKIP() << "no OpenCL here";
    const std::vector<uint8_t> pixels = noise(4 * 80 * 60);
    const auto labelsWith = [&](SlicGpu* device, int32_t area) {
        SlicState state = prepared(80, 60, area, pixels);
        state.gpu = device;
        state.noCpuFallback = true;
        std::unique_ptr<int32_t[]> labels;
        slicRun(state, 16, labels);
        return std::vector(labels.get(), labels.get() + state.size());
    };
    static int left;
    static const OpenCl* real;
    real = openCl();
    OpenCl failing = *real;
    failing.clWaitForEvents = [](cl_uint count, const cl_event* events) {
        const cl_int error = real->clWaitForEvents(count, events);
        return --left < 0 ? CL_OUT_OF_RESOURCES : error;
    };
    static const OpenCl* used;
    used = &failing;
    const auto system = std::exchange(openCl, []() { return used; });
    const std::vector<int32_t> expected = labelsWith(nullptr, 16);
    for (const int works : {100, 3, 0}) {
        left = works;
        EXPECT_EQ(labelsWith(gpu.get(), 16), expected) << works;
        EXPECT_EQ(left < 0, works < 10);
    }
    failing.clGetDeviceIDs = [](auto...) -> cl_int { return CL_DEVICE_NOT_FOUND; };
    EXPECT_FALSE(slicGpuInit());
    openCl = system;

    // With a single cluster the device's share is 0, for which no buffer can be allocated.
    EXPECT_THROW(labelsWith(gpu.get(), 60 * 60), std::bad_alloc);
}

TEST(KMeans, SeparatesGroups)
{
    std::mt19937 random(5);
    std::vector<LabColour> samples(5000);
    for (size_t i = 0; i < samples.size(); ++i)
        for (float& value : samples[i])
            value = float(i % 5 * 20) + float(random() % 100) / 20;
    const std::vector<int32_t> labels = segKMeans(samples);
    EXPECT_EQ(std::set(labels.begin(), labels.begin() + 5).size(), 5u);
    for (size_t i = 5; i < samples.size(); ++i)
        ASSERT_EQ(labels[i], labels[i % 5]);
}

TEST(KMeans, TakesFewAndEqualSamples)
{
    EXPECT_EQ(segKMeans({{1, 2, 3}}), std::vector<int32_t>{4});
    EXPECT_EQ(segKMeans(std::vector<LabColour>(7, {1, 2, 3})), (std::vector<int32_t>{0, 0, 0, 4, 3, 2, 1}));
}

TEST(ColourModel, KnowsTheDistributionsOfItsSamples)
{
    constexpr struct {
        float mean[3], deviation[3];
        int count;
    } groups[] = {{{20, -60, 10}, {1, 2, 1}, 8000},
                  {{40, 60, -50}, {2, 2, 3}, 4000},
                  {{60, 0, 70}, {0.5f, 1, 2}, 4000},
                  {{80, -50, -60}, {3, 1, 1}, 2000},
                  {{95, 70, 60}, {1, 1, 1}, 2000}};
    // Correlates two components, so that the covariance isn't diagonal. Densities stay the same.
    const auto shear = [](LabColour& colour) { colour[1] += colour[0]; };
    std::mt19937 random(5);
    std::vector<LabColour> samples;
    for (const auto& group : groups)
        for (int i = 0; i < group.count; ++i) {
            LabColour& sample = samples.emplace_back();
            for (int c = 0; c < 3; ++c)
                sample[c] = std::normal_distribution(group.mean[c], group.deviation[c])(random);
            shear(sample);
        }
    SegColourModel model;
    model.learn(samples);
    const auto likelihood = [&](LabColour colour) {
        shear(colour);
        return model.likelihood(colour);
    };
    for (const auto& [mean, deviation, count] : groups) {
        const double highest = count / 20000. / (deviation[0] * deviation[1] * deviation[2]);
        LabColour colour{mean[0], mean[1], mean[2]};
        EXPECT_NEAR(likelihood(colour), highest, 0.1 * highest) << mean[0];
        for (int c = 0; c < 3; ++c) {
            colour[c] += deviation[c];
            EXPECT_NEAR(likelihood(colour), highest * std::exp(-0.5), 0.1 * highest) << mean[0];
            colour[c] -= deviation[c];
        }
    }
}
