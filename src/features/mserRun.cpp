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

// Calls work(i) for all i below "count" and returns when all calls have ended. With onThreads, all but the
// last call get a thread of their own; when no thread can be started, the remaining calls run one after the
// other in this thread.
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

// Replaces a list of regions by a new one with "count" entries.
bool reallocate(MserRegion*& regions, uint32_t count)
{
    freeHeap(regions);
    if (!allocateHeap(regions, std::max(count, 1u)))
        logPrint(logError, libraryTag, "ERROR: Failed to allocate memory of %i bytes.\n",
                 int(count * uint32_t(sizeof(MserRegion))));
    return regions;
}

// Sets the image and the capacity of a call. False when the image doesn't fit the handle or memory is
// missing.
bool prepare(nmbMserHandle& handle, const MserImage& image, uint32_t maxContours)
{
    if (handle.nHeight != image.height || handle.nWidth != image.width || image.width > image.stride) {
        logAssertion(mserSource, 1430,
                     "pHandle->nHeight == srcHeight && pHandle->nWidth == srcWidth && srcWidth <= srcStride");
        return false;
    }
    if (!handle.plus.regions || !handle.minus.regions || handle.regionsCapacity < maxContours) {
        handle.regionsCapacity = 0;
        if (!reallocate(handle.plus.regions, maxContours) || !reallocate(handle.minus.regions, maxContours))
            return false;
        handle.regionsCapacity = maxContours;
    }
    handle.nMaxContours = maxContours;
    handle.src = image.src;
    handle.srcStride = image.stride;
    return true;
}

