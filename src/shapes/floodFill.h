// Filling, but for how long runs are followed.
#pragma once

#include "core/scratch.h"
#include "nimbro/shapes.h"

#include <algorithm>
#include <cstring>

namespace nmb::shapes::flood {

constexpr uint64_t eachByte = 0x0101010101010101; // byte of a word

inline uint64_t load8(const uint8_t* from)
{
    uint64_t word;
    memcpy(&word, from, 8);
    return word;
}

struct Images {
    const uint8_t* src;
    uint32_t width, height, srcStride;
    uint8_t* dst;
    uint32_t dstStride;

    const uint8_t* from(uint32_t y) const { return src + size_t(y) * srcStride; }
    uint8_t* to(uint32_t y) const { return dst + size_t(y) * dstStride; }
};

// One row of an image that is being filled. A pixel is open when it has the seed's value and isn't filled
// yet: the result is still 0 there, or, in a copy of the source, the seed's value.
template <bool Copy>
struct Row {
    const uint8_t *from, *to;
    uint8_t seed;

    // 0 where it is open.
    uint8_t closed(uint32_t x) const { return Copy ? to[x] ^ seed : (from[x] ^ seed) | to[x]; }
    uint64_t closed8(uint32_t x) const
    {
        return Copy ? load8(to + x) ^ seed * eachByte : (load8(from + x) ^ seed * eachByte) | load8(to + x);
    }
    bool filled(uint32_t x) const { return from[x] == seed && closed(x); }

    // The first open pixel from x on, or the end.
    uint32_t nextOpen(uint32_t x, uint32_t end) const
    {
        for (; x + 8 <= end; x += 8) {
            const uint64_t word = closed8(x), open = (word - eachByte) & ~word & eachByte << 7;
            if (open)
                return x + uint32_t(__builtin_ctzll(open)) / 8;
        }
        while (x < end && closed(x))
            ++x;
        return x;
    }
    // Long runs are left to skip(row, x, end), which may go on by open pixels.
    template <class Skip>
    uint32_t nextClosed(uint32_t x, uint32_t end, Skip&& skip) const
    {
        for (bool first = true; x + 8 <= end; first = false) {
            if (const uint64_t word = closed8(x))
                return x + uint32_t(__builtin_ctzll(word)) / 8;
            x += 8;
            if (first)
                x = skip(*this, x, end);
        }
        while (x < end && !closed(x))
            ++x;
        return x;
    }
    // Where the run of open pixels begins that ends with x.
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

// Fills run by run. Runs whose neighbours are still to be looked at wait in a ring.
template <bool Copy, class Skip>
class Fill {
public:
    Fill(const Images& images, uint8_t seed, uint8_t value, bool corners, void* ring)
        : images(images), seed(seed), value(value), reach(corners), ring(static_cast<uint8_t*>(ring)),
          size(2 * std::max(images.width, images.height))
    {
    }

    nmbConnectedComponent run(uint32_t x, uint32_t y)
    {
        area = {0, seed, x, y, x, y}; // at first the last column and row stand for the size
        const Row<Copy> row = at(y);
        const uint32_t left = row.runStart(x), right = row.nextClosed(x, images.width, Skip()) - 1;
        take({y, left, right, right + 1, right, 1});
        drain();
        while (dropped) {
            dropped = false;
            sweep();
        }
        area.rectWidth -= area.rectLeft - 1;
        area.rectHeight -= area.rectTop - 1;
        return area;
    }

private:
    struct Run {
        uint32_t y, left, right;
        uint32_t parentLeft, parentRight; // the run from which it was found
        int32_t direction;                // from there to here
    };

    Row<Copy> at(uint32_t y) const { return {images.from(y), images.to(y), seed}; }

    void take(const Run& run)
    {
        memset(images.to(run.y) + run.left, value, run.right - run.left + 1);
        area.pixelCount += run.right - run.left + 1;
        area.rectLeft = std::min(area.rectLeft, run.left);
        area.rectWidth = std::max(area.rectWidth, run.right);
        area.rectTop = std::min(area.rectTop, run.y);
        area.rectHeight = std::max(area.rectHeight, run.y);
        if (waiting == size) {
            dropped = true;
            return;
        }
        memcpy(ring + sizeof(Run) * write, &run, sizeof run);
        write = write + 1 == size ? 0 : write + 1;
        ++waiting;
    }

