// Matches the corners of two images that show the same things.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     const Corners here(image, width, height, 1000), there(other, otherWidth, otherHeight, 1000);
//     const std::vector<float> matches = matchCorners(here, there);
//     float toOther[9];
//     if (fitMatches(matches, 2, toOther) >= 12)
//         showTogether(image, other, toOther);
#pragma once

#include <nimbro.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <vector>

// A copy of an image of grey levels in packed rows. A dark one is lightened until only few pixels are above
// 200: in the dark, neighbouring pixels hardly differ, and reducing or warping rounds them to the same level.
inline std::vector<uint8_t> lightened(const uint8_t* image, uint32_t width, uint32_t height)
{
    float mean, variance;
    nmbImageIntensityStats(image, width, 0, 0, width, height, &mean, &variance);
    const float bright = mean + 2 * std::sqrt(variance); // few pixels are brighter
    const float gain = 200 / std::clamp(bright, 32.f, 200.f);
    std::vector<uint8_t> light(std::size_t(width) * height);
    nmbAddWeightedu8(image, width, height, 0, image, 0, gain, 0, light.data(), 0);
    return light;
}

// At most "most" corners from all over an image: x, y. The search goes from top to bottom and stops when the
// list is full. So it is repeated for stronger corners, with higher thresholds, until all of them fit.
inline std::vector<uint32_t> findCorners(const uint8_t* image, uint32_t width, uint32_t height, uint32_t most,
                                         float threshold)
{
    constexpr float distance = 3;
    constexpr uint32_t border = 13; // room for the descriptors' pixels
    std::vector<uint32_t> xy(2 * most);
    uint32_t count = most;
    for (; count == most && threshold < 1e6f; threshold *= 1.4f)
        if (nmbGoodFeatureToTracku8(image, width, height, 0, distance, border, threshold, xy.data(), most,
                                    &count) != NIMBRO_RESULT_OK)
            count = 0;
    xy.resize(2 * count);
    return xy;
}

// The direction from the middle of 25 x 25 pixels to their bright side, in 1/1024 turns. It turns with them.
inline uint32_t orientation(const uint8_t* region)
{
    float right = 0, down = 0;
    for (int y = -12; y <= 12; ++y)
        for (int x = -12; x <= 12; ++x, ++region)
            if (x * x + y * y <= 12 * 12)
                right += float(x * *region), down += float(y * *region);
    return uint32_t(nmbAtan2(down, right) * 256);
}

// The corners in an image of grey levels, in packed rows, with descriptors of the 17 x 17 pixels around them.
// They match at any angle, and when one image is reduced to 0.8 of its size. If the images are turned by at
// most 10 degrees against each other, more corners match as "upright" ones, and down to 0.7.
struct Corners {
    enum Angle { any, upright };

    std::vector<float> places; // x, y
    std::vector<int8_t> descriptors;
    std::vector<uint32_t> inverseLengths;

    uint32_t count() const { return uint32_t(inverseLengths.size()); }

    Corners(const uint8_t* image, uint32_t width, uint32_t height, uint32_t most, Angle angle = any)
    {
        std::vector<uint32_t> xy = findCorners(image, width, height, most, 20);
        if (xy.size() / 2 < most / 3) // images with little contrast have mostly weak corners
            xy = findCorners(image, width, height, most, 2);
        for (std::size_t i = 0; i < xy.size(); i += 2) {
            const uint32_t x = xy[i], y = xy[i + 1];
            uint8_t region[25 * 25], patch[17 * 17];
            for (uint32_t row = 0; row < 25; ++row)
                std::copy_n(&image[std::size_t(y - 12 + row) * width + x - 12], 25, &region[25 * row]);
            nmbCopyRotated17x17u8(region, patch, angle == upright ? 0 : orientation(region));
            int8_t descriptor[36];
            int32_t norm;
            if (nmbDescriptor17x17u8To36s8(patch, descriptor, &norm) != 0)
                continue;
            places.insert(places.end(), {float(x), float(y)});
            descriptors.insert(descriptors.end(), descriptor, descriptor + 36);
            inverseLengths.push_back(uint32_t(0x1p38 / std::sqrt(double(norm))));
        }
    }
};

