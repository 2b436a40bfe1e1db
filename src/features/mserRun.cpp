#include "features/mserRun.h"

#include "core/assertion.h"
#include "core/heap.h"
#include "core/scratch.h"

#include <algorithm>
#include <optional>

using namespace nmb::features;

int (*nmb::features::startThread)(pthread_t*, void* (*)(void*),
                                  void*) = [](pthread_t* thread, void* (*run)(void*), void* argument) {
    return pthread_create(thread, nullptr, run, argument);
};

namespace {

// Runs work(i) for all i below count, each but the last on a thread of its own as far as threads can be had.
// They have ended when this returns.
template <size_t count, class Work>
void runAll(bool onThreads, const Work& work)
{
    struct Part {
        const Work* work;
        size_t index;
        pthread_t thread;
    } parts[count];
    size_t started = 0;
    for (; onThreads && started < count - 1; ++started) {
        Part& part = parts[started];
        part.work = &work;
        part.index = started;
        const auto run = [](void* argument) -> void* {
            const Part& own = *static_cast<const Part*>(argument);
            (*own.work)(own.index);
            return nullptr;
        };
        if (startThread(&part.thread, run, &part))
            break;
    }
    for (size_t i = started; i < count; ++i)
        work(i);
    for (size_t i = 0; i < started; ++i)
        pthread_join(parts[i].thread, nullptr);
}

bool makeRoom(MserRegion*& regions, uint32_t count)
{
    freeHeap(regions);
    if (!allocateHeap(regions, std::max(count, 1u)))
        logPrint(logError, libraryTag, "ERROR: Failed to allocate memory of %i bytes.\n",
                 int(count * uint32_t(sizeof(MserRegion))));
    return regions;
}

bool prepare(nmbMserHandle* pHandle, const MserImage& image, uint32_t maxContours)
{
    const uint32_t srcWidth = image.width, srcHeight = image.height, srcStride = image.stride;
    // clang-format off
    NMB_ASSERT(mserSource, 1430, false, pHandle->nHeight == srcHeight && pHandle->nWidth == srcWidth &&
               srcWidth <= srcStride)
    // clang-format on
    if (!pHandle->plus.regions || !pHandle->minus.regions || pHandle->regionsRoom < maxContours) {
        pHandle->regionsRoom = 0;
        if (!makeRoom(pHandle->plus.regions, maxContours) || !makeRoom(pHandle->minus.regions, maxContours))
            return false;
        pHandle->regionsRoom = maxContours;
    }
    pHandle->nMaxContours = maxContours;
    pHandle->src = image.src;
    pHandle->srcStride = srcStride;
    return true;
}

// The regions of a call as the handle keeps them, and their details as long as this lives.
class Detection {
public:
    Detection(nmbMserHandle& handle, const MserImage& image, uint32_t maxContours, bool withDetails,
              bool onThreads)
    {
        if (!prepare(&handle, image, maxContours))
            return;
        handle.minus.details = handle.plus.details = nullptr;
        if (withDetails) {
            const Scratch<MserDetails>& details =
                details_.emplace(Size(maxContours) * 2 + 1, unalignedScratch);
            if (!details) {
                logPrint(logError, libraryTag, "ERROR: Failed to allocate memory for ext information.\n");
                return;
            }
            handle.minus.details = details;
            handle.plus.details = details + maxContours;
        }
        bool areComplete[2];
        runAll<2>(onThreads, [&](size_t plus) { areComplete[plus] = extractRegions(handle, !plus); });
        done = true;
        complete = areComplete[0] && areComplete[1];
    }

    bool done = false, complete = false;

private:
    std::optional<Scratch<MserDetails>> details_;
};

// Leaves as many regions as a call may return. False when some had to go.
bool trim(nmbMserHandle& handle)
{
    uint32_t &minus = handle.minus.numRegions, &plus = handle.plus.numRegions;
    const uint32_t most = handle.nMaxContours;
    if (uint64_t(minus) + plus <= most)
        return true;
    logPrint(logError, libraryTag,
             "ERROR: extracted contours exceed the maximum number allowed of %i. Please increase "
             "maxContours.\n",
             int(most));
    if (minus >= most && plus >= most)
        minus = plus = most / 2;
    else if (minus >= plus)
        minus = most - plus;
    else
        plus = most - minus;
    return false;
}

// Divides numbers below 2^30 by the same one again and again.
class Divisor {
public:
    explicit Divisor(uint32_t divisor)
        : shift_(62 - __builtin_clz(divisor - 1)), factor_(((uint64_t(1) << shift_) - 1) / divisor + 1)
    {
    }
    uint32_t operator()(uint32_t number) const { return uint32_t(number * factor_ >> shift_); }

private:
    const int shift_;
    const uint64_t factor_;
};

// Gives the pixels of a region, in their order, as columns and rows.
class Pixels {
public:
    explicit Pixels(uint32_t stride) : stride_(stride), row_(stride) {}

