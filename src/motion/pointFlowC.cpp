/*
 * Tracks points from one image to another with the pyramidal Lucas-Kanade method. lkOpticalFlow
 * goes from the smallest level to the full images and hands each point to Tracker::follow, with
 * the place found so far as the first guess. follow samples the window around the point in the
 * first image and takes its gradients once, then iterate moves the guess until the windows match.
 * The Tracker's buffers are shared by all points, so points must be followed one after another.
 */
#include "core/convert.h"
#include "core/scratch.h"
#include "motion/functions.h"
#include "resampling/offers.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace nmb::motion;

namespace {

// "tracked" also marks the points that go on to the next level. "flat" means that the window has
// too little structure to solve for a step, "outside" that no usable window was left or that
// memory was lacking.
enum Status : int32_t { tracked = 1, flat = -2, outside = -4 };

// Arrays of x, y pairs of floats are accessed as Points, so this must stay exactly two floats in
// this order.
struct Point {
    float x, y;
};

struct Image {
    const uint8_t* data;
    int32_t width, height, stride;
};

// The columns or rows of a window that lie in the image, counted from the window's first one
struct VisibleRange {
    int32_t begin, end;

    int32_t size() const { return end - begin; }
    bool operator==(const VisibleRange&) const = default;
};

// The columns of a window that lie in the image and in the range "within", both counted from the window's
// first. The window has 2 * half + 1 columns around "centre", the image has "length" columns. Serves for rows
// likewise.
VisibleRange rangeAround(float centre, int32_t half, int32_t length, VisibleRange within)
{
    // Only NaN differs from itself. It gets an empty range, which callers treat as outside.
    if (centre != centre)
        return {0, 0};
    int64_t first = toInteger<int32_t>(centre);
    // Makes the result the floor for negative positions too: if -1.5 was converted to -1, it
    // becomes -2.
    if (static_cast<float>(first) > centre)
        --first;
    first -= half;
    // With centre 1.5, half 3, length 100 and within {0, 7}, first is -2 and the result {2, 7}:
    // two columns lie left of the image. For a window beyond the image's end, "end" becomes -1 and
    // the size negative, which is why callers test for a size below 1.
    return {static_cast<int32_t>(std::min<int64_t>(std::max<int64_t>(-first, within.begin), within.end)),
            static_cast<int32_t>(std::max<int64_t>(std::min<int64_t>(length - first, within.end), -1))};
}

// Sums over a window: of dx * dx, dx * dy and dy * dy
struct GradientSums {
    float xx = 0, xy = 0, yy = 0;
};

class Tracker {
public:
    // Divides the memory into four packed buffers: the first window with its border, then the
    // second window, dx and dy without one. The sizes must agree with memory().
    Tracker(int32_t halfWidth, int32_t halfHeight, float* memory)
        : halfWidth_(halfWidth), halfHeight_(halfHeight), width_(2 * halfWidth + 1),
          height_(2 * halfHeight + 1), first_(memory), second_(first_ + (width_ + 2) * (height_ + 2)),
          dx_(second_ + width_ * height_), dy_(dx_ + width_ * height_)
    {
    }

    static Size memory(int32_t halfWidth, int32_t halfHeight)
    {
        const Size width = 2 * uint64_t(halfWidth) + 1, height = 2 * uint64_t(halfHeight) + 1;
        // For a 9 x 9 window, this is 11 * 11 + 3 * 81 = 364 floats.
        return (width + 2) * (height + 2) + Size(3) * width * height;
    }

    // Finds the place in the second image that looks like the surroundings of the point "at" in the first
    // one. The search starts from "found", which gets the result.
    Status follow(const Image& from, const Image& to, Point at, Point& found, int32_t maxIterations)
    {
        const VisibleRange columns = rangeAround(at.x, halfWidth_, from.width, {0, width_});
        const VisibleRange rows = rangeAround(at.y, halfHeight_, from.height, {0, height_});
        // The border of 2 adds a row or column on each side, which the gradients of the outermost
        // pixels need.
        if (columns.size() < 1 || rows.size() < 1 || !sample(from, at, columns, rows, 2, first_))
            return outside;
        // second_ isn't in use yet and serves as the temporary rows. Even the smallest window, 5 x
        // 5, has room: 2 * 7 = 14 of 25 floats.
        current(calcIxIy_32f_)(first_, dx_, dy_, second_, columns.size() + 2, rows.size() + 2);
        return iterate(to, columns, rows, found, maxIterations);
    }

private:
    // Interpolates the visible part of the window around a point, enlarged by "border" columns and rows in
    // all. The window's centre lies half a pixel to the upper left of the point, but does so in both images.
    bool sample(const Image& image, Point at, VisibleRange columns, VisibleRange rows, int32_t border,
                float* window) const
    {
        // Moves the centre to that of the visible part. With a width_ of 7, the full range {0, 7}
        // gives an offset of -0.5, and {2, 7} gives 0.5.
        const float x = at.x + static_cast<float>(columns.begin + columns.end - width_ - 1) * 0.5f;
        const float y = at.y + static_cast<float>(rows.begin + rows.end - height_ - 1) * 0.5f;
        return !getRectSubPix(image.data, image.width, image.height, image.stride, window,
                              columns.size() + border, rows.size() + border, x, y);
    }

