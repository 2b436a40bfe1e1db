#include "core/convert.h"
#include "core/rows.h"
#include "motion/functions.h"
#include "statistics/offers.h"

#include <algorithm>
#include <cmath>

using namespace nmb::motion;

namespace {

void momentsOf(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, nmbMoments& moments)
{
    nmbImageMomentsu8C(src, width, height, stride, &moments, 0);
}

void momentsOf(const int32_t* src, uint32_t width, uint32_t height, uint32_t stride, nmbMoments& moments)
{
    nmbImageMomentss32C(src, width, height, stride, &moments, 0);
}

void momentsOf(const float* src, uint32_t width, uint32_t height, uint32_t stride, nmbMoments& moments)
{
    nmbImageMomentsf32C(src, width, height, stride, &moments, 0);
}

// Rounds to the nearest integer, halves away from zero.
int32_t rounded(double value)
{
    return toInteger<int32_t>(value < 0 ? value - 0.5 : value + 0.5);
}

int32_t clampedCorner(int64_t at, uint32_t size)
{
    return static_cast<int32_t>(std::clamp<int64_t>(at, 0, std::min<uint32_t>(size - 1, INT32_MAX)));
}

int32_t clippedSize(int32_t length, int32_t corner, uint32_t size)
{
    const uint32_t most = size - static_cast<uint32_t>(corner);
    return static_cast<int32_t>(std::max(std::min(static_cast<uint32_t>(length), most), 1u));
}

template <class T>
struct Weights {
    Plane<const T> image;
    uint32_t width, height;

    nmbRect clipped(nmbRect window) const
    {
        window.x = clampedCorner(window.x, width);
        window.y = clampedCorner(window.y, height);
        window.width = clippedSize(window.width, window.x, width);
        window.height = clippedSize(window.height, window.y, height);
        return window;
    }

    // Calculates the moments of the window, which must lie in the image. Returns false when its weights add
    // up to 0.
    bool hasMass(const nmbRect& window, nmbMoments& moments) const
    {
        momentsOf(image.row(static_cast<uint32_t>(window.y)) + window.x, static_cast<uint32_t>(window.width),
                  static_cast<uint32_t>(window.height), image.stride, moments);
        return !(std::abs(double(moments.m00)) < 1.19209e-07);
    }

