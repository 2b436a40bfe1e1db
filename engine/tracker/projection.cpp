#include "engine/tracker/projection.h"

#include "engine/tracker/numbers.h"
#include "nimbro.h"

#include <algorithm>
#include <cstdlib>

myrProjectionTracker::myrProjectionTracker(zunSize2D frame, uint32_t stride, const uint8_t* luma,
                                           const myrRect& box)
    : frame(frame), stride(stride)
{
    setReference(luma, box);
    widths[0] = box.w;
    heights[0] = box.h;
}

void myrProjectionTracker::setReference(const uint8_t* luma, const myrRect& box)
{
    columns.sums.assign(box.w, 0);
    rows.sums.assign(box.h, 0);
    for (uint32_t y = 0; y < box.h; ++y) {
        const uint8_t* const row = luma + size_t(box.y + y) * stride + box.x;
        uint32_t sum = 0;
        for (uint32_t x = 0; x < box.w; ++x) {
            columns.sums[x] += row[x];
            sum += row[x];
        }
        rows.sums[y] = sum;
    }
    for (Profile* profile : {&columns, &rows}) {
        profile->steps.assign(profile->sums.size(), 0);
        for (size_t i = 1; i < profile->sums.size(); ++i)
            profile->steps[i] = profile->sums[i] - profile->sums[i - 1];
    }
}

void myrProjectionTracker::remember(zunSize2D size)
{
    ++sizes;
    widths[next] = size.width;
    heights[next] = size.height;
    next = (next + 1) % historySize;
}

myrRect myrProjectionTracker::update(const uint8_t* luma, const myrRect& box)
{
    constexpr uint32_t patience = 11;
    if (box.empty()) {
        ++misses;
        return box;
    }
    if (misses >= patience) {
        misses = 0;
        sizes = 1;
        next = 1;
        widths[0] = box.w;
        heights[0] = box.h;
        setReference(luma, box);
        return box;
    }
    zunSize2D size{box.w, box.h};
    remember(size);
    if (sizes >= historySize) {
        uint32_t sorted[historySize];
        std::copy_n(widths, historySize, sorted);
        size.width = myrSelectMedianU32(sorted, historySize);
        std::copy_n(heights, historySize, sorted);
        size.height = myrSelectMedianU32(sorted, historySize);
    }
    myrRect found = box;
    misses = search(luma, size, found) ? 0 : misses + 1;
    found.w = std::min(size.width, frame.width - found.x);
    found.h = std::min(size.height, frame.height - found.y);
    setReference(luma, found);
    return found;
}

template <class SumAt>
uint32_t myrProjectionTracker::difference(const Profile& reference, SumAt&& sumAt)
{
    uint32_t result = 0, previous = 0;
    for (uint32_t i = 0; i < reference.sums.size(); ++i) {
        const uint32_t sum = sumAt(i);
        result += uint32_t(std::abs(int32_t(sum - reference.sums[i])));
        if (i)
            result += uint32_t(std::abs(int32_t(sum - previous - reference.steps[i])));
        previous = sum;
    }
    return result;
}

// Moves the box to where the sums of its columns and rows match those of the previous box best. Returns
// false, and leaves the box alone, when it touches the frame's border or has no room to move.
bool myrProjectionTracker::search(const uint8_t* luma, zunSize2D size, myrRect& box)
{
    const int32_t radius = int32_t(frame.width / 64);
    const uint32_t width = uint32_t(columns.sums.size()), height = uint32_t(rows.sums.size());
    const uint32_t maxWidth = std::max(width, size.width), maxHeight = std::max(height, size.height);
    const int32_t x = int32_t(box.x), y = int32_t(box.y);
    const int32_t left = std::max(0, x - radius), top = std::max(0, y - radius);
    const int32_t right = std::min(int32_t(frame.width - maxWidth), x + radius);
    const int32_t bottom = std::min(int32_t(frame.height - maxHeight), y + radius);
    if (left >= right || top >= bottom || !x || !y || box.x + size.width >= frame.width ||
        box.y + size.height >= frame.height)
        return false;

    const uint32_t pitch = uint32_t(right - left) + width + 1, rowCount = uint32_t(bottom - top) + height + 1;
    integral.resize(size_t(pitch) * rowCount);
    nmbIntegrateImageu8_v2(luma + size_t(top) * stride + left, pitch - 1, rowCount - 1, stride,
                           integral.data(), pitch * 4);
    uint32_t best = 1 << 30;
    const auto look = [&](int32_t u, int32_t v) {
        const uint32_t* const upper = &integral[size_t(v - top) * pitch + uint32_t(u - left)];
        const uint32_t* const lower = upper + size_t(height) * pitch;
        const uint32_t cost =
            difference(columns,
                       [&](uint32_t i) { return lower[i + 1] - lower[i] - (upper[i + 1] - upper[i]); }) +
            difference(rows, [&](uint32_t i) {
                const uint32_t* const row = upper + size_t(i) * pitch;
                return row[pitch + width] - row[pitch] - (row[width] - row[0]);
            });
        if (cost <= best) {
            best = cost;
            box.x = uint32_t(u);
            box.y = uint32_t(v);
        }
    };
    constexpr int32_t step = 8;
    for (int32_t v = top; v <= bottom; v += step)
        for (int32_t u = left; u <= right; u += step)
            look(u, v);
    const int32_t coarseX = int32_t(box.x), coarseY = int32_t(box.y);
    for (int32_t v = std::max(coarseY - step / 2, top); v <= std::min(coarseY + step / 2, bottom); ++v)
        for (int32_t u = std::max(coarseX - step / 2, left); u <= std::min(coarseX + step / 2, right); ++u)
            look(u, v);
    return true;
}