    Status iterate(const Image& to, VisibleRange columns, VisibleRange rows, Point& guess,
                   int32_t maxIterations)
    {
        // No visible range is empty, so these differ from the first one and the gradient sums are
        // calculated in the first pass.
        VisibleRange knownColumns = {0, 0}, knownRows = {0, 0};
        GradientSums m;
        float inverse = 0;
        Point last = {0, 0};
        for (int32_t i = 0; i < maxIterations; ++i) {
            // Limited to what was visible in the first image, so that only pixels present in both
            // windows are compared.
            const VisibleRange x = rangeAround(guess.x, halfWidth_, to.width, columns);
            const VisibleRange y = rangeAround(guess.y, halfHeight_, to.height, rows);
            if (x.size() < 1 || y.size() < 1 || !sample(to, guess, x, y, 0, second_))
                return outside;

            const size_t width = static_cast<size_t>(columns.size());
            const size_t before = static_cast<size_t>(x.begin - columns.begin);
            const size_t above = static_cast<size_t>(y.begin - rows.begin);
            // Skips the border's first row and column. With columns {2, 7} and x {3, 7}, before is
            // 1 and a row has 7 values, so the start is first_ + 9 if no rows are cut off.
            const float* first = first_ + (above + 1) * (width + 2) + before + 1;
            const float *dx = dx_ + above * width + before, *dy = dy_ + above * width + before;
            const float* second = second_;
            // The gradients come from the first image alone, so their sums stay valid as long as
            // the same part of the window is visible.
            const bool isKnown = x == knownColumns && y == knownRows;
            Point b = {0, 0};
            if (!isKnown)
                m = {};
            for (int32_t row = 0; row < y.size(); ++row) {
                for (int32_t column = 0; column < x.size(); ++column) {
                    const float difference = first[column] - second[column];
                    b.x += difference * dx[column];
                    b.y += difference * dy[column];
                }
                if (!isKnown)
                    for (int32_t column = 0; column < x.size(); ++column) {
                        m.xx += dx[column] * dx[column];
                        m.xy += dx[column] * dy[column];
                        m.yy += dy[column] * dy[column];
                    }
                first += width + 2;
                // The second window was sampled for the visible part only, so its rows are shorter
                // than those of the other buffers.
                second += x.size();
                dx += width;
                dy += width;
            }
            if (!isKnown) {
                const float determinant = m.xx * m.yy - m.xy * m.xy;
                // Checked before the division. The guess keeps the steps made so far.
                if (determinant < 1e-7)
                    return flat;
                inverse = 1 / determinant;
                knownColumns = x;
                knownRows = y;
            }

            // Solves the 2 x 2 system of the gradient sums for the step. With xx = 2, xy = 0, yy =
            // 4 and b = {1, 2}, the inverse is 1 / 8 and the step {0.5, 0.5}.
            const Point step = {inverse * (m.yy * b.x - m.xy * b.y), inverse * (m.xx * b.y - m.xy * b.x)};
            guess.x += step.x;
            guess.y += step.y;
            // Compares squares: the search ends when a step is shorter than 0.03 pixels.
            if (step.x * step.x + step.y * step.y < 0.0009f)
                return tracked;
            // In the first pass there is no earlier step to compare with.
            if (i && std::abs(last.x + step.x) < 0.01 && std::abs(last.y + step.y) < 0.01) {
                // The point moves to and fro between two places: take the middle.
                guess.x -= 0.5f * step.x;
                guess.y -= 0.5f * step.y;
                return tracked;
            }
            last = step;
        }
        // Running out of iterations counts as tracked too.
        return tracked;
    }

