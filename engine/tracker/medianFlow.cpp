/*
 * Moves a box between two frames by tracking an 8 x 8 grid of points inside it. `follow` tracks
 * the points forward and back, `moveCorners` drops those whose error is above the median and takes
 * the medians of the remaining shifts, and `scaleOf` derives the growth from the distances between
 * points. `myrMedianFlow` then stores the subpixel corners and rounds them to a box within the
 * frame. No state is kept here: the corners carry everything from one call to the next.
 */
#include "engine/tracker/medianFlow.h"

#include "engine/tracker/numbers.h"
#include "nimbro.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr uint32_t side = 8, count = side * side; // points in the tracked grid: along a side, and in all

struct Point {
    float x, y;
};

struct TrackedPoint {
    Point start, end;
    float error; // squared distance from the start after tracking forward and back
};

float squaredDistance(Point a, Point b)
{
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}

template <class Value>
float medianOf(const TrackedPoint* tracked, uint32_t n, Value value)
{
    float values[count];
    std::transform(tracked, tracked + n, values, value);
    return myrSelectMedianFloat(values, n);
}

// Tracks a grid of points inside the box forward and back. Returns the number of points found in both
// directions.
uint32_t follow(const nmbPyramidLevel_v2* previous, const nmbPyramidLevel_v2* current, uint32_t levels,
                const myrCorners& box, TrackedPoint* tracked)
{
    // Keeps the grid 5 pixels away from the box's edges. With x0 = 10 and x1 = 60 the columns run
    // from 15 to 55, 40 / 7 or about 5.7 pixels apart.
    constexpr float margin = 5;
    Point start[count], end[count], back[count];
    const float left = box.x0 + margin, top = box.y0 + margin;
    for (uint32_t i = 0; i < count; ++i)
        start[i] = {left + float(i % side) * (box.x1 - margin - left) / (side - 1),
                    top + float(i / side) * (box.y1 - margin - top) / (side - 1)};

    int32_t foundEnd[count] = {}, foundBack[count] = {};
    const auto flow = [&](const nmbPyramidLevel_v2* from, const nmbPyramidLevel_v2* to, const Point* points,
                          Point* moved, int32_t* found) {
        constexpr int32_t window = 9, iterations = 5;
        nmbTrackLKOpticalFlowu8_v2(static_cast<const uint8_t*>(from->data),
                                   static_cast<const uint8_t*>(to->data), int32_t(from->width),
                                   int32_t(from->height), int32_t(from->stride), from, to, &points->x,
                                   &moved->x, found, count, window, window, iterations, int32_t(levels));
    };
    std::copy_n(start, count, end);
    flow(previous, current, start, end, foundEnd);
    // The way back begins where the way forward ended, with the frames exchanged. A point tracked
    // perfectly returns to its start, so the remaining distance measures the error.
    std::copy_n(end, count, back);
    flow(current, previous, end, back, foundBack);

    // An error that isn't finite is dropped here, because a NaN has no place in the order that the
    // median selection relies on.
    uint32_t found = 0;
    for (uint32_t i = 0; i < count; ++i)
        if (foundEnd[i] == 1 && foundBack[i] == 1)
            if (const float error = squaredDistance(start[i], back[i]); std::isfinite(error))
                tracked[found++] = {start[i], end[i], error};
    return found;
}

// The change of the object's size: the median over all pairs of points of new distance / old distance.
float scaleOf(const TrackedPoint* tracked, uint32_t n)
{
    float ratios[count * (count - 1) / 2];
    uint32_t known = 0;
    for (uint32_t i = 0; i < n; ++i)
        for (uint32_t j = i + 1; j < n; ++j) {
            const float before = squaredDistance(tracked[i].start, tracked[j].start);
            // Squared distances suffice, as the root is taken once, of the median: a pair that was
            // 10 apart and is now 11 apart gives 121 / 100 = 1.21, whose root is 1.1. Points that
            // started at the same place count as 0 instead of dividing by zero.
            ratios[known++] = before == 0 ? 0 : squaredDistance(tracked[i].end, tracked[j].end) / before;
        }
    return std::sqrt(myrSelectMedianFloat(ratios, known));
}

std::optional<myrCorners> moveCorners(const nmbPyramidLevel_v2* previous, const nmbPyramidLevel_v2* current,
                                      uint32_t levels, const myrCorners& box)
{
    TrackedPoint tracked[count];
    const uint32_t found = follow(previous, current, levels, box, tracked);
    if (found <= count / 4)
        return {};
    const float error = medianOf(tracked, found, [](const TrackedPoint& point) { return point.error; });
    // 1 / 32 of the frame's width, so 20 pixels at a width of 640. Squared below, because the
    // errors are squared distances.
    const float limit = 0.03125f * float(current->width);
    if (error > limit * limit)
        return {};
    const auto end = std::remove_if(tracked, tracked + found,
                                    [&](const TrackedPoint& point) { return point.error > error; });
    const uint32_t kept = uint32_t(end - tracked);
    if (kept <= 2)
        return {};

    const float dx =
        medianOf(tracked, kept, [](const TrackedPoint& point) { return point.end.x - point.start.x; });
    const float dy =
        medianOf(tracked, kept, [](const TrackedPoint& point) { return point.end.y - point.start.y; });
    // Half of the growth goes to each side. With a scale of 1.1 and a width of 100, dw is 5, so
    // both sides move outwards by 5 and the width becomes 110.
    const float growth = (scaleOf(tracked, kept) - 1) * 0.5f;
    const float dw = growth * std::fabs(box.x1 - box.x0 + 1), dh = growth * std::fabs(box.y1 - box.y0 + 1);
    return myrCorners{std::clamp(box.x0 + dx - dw, 0.f, float(previous->width)),
                      std::clamp(box.y0 + dy - dh, 0.f, float(previous->height)), box.x1 + dx + dw,
                      box.y1 + dy + dh};
}

} // namespace

void myrCorners::moveTo(const myrRect& box)
{
    constexpr float rounding = 1.5f;
    const myrCorners whole{float(box.x), float(box.y), float(myrRectRight(box)), float(myrRectBottom(box))};
    if (std::max({std::fabs(x0 - whole.x0), std::fabs(y0 - whole.y0), std::fabs(x1 - whole.x1),
                  std::fabs(y1 - whole.y1)}) > rounding)
        *this = whole;
}

myrRect myrMedianFlow(const nmbPyramidLevel_v2* previous, const nmbPyramidLevel_v2* current, uint32_t levels,
                      myrCorners& corners, uint32_t minSide)
{
    const auto moved = moveCorners(previous, current, levels, corners);
    if (!moved)
        return {};
    // Stored before the size checks, so the corners have moved even when an empty box is returned
    // below.
    corners = *moved;
    const int32_t width = myrRound<int32_t>(moved->x1 - moved->x0 + 1);
    const int32_t height = myrRound<int32_t>(moved->y1 - moved->y0 + 1);
    const int32_t frameWidth = int32_t(previous->width), frameHeight = int32_t(previous->height);
    if (std::min(width, height) < int32_t(minSide) || width >= frameWidth || height >= frameHeight)
        return {};
    // Shifts the box back when it would reach past the right or bottom edge: with x0 = 600, a
    // width of 60 and a frame width of 640, x becomes 580.
    return {uint32_t(std::min(myrRound<int32_t>(moved->x0), frameWidth - width)),
            uint32_t(std::min(myrRound<int32_t>(moved->y0), frameHeight - height)), uint32_t(width),
            uint32_t(height)};
}
