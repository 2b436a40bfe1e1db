// Flood fill by horizontal runs of pixels.
#include "core/rows.h"
#include "core/scratch.h"
#include "lanes/blocks.h"
#include "shapes/functions.h"

#include <algorithm>
#include <cstring>

using namespace nmb::shapes;

namespace {

constexpr uint64_t oneInEachByte = 0x0101010101010101;

uint64_t load8(const uint8_t* from)
{
    uint64_t word;
    memcpy(&word, from, 8);
    return word;
}

struct SourceAndResult {
    uint32_t width, height;
    Plane<const uint8_t> src;
    Plane<uint8_t> dst;
};

// A row of the source and of the result. A pixel is open when it has the seed's value and isn't filled yet.
// With IsCopy the result began as a copy of the source, so that open pixels still have the seed's value in
// it. Otherwise it began with zeros.
template <bool IsCopy>
struct Row {
    const uint8_t *src, *dst;
    uint8_t seedValue;

    // Returns 0 for an open pixel, else another value.
    uint8_t closed(uint32_t x) const { return IsCopy ? dst[x] ^ seedValue : (src[x] ^ seedValue) | dst[x]; }
    // Does the same as closed() for the 8 pixels from x on: each has a byte of the result.
    uint64_t closed8(uint32_t x) const
    {
        const uint64_t seedValues = seedValue * oneInEachByte;
        return IsCopy ? load8(dst + x) ^ seedValues : (load8(src + x) ^ seedValues) | load8(dst + x);
    }
    void prefetch(uint32_t x) const
    {
        prefetchAhead<1>(dst + x);
        if (!IsCopy)
            prefetchAhead<1>(src + x);
    }
    bool isFilled(uint32_t x) const { return src[x] == seedValue && closed(x); }

    // Returns the column of the first open pixel from x on, or "end" when there is none.
    uint32_t nextOpen(uint32_t x, uint32_t end) const
    {
        for (; x + 8 <= end; x += 8) {
            // Marks bytes that are 0 by their highest bit. Only the lowest mark is certain to be right.
            const uint64_t word = closed8(x), open = (word - oneInEachByte) & ~word & oneInEachByte << 7;
            if (open)
                return x + uint32_t(__builtin_ctzll(open)) / 8;
        }
        while (x < end && closed(x))
            ++x;
        return x;
    }
    // Returns the column of the first pixel from x on that isn't open, or "end" when there is none.
    uint32_t nextClosed(uint32_t x, uint32_t end) const
    {
        for (; x + 8 <= end; x += 8) {
            if (x % 32 < 8)
                prefetch(x);
            if (const uint64_t word = closed8(x))
                return x + uint32_t(__builtin_ctzll(word)) / 8;
        }
        while (x < end && !closed(x))
            ++x;
        return x;
    }
    // Returns the first column of the run of open pixels that contains x.
    uint32_t runStart(uint32_t x) const
    {
        for (; x >= 8; x -= 8)
            if (const uint64_t word = closed8(x - 8))
                return x - uint32_t(__builtin_clzll(word)) / 8;
        while (x && !closed(x - 1))
            --x;
        return x;
    }
};

// Fills run by run. Filled runs wait in a ring buffer until the rows above and below them are searched for
// open pixels. When the ring is full, runs are dropped; a scan of the whole image then continues the fill.
template <bool IsCopy>
class FloodFill {
public:
    // The ring buffer has 48 bytes for each pixel of the image's longer side, which is room for two runs.
    FloodFill(const SourceAndResult& images, uint8_t seedValue, uint8_t fillValue, bool eightNeighbours,
              void* ring)
        : images_(images), seedValue_(seedValue), fillValue_(fillValue), reach_(eightNeighbours),
          ring_(static_cast<uint8_t*>(ring)), capacity_(2 * std::max(images.width, images.height))
    {
    }

    nmbConnectedComponent run(uint32_t x, uint32_t y)
    {
        area_ = {0, seedValue_, x, y, x, y};
        const Row<IsCopy> row = rowAt(y);
        const uint32_t left = row.runStart(x), right = row.nextClosed(x, images_.width) - 1;
        fillRun({y, left, right, right + 1, right, 1});
        searchNeighbours();
        while (hasDropped_) {
            hasDropped_ = false;
            continueDropped();
        }
        area_.rectWidth -= area_.rectLeft - 1;
        area_.rectHeight -= area_.rectTop - 1;
        return area_;
    }

private:
    // A run and its parent, the run next to which it was found. The first run has an empty parent.
    struct Run {
        uint32_t y, left, right;
        uint32_t parentLeft, parentRight;
        int32_t direction; // from the parent's row to this one: 1 or -1
    };

    Row<IsCopy> rowAt(uint32_t y) const { return {images_.src.row(y), images_.dst.row(y), seedValue_}; }

    void fillRun(const Run& run)
    {
        memset(images_.dst.row(run.y) + run.left, fillValue_, run.right - run.left + 1);
        area_.pixelCount += run.right - run.left + 1;
        area_.rectLeft = std::min(area_.rectLeft, run.left);
        area_.rectWidth = std::max(area_.rectWidth, run.right);
        area_.rectTop = std::min(area_.rectTop, run.y);
        area_.rectHeight = std::max(area_.rectHeight, run.y);
        if (waiting_ == capacity_) {
            hasDropped_ = true;
            return;
        }
        memcpy(ring_ + sizeof(Run) * write_, &run, sizeof run);
        write_ = write_ + 1 == capacity_ ? 0 : write_ + 1;
        ++waiting_;
    }