    void drain()
    {
        while (waiting) {
            Run run;
            memcpy(&run, ring + sizeof(Run) * read, sizeof run);
            read = read + 1 == size ? 0 : read + 1;
            --waiting;
            const uint32_t left = run.left - (run.left >= reach ? reach : 0), right = run.right + 1 + reach;
            look(run, run.direction, left, right);
            // Back to where it was found only beside what it was found from.
            look(run, -run.direction, left, run.parentLeft);
            look(run, -run.direction, run.parentRight + 1, right);
        }
    }

    // Takes the open runs that touch the columns from x to end - 1 in the next row.
    void look(const Run& parent, int32_t direction, uint32_t x, uint32_t end)
    {
        const uint32_t y = parent.y + uint32_t(direction);
        if (y >= images.height)
            return;
        const Row<Copy> row = at(y);
        end = std::min(end, images.width);
        bool first = true;
        for (; (x = row.nextOpen(x, end)) < end; first = false) {
            const uint32_t left = first ? row.runStart(x) : x;
            const uint32_t stop = row.nextClosed(x, images.width, Skip());
            take({y, left, stop - 1, parent.left, parent.right, direction});
            x = stop + 1;
        }
    }

    // Goes on where runs were lost because the ring was full: wherever an open pixel touches a filled one.
    void sweep()
    {
        for (uint32_t y = 0; y < images.height; ++y) {
            const Row<Copy> row = at(y);
            for (uint32_t x = 0; (x = row.nextOpen(x, images.width)) < images.width;) {
                const uint32_t stop = row.nextClosed(x, images.width, Skip());
                if ((y && touches(at(y - 1), x, stop)) ||
                    (y + 1 < images.height && touches(at(y + 1), x, stop))) {
                    take({y, x, stop - 1, stop, stop - 1, 1});
                    drain();
                }
                x = stop + 1;
            }
        }
    }

    bool touches(const Row<Copy>& row, uint32_t x, uint32_t end) const
    {
        end = std::min(end + reach, images.width);
        for (x -= x >= reach ? reach : 0; x < end; ++x)
            if (row.filled(x))
                return true;
        return false;
    }

    const Images images;
    const uint8_t seed, value;
    const uint32_t reach; // to neighbours at corners
    uint8_t* const ring;
    const uint32_t size;
    uint32_t read = 0, write = 0, waiting = 0;
    bool dropped = false;
    nmbConnectedComponent area;
};

template <class Skip>
void fillSimple(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                uint32_t dstStride, uint32_t seedX, uint32_t seedY, uint8_t newValue,
                nmbConnectedComponent* component, uint8_t connectivity, void* lineBuffer)
{
    const Images images = {src, srcWidth, srcHeight, srcStride, dst, dstStride};
    const size_t size = size_t(dstStride) * srcHeight;
    memset(dst, 0, size);
    nmbConnectedComponent area = {};
    if (seedX < srcWidth && seedY < srcHeight) {
        const uint8_t marker = newValue ? newValue : 255; // it tells what is filled
        area = Fill<false, Skip>(images, images.from(seedY)[seedX], marker, connectivity == 8, lineBuffer)
                   .run(seedX, seedY);
        if (!newValue)
            memset(dst, 0, size);
    }
    if (component)
        *component = area;
}

template <class Skip>
nmbResult fillMerged(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint8_t* dst, uint32_t dstStride, uint32_t seedX, uint32_t seedY, uint8_t newValue,
                     nmbConnectedComponent* component, uint8_t connectivity)
{
    const Images images = {src, srcWidth, srcHeight, srcStride, dst, dstStride};
    if (seedX >= srcWidth || seedY >= srcHeight)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    const Scratch<uint8_t> lineBuffer(Size(std::max(srcWidth, srcHeight)) * 48);
    if (!lineBuffer)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto copy = [&] {
        for (uint32_t y = 0; y < srcHeight; ++y)
            memcpy(images.to(y), images.from(y), srcWidth);
    };
    copy();
    const uint8_t seed = images.from(seedY)[seedX];
    const uint8_t marker = newValue == seed ? uint8_t(~seed) : newValue;
    const nmbConnectedComponent area =
        Fill<true, Skip>(images, seed, marker, connectivity == 8, lineBuffer).run(seedX, seedY);
    if (newValue == seed)
        copy();
    if (!component)
        return NIMBRO_RESULT_FAIL;
    *component = area;
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::shapes::flood
