// Border following after Suzuki and Abe (1985): a scan goes through the image row by row. Where it meets an
// unmarked border, the border is traced, and its pixels are marked so that the scan doesn't start it again.
#include "core/assertion.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "shapes/contour.h"
#include "shapes/findOther.h"
#include "shapes/functions.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

using namespace nmb::shapes;

namespace {

constexpr char source[] = "src/cpu/nimbroContourC";

// A direction is a neighbour's number: 0 is the right one, the others follow counter-clockwise.
constexpr int8_t stepX[8] = {1, 1, 0, -1, -1, -1, 0, 1};
constexpr int8_t stepY[8] = {0, -1, -1, -1, 0, 1, 1, 1};

enum class Retrieval { external, list, components, tree };

struct Image {
    uint8_t* data;
    uint32_t width, height, stride;
};

// The caller's arrays for the contours found. holeFlag and links are null for finders without such a
// parameter.
struct Output {
    uint32_t maxContours;
    uint32_t* count;
    uint32_t* holeFlag;
    uint32_t* numPoints;
    uint32_t** starts;
    uint32_t* points;
    uint32_t pointsSize; // number of coordinates for which "points" has room, two for each point
    nmbContourLinks* links;
};

// Border pixels are marked with the number of their border, negated where the pixel to the right is
// background. Numbers begin at 2; without a hierarchy all borders have the number 2. The highest mark, 127,
// also stands for all higher numbers: the array numbers_ then holds the number, with an entry for each
// pixel.
template <Retrieval retrieval>
class ContourSearch {
public:
    ContourSearch(const Image& image, const Output& output) : image_(image), output_(output)
    {
        for (int i = 0; i < 17; ++i)
            steps_[i] = {stepX[i % 8] + stepY[i % 8] * ptrdiff_t(image.stride), stepX[i % 8], stepY[i % 8],
                         steps_ + (i + 4) % 8 + 1};
    }

    void run()
    {
        current(nmbPreProcessu8_)(image_.data, image_.width, image_.height, image_.stride);
        bool hasRoom = true;
        for (uint32_t y = 1; hasRoom && y + 1 < image_.height; ++y)
            hasRoom = scanRow(y);
        *output_.count = count_;
        if constexpr (hasHierarchy)
            for (uint32_t i = 0; i < linked_; ++i)
                output_.links[i].previous = std::max(output_.links[i].previous, -1);
    }

private:
    static constexpr bool hasHierarchy = retrieval == Retrieval::components || retrieval == Retrieval::tree;
    static constexpr uint32_t firstNumber = 2; // 1 is an unmarked pixel
    static constexpr int highestMark = 127;

    struct Step {
        ptrdiff_t offset; // from a pixel to this neighbour, in bytes
        int32_t x, y;
        const Step* next; // where the search for the border's next pixel begins after this step was taken
    };

    // Scans a row, and traces each border that it meets and that has no marks yet. Returns false when an
    // output array is full or there is no memory for numbers_.
    bool scanRow(uint32_t y)
    {
        uint8_t* const row = image_.data + size_t(y) * image_.stride;
        uint8_t before = 0; // the pixel to the left
        // The last pixel that isn't 0. External contours begin only where it is negative (the right border of
        // a region) or where there is none yet.
        int8_t lastNonZero = 0;
        uint32_t lastBorder = 0; // number of the last border that the scan crossed; 0 without a hierarchy
        for (uint32_t x = 1; (x = findOtherValue(row, x, image_.width, before)) < image_.width; ++x) {
            const uint8_t value = row[x];
            const bool outer =
                value == 1 && !before && (retrieval != Retrieval::external || lastNonZero <= 0);
            const bool hole = retrieval != Retrieval::external && !value && int8_t(before) > 0;
            if (outer || hole) {
                const uint32_t start = hole ? x - 1 : x;
                if (hole && before > 1)
                    lastBorder = numberAt(start, y);
                if (count_ == output_.maxContours || (hasHierarchy && !canNumberNext()))
                    return false;
                add(hole, lastBorder);
                uint32_t* const points = output_.points + pointsUsed_;
                uint32_t room = output_.pointsSize - pointsUsed_;
                const bool isWhole = trace(start, y, hole ? 0 : 4, points, room);
                output_.numPoints[count_] = (output_.pointsSize - pointsUsed_ - room) / 2;
                pointsUsed_ = output_.pointsSize - room;
                if (!isWhole)
                    return false;
                ++count_;
                before = row[x];
                if (before)
                    lastNonZero = int8_t(before);
                lastBorder = numberAt(start, y);
            } else {
                before = value;
                if (value)
                    lastNonZero = int8_t(value);
                if (value > 1)
                    lastBorder = numberAt(x, y);
            }
        }
        return true;
    }