    template <class Take>
    void each(const MserSide& side, const MserRegion& region, Take&& take) const
    {
        uint32_t node = region.head;
        for (uint32_t i = 0; i < region.nSize; ++i) {
            const MserPixelNode& pixel = side.pixels[node];
            const uint32_t y = row_(pixel.nIndex);
            take(node, pixel.nIndex - y * stride_, y);
            node = pixel.next;
        }
    }

private:
    const uint32_t stride_;
    const Divisor row_;
};

// Regions that are written one after the other.
struct Slice {
    const MserSide* side;
    const MserRegion* regions;
    uint32_t numRegions;
    const MserOutputs* to;
    uint32_t firstContour;
    size_t firstPoint;
};

constexpr size_t slicesOfSide = 4;

// Lays out one polarity's slices behind the contours and points that are there, and writes the contours'
// sizes.
void layOut(const MserSide& side, const MserOutputs& to, Slice* slices, uint32_t& contour, uint64_t& point)
{
    const MserRegion* region = side.regions;
    const uint32_t quarter = side.numRegions / slicesOfSide;
    for (size_t i = 0; i < slicesOfSide; ++i) {
        const uint32_t count = i + 1 < slicesOfSide ? quarter : side.numRegions - 3 * quarter;
        slices[i] = {&side, region, count, &to, contour, size_t(point)};
        for (const MserRegion* const end = region + count; region != end; ++region) {
            to.numPointsInContour[contour++] = region->nSize;
            point += region->nSize;
        }
    }
}

bool fits(uint64_t points, uint32_t room)
{
    if (points <= room)
        return true;
    logPrint(logError, libraryTag,
             "ERROR: %i contour points extracted. Exceeds the maximum number of %i points allowed in the "
             "contour output buffers. Please increase pointsArraySize.\n",
             int(std::min<uint64_t>(points, INT32_MAX)), int(room));
    return false;
}

template <class Point>
void writePoints(const Slice& slice, const Pixels& pixels)
{
    Point* to = static_cast<Point*>(slice.to->points) + 2 * slice.firstPoint;
    for (uint32_t i = 0; i < slice.numRegions; ++i)
        pixels.each(*slice.side, slice.regions[i], [&](uint32_t, uint32_t x, uint32_t y) {
            *to++ = Point(x);
            *to++ = Point(y);
        });
}

template <class Point>
void writeSlices(const Slice (&slices)[2 * slicesOfSide], uint32_t stride, bool onThreads, uint64_t points)
{
    constexpr uint64_t worthThreads = 1 << 16;
    const Pixels pixels(stride);
    runAll<2 * slicesOfSide>(onThreads && points >= worthThreads, [&](size_t i) {
        const Slice& slice = slices[i];
        writePoints<Point>(slice, pixels);
        if (slice.to->rectangles && slice.numRegions)
            current(MSER_boundBox_)(static_cast<uint16_t*>(slice.to->points) + 2 * slice.firstPoint,
                                    slice.numRegions, slice.to->numPointsInContour + slice.firstContour,
                                    slice.to->rectangles + size_t(4) * slice.firstContour);
    });
}

// From contour "first" on. Components have numbers of their own in both polarities.
template <class Polarity>
void writeDetails(const MserSide& side, const MserOutputs& to, uint32_t first, int polarity,
                  uint32_t componentsBefore)
{
    for (uint32_t i = 0; i < side.numRegions; ++i) {
        const MserDetails& details = side.details[i];
        to.variation[first + i] = details.variation;
        to.nodeId[first + i] = details.nodeId + componentsBefore;
        to.nodeCounter[first + i] = details.nodeCounter + componentsBefore;
        if (to.polarity)
            static_cast<Polarity*>(to.polarity)[first + i] = Polarity(polarity);
    }
}

template <class Polarity>
void writeDetails(const nmbMserHandle& handle, const MserOutputs& to)
{
    if (!to.variation)
        return;
    writeDetails<Polarity>(handle.minus, to, 0, -1, 0);
    writeDetails<Polarity>(handle.plus, to, handle.minus.numRegions, 1, handle.minus.nodeCounter);
}

template <class Point, class Polarity>
bool writeAll(const nmbMserHandle& handle, const MserOutputs& to, bool onThreads)
{
    Slice slices[2 * slicesOfSide];
    uint32_t contours = 0;
    uint64_t points = 0;
    layOut(handle.minus, to, slices, contours, points);
    layOut(handle.plus, to, slices + slicesOfSide, contours, points);
    if (!fits(points, to.pointsArraySize))
        return false;
    writeSlices<Point>(slices, handle.nStride, onThreads, points);
    writeDetails<Polarity>(handle, to);
    *to.numContours = contours;
    return true;
}

// Writes each pixel of a polarity once, from value "at" on. A region that was found before one around it has
// its points there. "places" has the value at which each pixel stands.
void writePaths(const MserSide& side, const Pixels& pixels, uint32_t* places, uint32_t numPlaces, uint32_t at,
                uint32_t firstContour, const MserOutputs& to, const MserPaths& paths)
{
    std::fill_n(places, numPlaces, none);
    for (uint32_t i = side.numRegions; i-- > 0;) {
        const MserRegion& region = side.regions[i];
        uint32_t& begin = paths.begins[firstContour + i];
        to.numPointsInContour[firstContour + i] = region.nSize;
        begin = places[region.head];
        if (begin != none)
            continue;
        begin = at;
        pixels.each(side, region, [&](uint32_t node, uint32_t x, uint32_t y) {
            places[node] = at;
            paths.path[at++] = uint16_t(x);
            paths.path[at++] = uint16_t(y);
        });
    }
}

} // namespace

