#include "nimbro.h"
#include "panel.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t width = Picture::width, height = Picture::height;

// Warps a picture. The homography maps each pixel of the result to its place in the picture.
Picture warped(const float* h, const Picture& picture)
{
    Picture result;
    nmb3ChannelWarpPerspectiveu8_v2(picture.rgb.data(), width, height, 0, result.rgb.data(), width, height, 0,
                                    h);
    return result;
}

// The corners in a picture, with descriptors of their surroundings.
struct Corners {
    std::vector<float> points; // x, y
    std::vector<int8_t> descriptors;
    std::vector<uint32_t> inverseLengths;

    explicit Corners(const Picture& picture)
    {
        Bytes grey(width * height);
        nmbColorRGB888ToGrayu8(picture.rgb.data(), width, height, 0, grey.data(), 0);
        // The search goes from top to bottom and stops when the list is full. It is repeated for stronger
        // corners then, so that the lower part of the picture has some, too.
        constexpr uint32_t most = 1000;
        uint32_t places[2 * most], found = most;
        for (float threshold = 1; found == most && threshold < 1e6f; threshold *= 1.4f)
            nmbGoodFeatureToTracku8(grey.data(), width, height, 0, 4, 17, threshold, places, most, &found);
        for (uint32_t i = 0; i < found; ++i)
            add(grey, places[2 * i], places[2 * i + 1]);
    }

    uint32_t count() const { return uint32_t(inverseLengths.size()); }

private:
    void add(const Bytes& grey, uint32_t x, uint32_t y)
    {
        // The patch has every second pixel of the 33 x 33 around the corner. In smaller patches, many corners
        // of the houses' windows look alike.
        uint8_t patch[17 * 17];
        for (uint32_t i = 0; i < 17 * 17; ++i)
            patch[i] = grey[(y - 16 + i / 17 * 2) * width + x - 16 + i % 17 * 2];
        int8_t descriptor[36];
        int32_t norm;
        if (nmbDescriptor17x17u8To36s8(patch, descriptor, &norm) != 0)
            return;
        points.insert(points.end(), {float(x), float(y)});
        descriptors.insert(descriptors.end(), descriptor, descriptor + 36);
        inverseLengths.push_back(uint32_t(0x1p38 / std::sqrt(double(norm))));
    }
};

} // namespace

void alignment(Picture& picture)
{
    const float otherPlace[] = {0.88f, -0.08f, 26, 0.06f, 0.87f, 2, -1e-4f, 1.5e-4f, 1};
    const Picture town = picture, later = warped(otherPlace, scene(0.5f));

    const Corners here(picture), there(later);
    const uint32_t all[] = {0, there.count()}, n = here.count();
    const std::vector<uint16_t> targets(there.count());
    const std::vector<uint32_t> ranges(n);
    std::vector<uint32_t> found(8 * n), from(8 * n), distances(8 * n);
    uint32_t count = 0;
    nmbLinearSearch8x36s8(all, 1, there.descriptors.data(), there.inverseLengths.data(), targets.data(),
                          there.count(), here.descriptors.data(), here.inverseLengths.data(), ranges.data(),
                          n, nullptr, 0, UINT32_MAX, found.data(), from.data(), distances.data(), 8 * n,
                          &count);

    std::vector<float> a, b;
    std::vector<uint16_t> indices;
    for (uint32_t i = 0; i < count; ++i)
        // The matches of a corner follow each other, the nearest first. The first one counts only when the
        // second is more than twice as far: the houses' windows look alike, so their corners match
        // everywhere.
        if ((i == 0 || from[i] != from[i - 1]) && i + 1 < count && distances[i] < distances[i + 1] / 2) {
            a.insert(a.end(), &here.points[2 * from[i]], &here.points[2 * from[i]] + 2);
            b.insert(b.end(), &there.points[2 * found[i]], &there.points[2 * found[i]] + 2);
            indices.push_back(uint16_t(indices.size()));
        }
    const uint32_t matches = uint32_t(indices.size());
    const nmbCorrespondences corners = {a.data(), b.data(), 2, 2, matches, indices.data(), matches};
    // Some homography fits any four matches, even wrong ones. It is right when many more agree with it.
    constexpr float squaredDistance = 2;
    float homography[9];
    std::vector<uint16_t> agreeing(matches);
    uint32_t agree = 0;
    if (nmbGeomHomographyRobustFitf32(&corners, homography, squaredDistance) == NIMBRO_RESULT_OK)
        nmbGeomHomographyEvaluatef32(&corners, homography, squaredDistance, agreeing.data(), &agree);
    if (agree < 12)
        return;
    // Fitted again to all matches that agree with it, the homography gets more exact.
    const nmbCorrespondences good = {a.data(), b.data(), 2, 2, matches, agreeing.data(), agree};
    nmbGeomHomographyFitf32(&good, homography);
    Picture aligned = warped(homography, later);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < Picture::half; ++x) {
            const uint8_t* const pixel = aligned.at(x, y);
            const bool isSeen =
                pixel[0] + pixel[1] + pixel[2] > 0; // beyond the other view, the warp leaves black
            const Picture& shown = isSeen && (x / 40 + y / 45) % 2 ? aligned : town;
            std::copy_n(&shown.rgb[3 * (y * width + x)], 3, picture.at(Picture::half + x, y));
            std::copy_n(&later.rgb[3 * (y * width + x)], 3, picture.at(x, y));
        }
    divide(picture);
}
