#include "core/convert.h"
#include "features/mserMask.h"

using namespace nmb::features;

namespace {

// Floods an image for one polarity. Pixels are given by their indices in the mask. No flooded pixel has the
// index 0, the corner of the mask's frame.
template <class Record>
class Flooding {
public:
    Flooding(const nmbMserHandle& handle, MserFlood& flood, bool minus)
        : handle_(handle), flood_(flood), mask_(static_cast<Record*>(flood.mask)),
          neighbours_(handle.nStride), greyOfLevel0_(minus ? 255 : 0)
    {
    }

    bool run(); // false when there are more than nMaxContours regions

private:
    static constexpr int directions = Record::directions;
    static constexpr uint32_t all = (1 << directions) - 1;

    // The level at which a pixel is flooded, from 0 to 255: its grey value, inverted for bright regions.
    int32_t levelOf(uint32_t pixel) const { return mask_[pixel].nGrey ^ greyOfLevel0_; }

    void push(uint32_t pixel) { flood_.boundary[++flood_.tops[mask_[pixel].nGrey]] = pixel; }
    // The last pixel pushed at a level, or 0 when the stack is empty.
    uint32_t pop(int32_t level)
    {
        uint32_t& top = flood_.tops[level ^ greyOfLevel0_];
        const uint32_t pixel = flood_.boundary[top];
        top -= pixel != 0;
        return pixel;
    }

    // A visited pixel is closed in all directions, as are those of the frame.
    void markVisited(uint32_t pixel) { mask_[pixel].nDirFlags |= all << directions; }
    // A bit for each direction in which the neighbour isn't visited yet.
    uint32_t openDirections(uint32_t pixel) const
    {
        uint32_t open = 0;
        for (int i = 0; i < directions; ++i)
            open |= uint32_t(mask_[pixel + neighbours_.offset[i]].nDirFlags >> directions != all) << i;
        return open;
    }

    void beginComponent(uint32_t pixel)
    {
        *++top_ = {.nGreyLevel = levelOf(pixel), .nNodeId = flood_.nodeCounter++};
    }
    // Adds the present size of "state" to its history, which then becomes that of "component": "state"
    // itself, or the component with which it merges.
    void addHistory(MserComponent& component, const MserComponent& state)
    {
        flood_.history[numHistory_] = {state.nGreyLevel, state.nSize, state.history};
        component.history = numHistory_++;
    }

    uint32_t descend(uint32_t pixel);
    void addToComponent(uint32_t pixel);
    void mergeComponents();
    bool findStableRegion();