    // Allocates numbers_ when the next border is the first that needs it. Returns false when there is no
    // memory.
    bool canNumberNext()
    {
        const uint32_t number = count_ + firstNumber;
        if (number == highestMark)
            numbers_ = numbersMemory_.emplace(Size(image_.width) * image_.height);
        return number <= highestMark || numbers_;
    }

    uint32_t numberAt(uint32_t x, uint32_t y) const
    {
        if constexpr (!hasHierarchy)
            return 0;
        const int mark = std::abs(int8_t(image_.data[size_t(y) * image_.stride + x]));
        return mark == highestMark && numbers_ ? numbers_[size_t(y) * image_.width + x] : uint32_t(mark);
    }

    // Starts a new contour and links it into the hierarchy: as a sibling of the last border that the scan
    // crossed when both are outer borders or both are holes, else as its child. In the hierarchy of two
    // levels (Retrieval::components), outer borders have no parent.
    void add(bool hole, uint32_t lastBorder)
    {
        output_.starts[count_] = output_.points + pointsUsed_;
        const int32_t contour = int32_t(count_);
        if constexpr (retrieval == Retrieval::external) {
            output_.links[contour] = {-1, contour - 1, -1, -1};
            if (contour)
                output_.links[contour - 1].next = contour;
        } else if constexpr (hasHierarchy) {
            linked_ = count_ + 1;
            output_.holeFlag[contour] = hole;
            int32_t parent = -1;
            if (lastBorder && (hole || retrieval == Retrieval::tree)) {
                const int32_t last = int32_t(lastBorder - firstNumber);
                parent = output_.holeFlag[last] == uint32_t(hole) ? output_.links[last].parent : last;
            }
            appendTo(parent, contour);
        }
    }