// Finds the regions of both polarities. The regions stay in the handle, but their details live only as long
// as this object.
class Detection {
public:
    Detection(nmbMserHandle& handle, const MserImage& image, uint32_t maxContours, bool withDetails,
              bool onThreads)
    {
        if (!prepare(handle, image, maxContours))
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

// Drops the regions found last until both polarities together have at most nMaxContours. The polarity with
// more regions loses them, or both if each has nMaxContours. Returns false if some were dropped.
bool trim(nmbMserHandle& handle)
{
    uint32_t &minus = handle.minus.numRegions, &plus = handle.plus.numRegions;
    const uint32_t limit = handle.nMaxContours;
    if (uint64_t(minus) + plus <= limit)
        return true;
    logPrint(logError, libraryTag,
             "ERROR: extracted contours exceed the maximum number allowed of %i. Please increase "
             "maxContours.\n",
             int(limit));
    if (minus >= limit && plus >= limit)
        minus = plus = limit / 2;
    else if (minus >= plus)
        minus = limit - plus;
    else
        plus = limit - minus;
    return false;
}

// Visits the pixels of regions. The stride is that of the mask.
class PixelWalker {
public:
    explicit PixelWalker(uint32_t stride) : stride_(stride), inverse_((uint64_t(1) << 42) / stride + 1) {}

    // Calls visit(node, x, y) for each pixel of a region, in the order of its component's list: "node" is the
    // pixel's index in flood.pixels, (x, y) its position in the image.
    template <class Visit>
    void each(const MserFlood& flood, const MserRegion& region, Visit&& visit) const
    {
        uint32_t node = region.head;
        for (uint32_t i = 0; i < region.nSize; ++i) {
            const MserPixelNode& pixel = flood.pixels[node];
            const uint32_t y = uint32_t(pixel.nIndex * inverse_ >> 42);
            visit(node, pixel.nIndex - y * stride_, y);
            node = pixel.next;
        }
    }

private:
    const uint32_t stride_;
    // 2^42 / stride, rounded up: exact for all pixels, as there are fewer than 2^13 columns and 2^16 rows
    const uint64_t inverse_;
};

// The regions of each polarity are divided into four slices, which threads write side by side.
struct Slice {
    const MserFlood* flood;
    const MserRegion* regions;
    uint32_t numRegions;
    const MserOutputs* to;
    uint32_t firstContour; // the index of the slice's first region in the caller's arrays
    size_t firstPoint;
};

constexpr size_t slicesPerPolarity = 4;

// Divides the regions of one polarity into four slices, and writes the regions' sizes to the caller's array.
// "contour" and "point" are the next free indices in the caller's arrays.
void makeSlices(const MserFlood& flood, const MserOutputs& to, Slice* slices, uint32_t& contour,
                uint64_t& point)
{
    const MserRegion* region = flood.regions;
    const uint32_t quarter = flood.numRegions / slicesPerPolarity;
    for (size_t i = 0; i < slicesPerPolarity; ++i) {
        const uint32_t count = i + 1 < slicesPerPolarity ? quarter : flood.numRegions - 3 * quarter;
        slices[i] = {&flood, region, count, &to, contour, size_t(point)};
        for (const MserRegion* const end = region + count; region != end; ++region) {
            to.numPointsInContour[contour++] = region->nSize;
            point += region->nSize;
        }
    }
}

bool fits(uint64_t points, uint32_t pointsArraySize)
{
    if (points <= pointsArraySize)
        return true;
    logPrint(logError, libraryTag,
             "ERROR: %i contour points extracted. Exceeds the maximum number of %i points allowed in the "
             "contour output buffers. Please increase pointsArraySize.\n",
             int(std::min<uint64_t>(points, INT32_MAX)), int(pointsArraySize));
    return false;
}

template <class Point>
void writePoints(const Slice& slice, const PixelWalker& pixels)
{
    Point* to = static_cast<Point*>(slice.to->points) + 2 * slice.firstPoint;
    for (uint32_t i = 0; i < slice.numRegions; ++i)
        pixels.each(*slice.flood, slice.regions[i], [&](uint32_t, uint32_t x, uint32_t y) {
            *to++ = Point(x);
            *to++ = Point(y);
        });
}

template <class Point>
void writeSlices(const Slice (&slices)[2 * slicesPerPolarity], uint32_t stride, bool onThreads,
                 uint64_t points)
{
    constexpr uint64_t pointsWorthThreads = 1 << 16;
    const PixelWalker pixels(stride);
    runAll<2 * slicesPerPolarity>(onThreads && points >= pointsWorthThreads, [&](size_t i) {
        const Slice& slice = slices[i];
        writePoints<Point>(slice, pixels);
        if (slice.to->rectangles && slice.numRegions)
            current(MSER_boundBox_)(static_cast<uint16_t*>(slice.to->points) + 2 * slice.firstPoint,
                                    slice.numRegions, slice.to->numPointsInContour + slice.firstContour,
                                    slice.to->rectangles + size_t(4) * slice.firstContour);
    });
}

// Writes the details of a polarity's regions from the contour "first" on. Each polarity numbers its
// components from 0: firstNode is added to make the numbers unique.
template <class Polarity>
void writeDetails(const MserFlood& flood, const MserOutputs& to, uint32_t first, int polarity,
                  uint32_t firstNode)
{
    for (uint32_t i = 0; i < flood.numRegions; ++i) {
        const MserDetails& details = flood.details[i];
        to.variation[first + i] = details.variation;
        to.nodeId[first + i] = details.nodeId + firstNode;
        to.nodeCounter[first + i] = details.nodeCounter + firstNode;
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
    Slice slices[2 * slicesPerPolarity];
    uint32_t contours = 0;
    uint64_t points = 0;
    makeSlices(handle.minus, to, slices, contours, points);
    makeSlices(handle.plus, to, slices + slicesPerPolarity, contours, points);
    if (!fits(points, to.pointsArraySize))
        return false;
    writeSlices<Point>(slices, handle.nStride, onThreads, points);
    writeDetails<Polarity>(handle, to);
    *to.numContours = contours;
    return true;
}

// Writes each pixel of a polarity's regions once, from paths.path[next] on. Inner regions are found before
// those around them. Written in reverse order, an inner region is already in the path, as a part of the outer
// one. pathIndex holds the place of each pixel in the path; it has numNodes entries.
void writePaths(const MserFlood& flood, const PixelWalker& pixels, uint32_t* pathIndex, uint32_t numNodes,
                uint32_t next, uint32_t firstContour, const MserOutputs& to, const MserPaths& paths)
{
    std::fill_n(pathIndex, numNodes, none);
    for (uint32_t i = flood.numRegions; i-- > 0;) {
        const MserRegion& region = flood.regions[i];
        uint32_t& begin = paths.begins[firstContour + i];
        to.numPointsInContour[firstContour + i] = region.nSize;
        begin = pathIndex[region.head];
        if (begin != none)
            continue;
        begin = next;
        pixels.each(flood, region, [&](uint32_t node, uint32_t x, uint32_t y) {
            pathIndex[node] = next;
            paths.path[next++] = uint16_t(x);
            paths.path[next++] = uint16_t(y);
        });
    }
}

} // namespace

uint32_t nmb::features::findRegions(MserForm form, bool onThreads, nmbMserHandle* handle,
                                    const MserImage& image, uint32_t maxContours, const MserOutputs& outputs)
{
    if (!isOurs(handle) || handle->isNN8 != (form == MserForm::narrowNN8))
        return 0;
    *outputs.numContours = 0;
    const Detection detection(*handle, image, maxContours, outputs.variation, onThreads);
    if (!detection.done)
        return 0;
    const bool hadRoom = trim(*handle);
    const auto write = form == MserForm::wide ? writeAll<uint32_t, int32_t> : writeAll<uint16_t, int8_t>;
    return write(*handle, outputs, onThreads) && hadRoom && detection.complete;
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
    const bool hadRoom = trim(*handle);
    const Scratch<uint32_t> pathIndex(handle->nNumPixels, 32);
    if (!pathIndex) {
        logPrint(logError, libraryTag, "Out of memory.\n");
        return 0;
    }
    const PixelWalker pixels(handle->nStride);
    const uint32_t numMinus = handle->minus.numRegions, contours = numMinus + handle->plus.numRegions;
    writePaths(handle->minus, pixels, pathIndex, handle->nNumPixels, 0, 0, outputs, paths);
    writePaths(handle->plus, pixels, pathIndex, handle->nNumPixels, paths.size / 2, numMinus, outputs, paths);
    current(MSER_boundBox_v3_)(contours, outputs.numPointsInContour, paths.begins, paths.path,
                               outputs.rectangles);
    writeDetails<int8_t>(*handle, outputs);
    *outputs.numContours = contours;
    return hadRoom && detection.complete;
}

uint32_t nmb::features::findByPolarity(bool onThreads, nmbMserHandle* handle, const MserImage& image,
                                       uint32_t maxContours, const MserOutputs& minus,
                                       const MserOutputs& plus)
{
    if (!isOurs(handle) || handle->isNN8)
        return 0;
    const Detection detection(*handle, image, maxContours, true, onThreads);
    if (!detection.done)
        return 0;
    *minus.numContours = *plus.numContours = 0;
    Slice slices[2 * slicesPerPolarity];
    uint32_t numMinus = 0, numPlus = 0;
    uint64_t pointsMinus = 0, pointsPlus = 0;
    makeSlices(handle->minus, minus, slices, numMinus, pointsMinus);
    if (!fits(pointsMinus, minus.pointsArraySize))
        return 0;
    makeSlices(handle->plus, plus, slices + slicesPerPolarity, numPlus, pointsPlus);
    if (!fits(pointsPlus, plus.pointsArraySize))
        return 0;
    writeSlices<uint16_t>(slices, handle->nStride, onThreads, pointsMinus + pointsPlus);
    writeDetails<int8_t>(handle->minus, minus, 0, -1, 0);
    writeDetails<int8_t>(handle->plus, plus, 0, 1, handle->minus.nodeCounter);
    *minus.numContours = numMinus;
    *plus.numContours = numPlus;
    return detection.complete;
}
