// Border following after Suzuki and Abe (1985): the first pixel of a border that a scan finds starts it, and
// marks on its pixels keep the scan from finding it again.
#include "core/assertion.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "shapes/contour.h"
#include "shapes/functions.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

using namespace nmb::shapes;

namespace {

constexpr char source[] = "src/cpu/nimbroContourC";

// The eight neighbours, counter-clockwise from the east.
constexpr int8_t aside[8] = {1, 1, 0, -1, -1, -1, 0, 1};
constexpr int8_t down[8] = {0, -1, -1, -1, 0, 1, 1, 1};

enum class Retrieval { external, list, components, tree };

struct Image {
    uint8_t* data;
    uint32_t width, height, stride;
};

struct Contours {
    uint32_t most;
    uint32_t* count;
    uint32_t* holeFlag;
    uint32_t* numPoints;
    uint32_t** starts;
    uint32_t* points;
    uint32_t room; // in the point buffer, in values
    nmbContourLinks* links;
};

// The first column from x on with another value, or the row's end.
uint32_t otherValue(const uint8_t* row, uint32_t x, uint32_t end, uint8_t value)
{
    const uint64_t same = value * uint64_t(0x0101010101010101);
    for (; x + 8 <= end; x += 8) {
        uint64_t pixels;
        memcpy(&pixels, row + x, 8);
        if (pixels != same)
            return x + uint32_t(__builtin_ctzll(pixels ^ same)) / 8;
    }
    while (x < end && row[x] == value)
        ++x;
    return x;
}

// A pixel on a border holds the border's number, negative where the border has the background to its east.
// Pixels have room for numbers up to 127; a map beside the image has those from there on.
template <Retrieval retrieval>
class Search {
public:
    Search(const Image& image, const Contours& found) : image(image), found(found)
    {
        for (int i = 0; i < 16; ++i)
            steps[i] = aside[i % 8] + down[i % 8] * ptrdiff_t(image.stride);
    }

    void run()
    {
        current(nmbPreProcessu8_)(image.data, image.width, image.height, image.stride);
        bool goOn = true;
        for (uint32_t y = 1; goOn && y + 1 < image.height; ++y)
            goOn = scan(y);
        *found.count = count;
        if constexpr (nested)
            for (uint32_t i = 0; i < registered; ++i)
                found.links[i].previous = std::max(found.links[i].previous, -1);
    }

private:
    static constexpr bool nested = retrieval == Retrieval::components || retrieval == Retrieval::tree;
    static constexpr int highest = 127;

    // False at the end of the search.
    bool scan(uint32_t y)
    {
        uint8_t* const row = image.data + size_t(y) * image.stride;
        uint8_t before = 0;
        int8_t last = 0;     // external: the last pixel that wasn't 0
        uint32_t border = 0; // nested: the last border that was passed
        for (uint32_t x = 1; (x = otherValue(row, x, image.width, before)) < image.width; ++x) {
            const uint8_t value = row[x];
            const bool outer = value == 1 && !before && (retrieval != Retrieval::external || last <= 0);
            const bool hole = retrieval != Retrieval::external && !value && int8_t(before) > 0;
            if (outer || hole) {
                const uint32_t start = hole ? x - 1 : x;
                if (hole && before > 1)
                    border = numberAt(start, y);
                if (count == found.most || (nested && !hasNumber()))
                    return false;
                add(hole, border);
                if (!follow(start, y, hole ? 0 : 4))
                    return false;
                ++count;
                before = row[x];
                if (before)
                    last = int8_t(before);
                border = numberAt(start, y);
            } else {
                before = value;
                if (value)
                    last = int8_t(value);
                if (value > 1)
                    border = numberAt(x, y);
            }
        }
        return true;
    }

    // Whether there is one for the next border. Few images need the map.
    bool hasNumber()
    {
        const uint32_t number = count + firstNumber;
        if (number == highest)
            numbers = map.emplace(Size(image.width) * image.height);
        return number <= highest || numbers;
    }

    uint32_t numberAt(uint32_t x, uint32_t y) const
    {
        if constexpr (!nested)
            return 0;
        const int mark = std::abs(int8_t(image.data[size_t(y) * image.stride + x]));
        return mark == highest && numbers ? numbers[size_t(y) * image.width + x] : uint32_t(mark);
    }

    void add(bool hole, uint32_t border)
    {
        found.numPoints[count] = 0;
        found.starts[count] = found.points + used;
        const int32_t contour = int32_t(count);
        if constexpr (retrieval == Retrieval::external) {
            found.links[contour] = {-1, contour - 1, -1, -1};
            if (contour)
                found.links[contour - 1].next = contour;
        } else if constexpr (nested) {
            registered = count + 1;
            found.holeFlag[contour] = hole;
            int32_t parent = -1;
            if (border && (hole || retrieval == Retrieval::tree)) {
                const int32_t passed = int32_t(border - firstNumber);
                parent = found.holeFlag[passed] == uint32_t(hole) ? found.links[passed].parent : passed;
            }
            append(contour, parent);
        }
    }

    // While the search runs, the first contour of a level keeps the last one in its free link, below -1.
    void append(int32_t contour, int32_t parent)
    {
        nmbContourLinks* const links = found.links;
        links[contour] = {-1, -2 - contour, -1, parent};
        if (parent >= 0 && links[parent].firstChild < 0) {
            links[parent].firstChild = contour;
        } else if (contour) {
            nmbContourLinks& first = links[parent < 0 ? 0 : links[parent].firstChild];
            const int32_t last = -2 - first.previous;
            first.previous = -2 - contour;
            links[contour].previous = last;
            links[last].next = contour;
        }
    }