    // Makes a contour the last child of its parent, -1 for the top level. Until the search ends, the first
    // sibling's unused "previous" holds the last sibling s, as -2 - s, so that it needn't be searched for.
    void appendTo(int32_t parent, int32_t contour)
    {
        nmbContourLinks* const links = output_.links;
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

    // Traces a border from the pixel (x, y), whose neighbour in the direction "background" lies outside the
    // region. Stores the border's points; "room" is the number of coordinates that still fit. Returns false
    // when there is too little room.
    bool trace(uint32_t x, uint32_t y, int background, uint32_t* points, uint32_t& room)
    {
        const uint32_t number = hasHierarchy ? count_ + firstNumber : firstNumber;
        const uint8_t mark = uint8_t(std::min<uint32_t>(number, highestMark));
        uint8_t* const start = image_.data + size_t(y) * image_.stride + x;
        uint8_t* pixel = start;
        const auto setMark = [&](uint8_t value) {
            *pixel = value;
            if (hasHierarchy && mark == highestMark && numbers_)
                numbers_[size_t(y) * image_.width + x] = number;
        };
        const auto storePoint = [&] {
            if (room <= 2)
                return false;
            *points++ = x;
            *points++ = y;
            room -= 2;
            return true;
        };

        int back = background; // the direction of the border's previous pixel
        do
            back = (back - 1) & 7;
        while (back != background && !pixel[steps_[back].offset]);
        if (back == background) { // a single pixel
            setMark(uint8_t(-mark));
            return storePoint();
        }
        const uint8_t* const last = pixel + steps_[back].offset;
        for (const Step* step = steps_ + back + 1;; step = step->next) {
            // Tests two neighbours at a time: an in-order processor then waits for both loads together.
            while (!(pixel[step->offset] | pixel[step[1].offset]))
                step += 2;
            step += !pixel[step->offset];
            if (step > steps_ + 8) // the search went past the right neighbour, so that is background
                setMark(uint8_t(-mark));
            else if (*pixel == 1)
                setMark(mark);
            if (!storePoint())
                return false;
            uint8_t* const next = pixel + step->offset;
            if (next == start && pixel == last)
                return true;
            x += uint32_t(step->x);
            y += uint32_t(step->y);
            pixel = next;
        }
    }

    const Image image_;
    const Output output_;
    std::optional<Scratch<uint32_t>> numbersMemory_;
    uint32_t* numbers_ = nullptr; // number of the border, for each pixel with the highest mark
    Step steps_[17];              // to the eight neighbours, repeated so that turns need no wrapping
    uint32_t count_ = 0;          // contours that were traced to their end
    uint32_t linked_ = 0;         // contours in the hierarchy: count_, or 1 more if the last one lacked room
    uint32_t pointsUsed_ = 0;     // coordinates stored in output.points
};

} // namespace

void nmbPreProcessu8C(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride)
{
    NMB_ASSERT(source, 64, , src && srcWidth && srcHeight && (srcStride >= srcWidth));
    clearOutermostPixels(src, srcWidth, srcHeight, srcStride);
    for (size_t y = 0; y < srcHeight; ++y)
        for (size_t x = 0; x < srcWidth; ++x)
            src[y * srcStride + x] = src[y * srcStride + x] != 0;
}

nmbContourHandle* nmbFindContoursAllocateC(uint32_t srcStride)
{
    nmbContourHandle* const handle =
        static_cast<nmbContourHandle*>(nmbMemAlign(sizeof(nmbContourHandle), 16));
    for (int i = 0; handle && i < 16; ++i)
        handle->offsets[i] = int32_t(uint32_t(stepX[i % 8]) + uint32_t(stepY[i % 8]) * srcStride);
    return handle;
}

void nmbFindContoursDeleteC(nmbContourHandle* contourHandle)
{
    nmbMemAlignFree(contourHandle);
}

// The contour finders ignore their last parameter, the handle from nmbFindContoursAllocate(). It holds the
// offsets from a pixel to its neighbours; if it was made for another stride, they would lead out of the
// image.

void nmbFindContoursExternalu8C(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint32_t maxNumContours, uint32_t* numContours, uint32_t* numContourPoints,
                                uint32_t** contourStartPoints, uint32_t* pointBuffer,
                                uint32_t pointBufferSize, nmbContourLinks* hierarchy, const nmbContourHandle*)
{
    defaultStride(srcStride, srcWidth);
    ContourSearch<Retrieval::external>({src, srcWidth, srcHeight, srcStride},
                                       {maxNumContours, numContours, nullptr, numContourPoints,
                                        contourStartPoints, pointBuffer, pointBufferSize, hierarchy})
        .run();
}

void nmbFindContoursListu8C(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint32_t maxNumContours, uint32_t* numContours, uint32_t* numContourPoints,
                            uint32_t** contourStartPoints, uint32_t* pointBuffer, uint32_t pointBufferSize,
                            const nmbContourHandle*)
{
    defaultStride(srcStride, srcWidth);
    ContourSearch<Retrieval::list>({src, srcWidth, srcHeight, srcStride},
                                   {maxNumContours, numContours, nullptr, numContourPoints,
                                    contourStartPoints, pointBuffer, pointBufferSize, nullptr})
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
        ContourSearch<retrieval>({src, srcWidth, srcHeight, srcStride},                                      \
                                 {maxNumContours, numContours, holeFlag, numContourPoints,                   \
                                  contourStartPoints, pointBuffer, pointBufferSize, hierarchy})              \
            .run();                                                                                          \
    }

FIND_NESTED_CONTOURS(nmbFindContoursCcompu8C, Retrieval::components, 539)
FIND_NESTED_CONTOURS(nmbFindContoursTreeu8C, Retrieval::tree, 722)