// At most 600 corners in a reduced copy of an image, with their places in the image itself.
inline Corners reducedCorners(const uint8_t* image, uint32_t width, uint32_t height, float scale,
                              Corners::Angle angle = Corners::any)
{
    const uint32_t w = uint32_t(scale * float(width)), h = uint32_t(scale * float(height));
    std::vector<uint8_t> reduced(std::size_t(w) * h);
    nmbScaleu8(image, width, height, 0, reduced.data(), w, h, 0, NIMBRO_INTERP_AREA);
    Corners corners(reduced.data(), w, h, 600, angle);
    for (float& place : corners.places)
        place /= scale;
    return corners;
}

// For each match x, y in the first image and x, y in the second. Some matches are wrong.
inline std::vector<float> matchCorners(const Corners& first, const Corners& second)
{
    std::vector<float> matches;
    const uint32_t n = second.count(), all[] = {0, first.count()};
    if (n == 0 || first.count() == 0)
        return matches;
    const std::vector<uint16_t> targets(first.count());
    const std::vector<uint32_t> ranges(n);
    std::vector<uint32_t> found(8 * n), from(8 * n), distances(8 * n);
    uint32_t count = 0;
    nmbLinearSearch8x36s8(all, 1, first.descriptors.data(), first.inverseLengths.data(), targets.data(),
                          first.count(), second.descriptors.data(), second.inverseLengths.data(),
                          ranges.data(), n, nullptr, 0, UINT32_MAX, found.data(), from.data(),
                          distances.data(), 8 * n, &count);
    for (uint32_t i = 0; i + 1 < count; ++i)
        // The candidates for a corner follow each other, the nearest first. It counts only when it is clearly
        // nearer than the second: the windows of a house look alike, so their corners match everywhere.
        if ((i == 0 || from[i] != from[i - 1]) && from[i] == from[i + 1] &&
            float(distances[i]) < 0.6f * float(distances[i + 1])) {
            const float *a = &first.places[2 * found[i]], *b = &second.places[2 * from[i]];
            matches.insert(matches.end(), {a[0], a[1], b[0], b[1]});
        }
    return matches;
}

// The homography that most matches agree with: it takes pixels of the first image to those of the second.
// Returns how many matches it brings to within "near" pixels. Some homography fits any four matches, even
// wrong ones: it is right when many more agree.
inline uint32_t fitMatches(const std::vector<float>& matches, float near, float* homography)
{
    const uint32_t count = uint32_t(matches.size() / 4);
    if (count < 4)
        return 0;
    std::vector<uint16_t> all(count), agreeing(count);
    std::iota(all.begin(), all.end(), 0);
    const nmbCorrespondences pairs{matches.data(), matches.data() + 2, 4, 4, count, all.data(), count};
    uint32_t agree = 0;
    if (nmbGeomHomographyRobustFitf32(&pairs, homography, near * near) != NIMBRO_RESULT_OK)
        return 0;
    nmbGeomHomographyEvaluatef32(&pairs, homography, near * near, agreeing.data(), &agree);
    // Fitted again to all matches that agree with it, the homography gets more exact.
    const nmbCorrespondences good{matches.data(), matches.data() + 2, 4, 4, count, agreeing.data(), agree};
    nmbGeomHomographyFitf32(&good, homography);
    return agree;
}

// The place to which a homography takes (x, y).
inline std::array<float, 2> transform(const float* m, float x, float y)
{
    const float z = m[6] * x + m[7] * y + m[8];
    return {(m[0] * x + m[1] * y + m[2]) / z, (m[3] * x + m[4] * y + m[5]) / z};
}