    // Members are initialized in the order of declaration, and the pointers below are calculated
    // from width_ and height_, so these must stay first.
    const int32_t halfWidth_, halfHeight_, width_, height_;
    float *const first_, *const second_, *const dx_, *const dy_;
};

int32_t strideOf(const nmbPyramidLevel& level)
{
    // Levels of this type are packed: a row takes as many bytes as it has pixels.
    return static_cast<int32_t>(level.width);
}

int32_t strideOf(const nmbPyramidLevel_v2& level)
{
    return static_cast<int32_t>(level.stride);
}

// Follows all points from the smallest level of the pyramids to the images themselves. The size and the
// stride of each level are read from src1Pyr, for both images.
template <class Level>
void lkOpticalFlow(const uint8_t* src1, const uint8_t* src2, const Level* src1Pyr, const Level* src2Pyr,
                   const float* featureXY, float* featureXY_out, int32_t* featureStatus, int32_t featureLen,
                   int32_t windowWidth, int32_t windowHeight, int32_t maxIterations, int32_t nLevels)
{
    if (featureLen < 1)
        return;
    const size_t n = static_cast<size_t>(featureLen);
    // The positions start as copies of the input. They stay so if the function returns early
    // below.
    memcpy(featureXY_out, featureXY, n * sizeof(Point));
    const int32_t halfWidth = windowWidth >> 1, halfHeight = windowHeight >> 1;
    // Windows need sides of at least 5: 3 >> 1 is only 1. On this return, featureStatus isn't
    // written.
    if (halfWidth < 2 || halfHeight < 2 || nLevels < 0)
        return;
    const Scratch<float> memory(Tracker::memory(halfWidth, halfHeight));
    std::fill_n(featureStatus, n, memory ? tracked : outside);
    if (!memory)
        return;

    Tracker tracker(halfWidth, halfHeight, memory);
    const auto* const points = reinterpret_cast<const Point*>(featureXY);
    auto* const found = reinterpret_cast<Point*>(featureXY_out);
    for (int32_t i = nLevels - 1; i >= 0; --i) {
        const Level& level = src1Pyr[i];
        const auto image = [&](const uint8_t* whole, const Level* pyramid) {
            // Level 0 uses the images passed by the caller, not the data pointer of the pyramid's
            // first entry.
            return Image{i ? static_cast<const uint8_t*>(pyramid[i].data) : whole,
                         static_cast<int32_t>(level.width), static_cast<int32_t>(level.height),
                         strideOf(level)};
        };
        const Image from = image(src1, src1Pyr), to = image(src2, src2Pyr);
        // With three levels, a point at x = 100 starts at 25 on level 2. What is found there is
        // doubled for level 1 and again for level 0, so it ends up in pixels of the full image.
        const float scale = std::ldexp(1.0f, -i), growth = i == nLevels - 1 ? scale : 2;
        for (size_t feature = 0; feature < n; ++feature) {
            // A point lost on a smaller level isn't tried again, and its position stays in the
            // pixels of that level.
            if (featureStatus[feature] != tracked)
                continue;
            found[feature] = {found[feature].x * growth, found[feature].y * growth};
            featureStatus[feature] =
                tracker.follow(from, to, {points[feature].x * scale, points[feature].y * scale},
                               found[feature], maxIterations);
        }
    }
}

} // namespace

// Parameters without names are ignored. The image size comes from level 0 of src1Pyr instead.
#define TRACK_IN_PACKED_PYRAMIDS(function)                                                                   \
    void function(const uint8_t* src1, const uint8_t* src2, int32_t, int32_t,                                \
                  const nmbPyramidLevel* src1Pyr, const nmbPyramidLevel* src2Pyr, const nmbPyramidLevel*,    \
                  const nmbPyramidLevel*, const float* featureXY, float* featureXY_out,                      \
                  int32_t* featureStatus, int32_t featureLen, int32_t windowWidth, int32_t windowHeight,     \
                  int32_t maxIterations, int32_t nPyramidLevels, float, float, float, int32_t)               \
    {                                                                                                        \
        lkOpticalFlow(src1, src2, src1Pyr, src2Pyr, featureXY, featureXY_out, featureStatus, featureLen,     \
                      windowWidth, windowHeight, maxIterations, nPyramidLevels);                             \
    }

TRACK_IN_PACKED_PYRAMIDS(nmbTrackLKOpticalFlowu8C)
TRACK_IN_PACKED_PYRAMIDS(nmbTrackLKOpticalFlowf32C)

void nmbTrackLKOpticalFlowu8_v2C(const uint8_t* src1, const uint8_t* src2, int32_t, int32_t, int32_t,
                                 const nmbPyramidLevel_v2* src1Pyr, const nmbPyramidLevel_v2* src2Pyr,
                                 const float* featureXY, float* featureXY_out, int32_t* featureStatus,
                                 int32_t featureLen, int32_t windowWidth, int32_t windowHeight,
                                 int32_t maxIterations, int32_t nPyramidLevels)
{
    // The separate size and stride of the images are ignored here too, as level 0 of src1Pyr has
    // them.
    lkOpticalFlow(src1, src2, src1Pyr, src2Pyr, featureXY, featureXY_out, featureStatus, featureLen,
                  windowWidth, windowHeight, maxIterations, nPyramidLevels);
}