    uint32_t meanShift(nmbRect& window, uint32_t maxIterations, float epsilon) const
    {
        if (!width || !height)
            return 0;
        const auto shortest = static_cast<uint64_t>(rounded(epsilon * epsilon));
        uint32_t i = 0;
        for (; i < maxIterations; ++i) {
            window = clipped(window);
            nmbMoments m;
            if (!hasMass(window, m))
                break;
            const int64_t x = rounded(double(m.m10 / m.m00) - window.width * 0.5);
            const int64_t y = rounded(double(m.m01 / m.m00) - window.height * 0.5);
            window.x = clampedCorner(window.x + x, width);
            window.y = clampedCorner(window.y + y, height);
            // Where negative weights nearly cancel positive ones, the centre may lie so far away that the sum
            // of the squares needs all 64 bits.
            if (uint64_t(x * x) + uint64_t(y * y) < shortest)
                break;
        }
        return i;
    }
};

constexpr float quarterTurn = 1.5707964f, halfTurn = 3.1415927f;

// Shortens a side of the box so that half of it fits between the box's centre and the end of the image, which
// has "size" columns or rows.
int32_t within(int32_t length, uint32_t size, int32_t centre)
{
    return static_cast<int32_t>(
        std::max<int64_t>(std::min<int64_t>(length, 2 * (int64_t(size) - centre)), INT32_MIN));
}

// Fits "window", and "box", an oriented box, to the object that the mean shift has found: to the weights in
// the window and in a margin around it. Returns "iterations", or -1 if the weights add up to 0.
template <class T>
int32_t fitBox(const Weights<T>& weights, nmbRect& window, nmbOrientedBox& box, int32_t iterations)
{
    if (!weights.width || !weights.height)
        return -1;
    constexpr int32_t margin = 10;
    // With a maxIterations of 0, the mean shift hasn't clipped the window to the image yet.
    window = weights.clipped(window);
    const auto enlarge = [](int32_t& corner, int32_t& length, uint32_t size) {
        corner = std::max(corner - margin, 0);
        length =
            static_cast<int32_t>(std::min<uint32_t>(uint32_t(length) + 2 * margin, size - uint32_t(corner)));
    };
    enlarge(window.x, window.width, weights.width);
    enlarge(window.y, window.height, weights.height);
    nmbMoments m;
    if (!weights.hasMass(window, m))
        return -1;

    // angle is the direction of a principal axis of the weights, along and across are the variances in this
    // direction and at right angles to it.
    const float inverse = 1 / m.m00;
    const float difference = inverse * m.mu20 - inverse * m.mu02, mixed = inverse * m.mu11;
    const float root =
        static_cast<float>(std::sqrt(double(mixed * (mixed * 4)) + double(difference) * double(difference)));
    const float angle = static_cast<float>(std::atan2(double(mixed + mixed), double(difference + root)));
    const float c = std::cos(angle), s = std::sin(angle), twice = m.mu11 + m.mu11;
    const float along = (c * (m.mu20 * c) + twice * c * s + s * (m.mu02 * s)) / m.m00;
    const float across = (c * (m.mu02 * c) + (s * (m.mu20 * s) - twice * c * s)) / m.m00;
    const float lengths[] = {static_cast<float>(std::sqrt(double(along)) * 4),
                             static_cast<float>(std::sqrt(double(across)) * 4)};

    const bool isTurned = lengths[0] < lengths[1];
    const float major = lengths[isTurned], minor = lengths[!isTurned];
    const float u = isTurned ? s : c, v = isTurned ? c : s;
    const float direction = isTurned ? quarterTurn - angle : angle;

    const int32_t x = rounded(inverse * m.m10 + static_cast<float>(window.x));
    const int32_t y = rounded(inverse * m.m01 + static_cast<float>(window.y));
    const auto extent = [](float a, float b) {
        return static_cast<int32_t>(
            std::min<int64_t>(int64_t(std::max(rounded(std::abs(a)), rounded(std::abs(b)))) + 2, INT32_MAX));
    };
    const int32_t width = within(extent(major * u, minor * v), weights.width, x);
    const int32_t height = within(extent(major * v, minor * u), weights.height, y);
    const auto place = [](int32_t& corner, int32_t& length, int32_t centre, int32_t extent, uint32_t size) {
        corner = static_cast<int32_t>(std::max<int64_t>(int64_t(centre) - extent / 2, 0));
        length = static_cast<int32_t>(std::min<int64_t>(int64_t(size) - corner, extent));
    };
    place(window.x, window.width, x, width, weights.width);
    place(window.y, window.height, y, height, weights.height);

    box.centerX = static_cast<int32_t>(uint32_t(window.x) + uint32_t(window.width) / 2);
    box.centerY = static_cast<int32_t>(uint32_t(window.y) + uint32_t(window.height) / 2);
    box.width = rounded(minor);
    box.height = rounded(major);
    box.angle = rounded((direction + quarterTurn) * 180 / halfTurn);
    if (box.angle < 0)
        box.angle += 360;
    if (box.angle > 179)
        box.angle -= 180;
    return iterations;
}

} // namespace

#define TRACK_WINDOWS(suffix, T)                                                                             \
    uint32_t nmbMeanShift##suffix##C(const T* src, uint32_t srcWidth, uint32_t srcHeight,                    \
                                     uint32_t srcStride, nmbRect* window, uint32_t maxIterations,            \
                                     float epsilon)                                                          \
    {                                                                                                        \
        const Weights<T> weights = {{src, srcStride}, srcWidth, srcHeight};                                  \
        return weights.meanShift(*window, maxIterations, epsilon);                                           \
    }                                                                                                        \
    int32_t nmbConAdaTrack##suffix##C(const T* src, uint32_t srcWidth, uint32_t srcHeight,                   \
                                      uint32_t srcStride, nmbRect* window, uint32_t maxIterations,           \
                                      float epsilon, nmbOrientedBox* box)                                    \
    {                                                                                                        \
        const Weights<T> weights = {{src, srcStride}, srcWidth, srcHeight};                                  \
        const uint32_t iterations =                                                                          \
            nmbMeanShift##suffix(src, srcWidth, srcHeight, srcStride, window, maxIterations, epsilon);       \
        return fitBox(weights, *window, *box, static_cast<int32_t>(iterations));                             \
    }

TRACK_WINDOWS(u8, uint8_t)
TRACK_WINDOWS(s32, int32_t)
TRACK_WINDOWS(f32, float)