    void searchNeighbours()
    {
        while (waiting_) {
            Run run;
            memcpy(&run, ring_ + sizeof(Run) * read_, sizeof run);
            read_ = read_ + 1 == capacity_ ? 0 : read_ + 1;
            --waiting_;
            const uint32_t left = run.left - (run.left >= reach_ ? reach_ : 0),
                           right = run.right + 1 + reach_;
            searchRow(run, run.direction, left, right);
            // In the parent's row, only the columns beside the parent are searched: the parent itself is
            // filled.
            searchRow(run, -run.direction, left, run.parentLeft);
            searchRow(run, -run.direction, run.parentRight + 1, right);
        }
    }

    // Fills all runs of open pixels in the row above or below the parent (direction -1 or 1) that have a
    // pixel in the columns from x to end - 1.
    void searchRow(const Run& parent, int32_t direction, uint32_t x, uint32_t end)
    {
        const uint32_t y = parent.y + uint32_t(direction);
        if (y >= images_.height)
            return;
        const Row<IsCopy> row = rowAt(y);
        end = std::min(end, images_.width);
        bool first = true; // only the first run can begin before x
        for (; (x = row.nextOpen(x, end)) < end; first = false) {
            const uint32_t left = first ? row.runStart(x) : x;
            const uint32_t stop = row.nextClosed(x, images_.width);
            fillRun({y, left, stop - 1, parent.left, parent.right, direction});
            x = stop + 1;
        }
    }

    // Goes on with runs that were dropped because the ring was full: scans the whole image for open pixels
    // that touch filled ones, and fills from there.
    void continueDropped()
    {
        for (uint32_t y = 0; y < images_.height; ++y) {
            const Row<IsCopy> row = rowAt(y);
            for (uint32_t x = 0; (x = row.nextOpen(x, images_.width)) < images_.width;) {
                const uint32_t stop = row.nextClosed(x, images_.width);
                if ((y && touchesFilled(rowAt(y - 1), x, stop)) ||
                    (y + 1 < images_.height && touchesFilled(rowAt(y + 1), x, stop))) {
                    fillRun({y, x, stop - 1, stop, stop - 1, 1});
                    searchNeighbours();
                }
                x = stop + 1;
            }
        }
    }

    // Whether a run from x to end - 1 touches a filled pixel in the row next to it.
    bool touchesFilled(const Row<IsCopy>& row, uint32_t x, uint32_t end) const
    {
        end = std::min(end + reach_, images_.width);
        for (x -= x >= reach_ ? reach_ : 0; x < end; ++x)
            if (row.isFilled(x))
                return true;
        return false;
    }

    const SourceAndResult images_;
    const uint8_t seedValue_, fillValue_;
    const uint32_t reach_; // 1 when pixels that touch at a corner are connected, else 0
    uint8_t* const ring_;
    const uint32_t capacity_; // in runs
    uint32_t read_ = 0, write_ = 0, waiting_ = 0;
    bool hasDropped_ = false;
    nmbConnectedComponent area_; // until run() ends, its width and height are the last column and row
};

} // namespace

void nmbFloodfillSimpleu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride, uint32_t seedX, uint32_t seedY, uint8_t newValue,
                           nmbConnectedComponent* component, uint8_t connectivity, void* lineBuffer)
{
    const SourceAndResult images = {srcWidth, srcHeight, {src, srcStride}, {dst, dstStride}};
    const size_t size = size_t(dstStride) * srcHeight;
    memset(dst, 0, size);
    nmbConnectedComponent area = {};
    if (seedX < srcWidth && seedY < srcHeight) {
        const uint8_t marker = newValue ? newValue : 255; // 0 would mean "not filled yet"
        area = FloodFill<false>(images, images.src.row(seedY)[seedX], marker, connectivity == 8, lineBuffer)
                   .run(seedX, seedY);
        if (!newValue)
            memset(dst, 0, size);
    }
    if (component)
        *component = area;
}

nmbResult nmbFloodfillMergedu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride, uint32_t seedX, uint32_t seedY,
                                uint8_t newValue, nmbConnectedComponent* component, uint8_t connectivity)
{
    const SourceAndResult images = {srcWidth, srcHeight, {src, srcStride}, {dst, dstStride}};
    if (seedX >= srcWidth || seedY >= srcHeight)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    const Scratch<uint8_t> lineBuffer(Size(std::max(srcWidth, srcHeight)) * 48);
    if (!lineBuffer)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto copySource = [&] {
        for (uint32_t y = 0; y < srcHeight; ++y)
            copyRow(images.dst.row(y), images.src.row(y), srcWidth);
    };
    copySource();
    const uint8_t seedValue = images.src.row(seedY)[seedX];
    const uint8_t marker = newValue == seedValue ? uint8_t(~seedValue) : newValue;
    const nmbConnectedComponent area =
        FloodFill<true>(images, seedValue, marker, connectivity == 8, lineBuffer).run(seedX, seedY);
    if (newValue == seedValue)
        copySource();
    if (!component)
        return NIMBRO_RESULT_FAIL;
    *component = area;
    return NIMBRO_RESULT_OK;
}
