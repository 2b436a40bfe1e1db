/*
 * Follows an object from frame to frame by comparing the column and row sums of its luma rather
 * than single pixels. Each update takes a rough box, steadies its size with the median of a ring
 * of recent sizes, and shifts it to where the sums fit the stored profiles best. It then takes new
 * profiles from the result for the next call. The search needs the profiles of the previous box,
 * so they are replaced only after it.
 */
#include "engine/tracker/projection.h"

#include "engine/tracker/numbers.h"
#include "nimbro.h"

#include <algorithm>
#include <cstdlib>

myrProjectionTracker::myrProjectionTracker(zunSize2D frame, uint32_t stride, const uint8_t* luma,
                                           const myrRect& box)
    : frame_(frame), stride_(stride)
{
    setReference(luma, box);
    widths_[0] = box.w;
    heights_[0] = box.h;
}

void myrProjectionTracker::setReference(const uint8_t* luma, const myrRect& box)
{
    columns_.sums.assign(box.w, 0);
    rows_.sums.assign(box.h, 0);
    for (uint32_t y = 0; y < box.h; ++y) {
        const uint8_t* const row = luma + size_t(box.y + y) * stride_ + box.x;
        uint32_t sum = 0;
        for (uint32_t x = 0; x < box.w; ++x) {
            columns_.sums[x] += row[x];
            sum += row[x];
        }
        rows_.sums[y] = sum;
    }
    for (Profile* profile : {&columns_, &rows_}) {
        // Entry 0 has no predecessor and stays 0. A falling step wraps: sums 500 and 300 store
        // 2^32 - 200, which the unsigned subtraction in difference() undoes.
        profile->steps.assign(profile->sums.size(), 0);
        for (size_t i = 1; i < profile->sums.size(); ++i)
            profile->steps[i] = profile->sums[i] - profile->sums[i - 1];
    }
}

void myrProjectionTracker::remember(zunSize2D size)
{
    ++sizes_;
    widths_[next_] = size.width;
    heights_[next_] = size.height;
    next_ = (next_ + 1) % historySize;
}

myrRect myrProjectionTracker::update(const uint8_t* luma, const myrRect& box)
{
    constexpr uint32_t patience = 11;
    // An empty box leaves the profiles and the size history as they were, so a later box can still
    // be matched against them.
    if (box.empty()) {
        ++misses_;
        return box;
    }
    // Empty boxes and failed searches both count as misses. After 11 in a row the next box that is
    // not empty is returned unchanged and restarts history and profiles.
    if (misses_ >= patience) {
        misses_ = 0;
        sizes_ = 1;
        next_ = 1;
        widths_[0] = box.w;
        heights_[0] = box.h;
        setReference(luma, box);
        return box;
    }
    zunSize2D size{box.w, box.h};
    remember(size);
    if (sizes_ >= historySize) {
        // The median works on a copy, so the ring keeps the order that next_ relies on.
        uint32_t sorted[historySize];
        std::copy_n(widths_, historySize, sorted);
        size.width = myrSelectMedianU32(sorted, historySize);
        std::copy_n(heights_, historySize, sorted);
        size.height = myrSelectMedianU32(sorted, historySize);
    }
    myrRect found = box;
    misses_ = search(luma, size, found) ? 0 : misses_ + 1;
    // The median can be wider than the given box. At x = 1900 in a frame 1920 wide, a median of 30
    // is cut to 20.
    found.w = std::min(size.width, frame_.width - found.x);
    found.h = std::min(size.height, frame_.height - found.y);
    setReference(luma, found);
    return found;
}

// Adds the errors in level and in step. For reference sums 100, 150, the sums 110, 160 cost 10 +
// 10 + 0, but 110, 140 cost 10 + 10 + 20, so an even change of brightness costs less than a
// changed shape.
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
    const int32_t radius = int32_t(frame_.width / 64);
    const uint32_t width = uint32_t(columns_.sums.size()), height = uint32_t(rows_.sums.size());
    // Windows of the reference's size are compared, but the box gets the new size, so both must
    // fit at every position tried.
    const uint32_t maxWidth = std::max(width, size.width), maxHeight = std::max(height, size.height);
    const int32_t x = int32_t(box.x), y = int32_t(box.y);
    const int32_t left = std::max(0, x - radius), top = std::max(0, y - radius);
    const int32_t right = std::min(int32_t(frame_.width - maxWidth), x + radius);
    const int32_t bottom = std::min(int32_t(frame_.height - maxHeight), y + radius);
    if (left >= right || top >= bottom || !x || !y || box.x + size.width >= frame_.width ||
        box.y + size.height >= frame_.height)
        return false;

    // One extra column and row hold the zeros that an integral image starts with.
    const uint32_t pitch = uint32_t(right - left) + width + 1, rowCount = uint32_t(bottom - top) + height + 1;
    integral_.resize(size_t(pitch) * rowCount);
    nmbIntegrateImageu8_v2(luma + size_t(top) * stride_ + left, pitch - 1, rowCount - 1, stride_,
                           integral_.data(), pitch * 4);
    uint32_t best = 1 << 30;
    const auto look = [&](int32_t u, int32_t v) {
        const uint32_t* const upper = &integral_[size_t(v - top) * pitch + uint32_t(u - left)];
        const uint32_t* const lower = upper + size_t(height) * pitch;
        const uint32_t cost =
            difference(columns_,
                       [&](uint32_t i) { return lower[i + 1] - lower[i] - (upper[i + 1] - upper[i]); }) +
            difference(rows_, [&](uint32_t i) {
                const uint32_t* const row = upper + size_t(i) * pitch;
                return row[pitch + width] - row[pitch] - (row[width] - row[0]);
            });
        if (cost <= best) {
            best = cost;
            box.x = uint32_t(u);
            box.y = uint32_t(v);
        }
    };
    // At a width of 1920 with full room, this tries 8 x 8 coarse positions and then up to 9 x 9
    // around the best, instead of 61 x 61.
    constexpr int32_t step = 8;
    for (int32_t v = top; v <= bottom; v += step)
        for (int32_t u = left; u <= right; u += step)
            look(u, v);
    // Copied because look() moves the box while the loops below still need a fixed centre.
    const int32_t coarseX = int32_t(box.x), coarseY = int32_t(box.y);
    for (int32_t v = std::max(coarseY - step / 2, top); v <= std::min(coarseY + step / 2, bottom); ++v)
        for (int32_t u = std::max(coarseX - step / 2, left); u <= std::min(coarseX + step / 2, right); ++u)
            look(u, v);
    return true;
}