    // Follows a border from a pixel that has the background in direction "from". False when the points don't
    // fit.
    bool follow(uint32_t x, uint32_t y, int from)
    {
        const uint32_t number = nested ? count + firstNumber : firstNumber;
        const uint8_t mark = uint8_t(std::min<uint32_t>(number, highest));
        uint8_t* const start = image.data + size_t(y) * image.stride + x;
        uint8_t* pixel = start;
        const auto note = [&](uint8_t value) {
            *pixel = value;
            if (nested && mark == highest && numbers)
                numbers[size_t(y) * image.width + x] = number;
        };
        const auto store = [&] {
            if (found.room - used <= 2)
                return false;
            found.points[used] = x;
            found.points[used + 1] = y;
            used += 2;
            ++found.numPoints[count];
            return true;
        };

        int back = from;
        do
            back = (back - 1) & 7;
        while (back != from && !pixel[steps[back]]);
        if (back == from) {
            note(uint8_t(-mark));
            return store();
        }
        const uint8_t* const second = pixel + steps[back];
        for (;;) {
            int direction = back + 1;
            while (!pixel[steps[direction]])
                ++direction;
            if (direction > 8)
                note(uint8_t(-mark));
            else if (*pixel == 1)
                note(mark);
            if (!store())
                return false;
            uint8_t* const next = pixel + steps[direction];
            if (next == start && pixel == second)
                return true;
            x += uint32_t(aside[direction & 7]);
            y += uint32_t(down[direction & 7]);
            pixel = next;
            back = (direction + 4) & 7;
        }
    }

    static constexpr uint32_t firstNumber = 2;

    const Image image;
    const Contours found;
    std::optional<Scratch<uint32_t>> map;
    uint32_t* numbers = nullptr;
    ptrdiff_t steps[16]; // twice around, so that a turn needs no wrapping
    uint32_t count = 0, registered = 0;
    uint32_t used = 0; // values of the point buffer
};

} // namespace

void nmbPreProcessu8C(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride)
{
    NMB_ASSERT(source, 64, , src && srcWidth && srcHeight && (srcStride >= srcWidth));
    clearFrame(src, srcWidth, srcHeight, srcStride);
    for (size_t y = 0; y < srcHeight; ++y)
        for (size_t x = 0; x < srcWidth; ++x)
            src[y * srcStride + x] = src[y * srcStride + x] != 0;
}

nmbContourHandle* nmbFindContoursAllocateC(uint32_t srcStride)
{
    nmbContourHandle* const handle =
        static_cast<nmbContourHandle*>(nmbMemAlign(sizeof(nmbContourHandle), 16));
    for (int i = 0; handle && i < 16; ++i)
        handle->offsets[i] = int32_t(uint32_t(aside[i % 8]) + uint32_t(down[i % 8]) * srcStride);
    return handle;
}

void nmbFindContoursDeleteC(nmbContourHandle* contourHandle)
{
    nmbMemAlignFree(contourHandle);
}

// The finders make the handle's steps themselves: one of another stride would lead out of the image.

void nmbFindContoursExternalu8C(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint32_t maxNumContours, uint32_t* numContours, uint32_t* numContourPoints,
                                uint32_t** contourStartPoints, uint32_t* pointBuffer,
                                uint32_t pointBufferSize, nmbContourLinks* hierarchy, const nmbContourHandle*)
{
    defaultStride(srcStride, srcWidth);
    Search<Retrieval::external>({src, srcWidth, srcHeight, srcStride},
                                {maxNumContours, numContours, nullptr, numContourPoints, contourStartPoints,
                                 pointBuffer, pointBufferSize, hierarchy})
        .run();
}

void nmbFindContoursListu8C(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint32_t maxNumContours, uint32_t* numContours, uint32_t* numContourPoints,
                            uint32_t** contourStartPoints, uint32_t* pointBuffer, uint32_t pointBufferSize,
                            const nmbContourHandle*)
{
    defaultStride(srcStride, srcWidth);
    Search<Retrieval::list>({src, srcWidth, srcHeight, srcStride},
                            {maxNumContours, numContours, nullptr, numContourPoints, contourStartPoints,
                             pointBuffer, pointBufferSize, nullptr})
        .run();
}

#define FIND_NESTED_CONTOURS(function, retrieval, line)                                                      \
    void function(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,                   \
                  uint32_t maxNumContours, uint32_t* numContours, uint32_t* holeFlag,                        \
                  uint32_t* numContourPoints, uint32_t** contourStartPoints, uint32_t* pointBuffer,          \
                  uint32_t pointBufferSize, nmbContourLinks* hierarchy, const nmbContourHandle*)             \
    {                                                                                                        \
        *numContours = 0;                                                                                    \
        NMB_ASSERT(source, line, , maxNumContours > 126);                                                    \
        defaultStride(srcStride, srcWidth);                                                                  \
        Search<retrieval>({src, srcWidth, srcHeight, srcStride},                                             \
                          {maxNumContours, numContours, holeFlag, numContourPoints, contourStartPoints,      \
                           pointBuffer, pointBufferSize, hierarchy})                                         \
            .run();                                                                                          \
    }

FIND_NESTED_CONTOURS(nmbFindContoursCcompu8C, Retrieval::components, 539)
FIND_NESTED_CONTOURS(nmbFindContoursTreeu8C, Retrieval::tree, 722)