uint32_t nmb::features::findRegions(MserForm form, bool onThreads, nmbMserHandle* handle,
                                    const MserImage& image, uint32_t maxContours, const MserOutputs& outputs)
{
    if (!isOurs(handle) || handle->isNN8 != (form == MserForm::secondNN8))
        return 0;
    *outputs.numContours = 0;
    const Detection detection(*handle, image, maxContours, outputs.variation, onThreads);
    if (!detection.done)
        return 0;
    const bool whole = trim(*handle);
    const auto write = form == MserForm::first ? writeAll<uint32_t, int32_t> : writeAll<uint16_t, int8_t>;
    return write(*handle, outputs, onThreads) && whole && detection.complete;
}

uint32_t nmb::features::findPaths(bool onThreads, nmbMserHandle* handle, const MserImage& image,
                                  uint32_t maxContours, const MserOutputs& outputs, const MserPaths& paths)
{
    if (!isOurs(handle) || handle->isNN8)
        return 0;
    if (paths.size != image.width * image.height * 4) {
        logPrint(logError, libraryTag,
                 "Error: pathArraySize %d is not equal to srcWidth*srcHeight*4 (=%d*%d*4) .\n",
                 int(paths.size), int(image.width), int(image.height));
        return 0;
    }
    *outputs.numContours = 0;
    const Detection detection(*handle, image, maxContours, true, onThreads);
    if (!detection.done)
        return 0;
    const bool whole = trim(*handle);
    const Scratch<uint32_t> places(handle->nNumPixels, 32);
    if (!places) {
        logPrint(logError, libraryTag, "Out of memory.\n");
        return 0;
    }
    const Pixels pixels(handle->nStride);
    const uint32_t numMinus = handle->minus.numRegions, contours = numMinus + handle->plus.numRegions;
    writePaths(handle->minus, pixels, places, handle->nNumPixels, 0, 0, outputs, paths);
    writePaths(handle->plus, pixels, places, handle->nNumPixels, paths.size / 2, numMinus, outputs, paths);
    current(MSER_boundBox_v3_)(contours, outputs.numPointsInContour, paths.begins, paths.path,
                               outputs.rectangles);
    writeDetails<int8_t>(*handle, outputs);
    *outputs.numContours = contours;
    return whole && detection.complete;
}

uint32_t nmb::features::findBySide(bool onThreads, nmbMserHandle* handle, const MserImage& image,
                                   uint32_t maxContours, const MserOutputs& minus, const MserOutputs& plus)
{
    if (!isOurs(handle) || handle->isNN8)
        return 0;
    const Detection detection(*handle, image, maxContours, true, onThreads);
    if (!detection.done)
        return 0;
    *minus.numContours = *plus.numContours = 0;
    Slice slices[2 * slicesOfSide];
    uint32_t numMinus = 0, numPlus = 0;
    uint64_t pointsMinus = 0, pointsPlus = 0;
    layOut(handle->minus, minus, slices, numMinus, pointsMinus);
    if (!fits(pointsMinus, minus.pointsArraySize))
        return 0;
    layOut(handle->plus, plus, slices + slicesOfSide, numPlus, pointsPlus);
    if (!fits(pointsPlus, plus.pointsArraySize))
        return 0;
    writeSlices<uint16_t>(slices, handle->nStride, onThreads, pointsMinus + pointsPlus);
    writeDetails<int8_t>(handle->minus, minus, 0, -1, 0);
    writeDetails<int8_t>(handle->plus, plus, 0, 1, handle->minus.nodeCounter);
    *minus.numContours = numMinus;
    *plus.numContours = numPlus;
    return detection.complete;
}