    const nmbMserHandle& handle_;
    MserFlood& flood_;
    Record* const mask_;
    const NeighbourOffsets<directions> neighbours_;
    const int32_t greyOfLevel0_;
    MserComponent* top_ = nullptr; // the uppermost component, which grows
    uint32_t numFlooded_ = 0, numHistory_ = 0;
};

// Visits the neighbours of a pixel. When one is lower, descends to it, as a new component, and continues
// there. All other visited pixels are pushed on the stacks. Returns the last pixel, which has no lower
// neighbours.
template <class Record>
uint32_t Flooding<Record>::descend(uint32_t pixel)
{
    for (uint32_t open = openDirections(pixel); open;) {
        const int direction = __builtin_ctz(open);
        const uint32_t neighbour = pixel + uint32_t(neighbours_.offset[direction]);
        markVisited(neighbour);
        if (mask_[pixel].nDirFlags >> direction & 1) {
            push(pixel);
            pixel = neighbour;
            beginComponent(pixel);
            open = openDirections(pixel);
        } else {
            push(neighbour);
            open &= open - 1;
        }
    }
    return pixel;
}

template <class Record>
void Flooding<Record>::addToComponent(uint32_t pixel)
{
    const uint32_t node = numFlooded_++;
    flood_.pixels[node] = {pixel, none};
    if (top_->nSize++)
        flood_.pixels[top_->tail].next = node;
    else
        top_->head = node;
    top_->tail = node;
}

// Merges the uppermost component into the one below it. The result has the pixels of the larger one first,
// and its history. As whole lists are joined, the pixels of regions found earlier stay next to each other.
template <class Record>
void Flooding<Record>::mergeComponents()
{
    const MserComponent& upper = *top_--;
    MserComponent& lower = *top_;
    if (lower.nSize <= upper.nSize) {
        lower.fVariation = upper.fVariation;
        lower.varIncreasing = upper.varIncreasing;
        if (lower.nSize)
            flood_.pixels[upper.tail].next = lower.head;
        else
            lower.tail = upper.tail;
        lower.head = upper.head;
        addHistory(lower, upper);
    } else {
        flood_.pixels[lower.tail].next = upper.head;
        lower.tail = upper.tail;
        addHistory(lower, lower);
    }
    lower.nLastRegionSize = std::max(lower.nLastRegionSize, upper.nLastRegionSize);
    lower.nSize += upper.nSize;
}

// Called before the uppermost component leaves its grey level. Adds a region when the component's variation
// had a minimum at the level before. False when there are more than nMaxContours regions.
template <class Record>
bool Flooding<Record>::findStableRegion()
{
    MserComponent& component = *top_;
    if (component.history == none)
        return true;
    const MserHistory* const all = flood_.history;
    const MserHistory& last = all[component.history];
    if (last.nSize <= handle_.nMinSize || last.nSize >= handle_.nMaxSize)
        return true;

    // The variation compares the component with itself nDelta levels earlier, or as early as its history
    // goes.
    const int32_t referenceLevel = component.nGreyLevel - int32_t(handle_.nDelta);
    const MserHistory* reference = &last;
    if (last.nGreyLevel <= referenceLevel && last.previous != none)
        reference = &all[last.previous];
    while (reference->nGreyLevel > referenceLevel && reference->previous != none)
        reference = &all[reference->previous];

    const auto ratio = [](uint32_t part, uint32_t whole) {
        return static_cast<float>(part) / static_cast<float>(whole);
    };
    const float variation = ratio(component.nSize - reference->nSize, reference->nSize);
    const bool increasing = component.fVariation < variation || last.nGreyLevel + 1 < component.nGreyLevel;
    const bool stable = increasing && !component.varIncreasing && component.fVariation < handle_.nMaxVar &&
                        ratio(last.nSize - component.nLastRegionSize, last.nSize) > handle_.nMinDiv;
    component.fVariation = variation;
    component.varIncreasing = increasing;
    if (!stable)
        return true;

    component.nLastRegionSize = last.nSize;
    if (flood_.numRegions == handle_.nMaxContours)
        return false;
    // The caller gets the variation at the present level, where it has risen again, not the minimum before.
    if (flood_.details)
        flood_.details[flood_.numRegions] = {toInteger<uint32_t>(double(variation) * 10000.0),
                                             component.nNodeId, flood_.nodeCounter};
    flood_.regions[flood_.numRegions++] = {last.nSize, component.head};
    return true;
}

template <class Record>
bool Flooding<Record>::run()
{
    uint32_t pixel = handle_.nStride + 1; // the first pixel: the outermost ones aren't flooded
    flood_.numRegions = flood_.nodeCounter = 0;
    top_ = flood_.components;
    *top_ = {.nGreyLevel = 256, .nNodeId = 0}; // above all levels, so that nothing merges into it
    markVisited(pixel);
    beginComponent(pixel);
    for (;;) {
        pixel = descend(pixel);
        addToComponent(pixel);
        if (numFlooded_ == handle_.nNumPixels)
            return true;
        int32_t level = top_->nGreyLevel;
        while (!(pixel = pop(level)))
            if (++level == 256)
                return true;
        if (level == top_->nGreyLevel)
            continue;
        // No pixel is left to flood at the component's level: it merges with the component below it on the
        // stack, or goes on growing at the next level that has pixels.
        if (level >= top_[-1].nGreyLevel) {
            mergeComponents();
        } else {
            if (!findStableRegion())
                return false;
            addHistory(*top_, *top_);
            top_->nGreyLevel = level;
        }
    }
}

template <class Record>
bool runFlood(const nmbMserHandle& handle, MserFlood& flood, bool minus)
{
    return Flooding<Record>(handle, flood, minus).run();
}

} // namespace

bool nmb::features::extractRegions(nmbMserHandle& handle, bool minus)
{
    MserFlood& flood = minus ? handle.minus : handle.plus;
    bool isComplete;
    if (handle.isNN8) {
        current(minus ? MSER_NN8_PreProcessMinus_ : MSER_NN8_PreProcessPlus_)(&handle);
        isComplete = runFlood<MserMaskRecordNN8>(handle, flood, minus);
    } else {
        current(minus ? MSER_PreProcessMinus_ : MSER_PreProcessPlus_)(&handle);
        isComplete = runFlood<MserMaskRecord>(handle, flood, minus);
    }
    if (!isComplete) {
        logPrint(logError, libraryTag,
                 "ERROR: maxContours = %i,  detected more MSER regions beyond this capacity. Please consider "
                 "increasing maxContours.\n",
                 int(handle.nMaxContours));
        logPrint(logError, libraryTag, "ERROR: failed to extract MSER%c.\n", minus ? '-' : '+');
    }
    return isComplete;
}
